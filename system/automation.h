#pragma once
// The types that cross interfaces: BSTR, VARIANT, SAFEARRAY and IDispatch.

#include "system/com.h"

#include <concepts>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// UTF-16 text with its length in front of the first unit. Null means "none" and differs from the empty text. The callee
// allocates results, the caller frees them; arguments stay the caller's.
using BSTR = char16_t*;
void SysFreeString(BSTR text);
inline UINT SysStringLen(BSTR text) { return text ? reinterpret_cast<const UINT*>(text)[-1] : 0; } // in units

// What a method makes of a text argument.
inline std::u16string_view bstrView(BSTR text) { return {text ? text : u"", SysStringLen(text)}; }
std::string bstrUtf8(BSTR text);

using VARIANT_BOOL = int16_t;
constexpr VARIANT_BOOL VARIANT_TRUE = -1;
constexpr VARIANT_BOOL VARIANT_FALSE = 0;
constexpr VARIANT_BOOL variantBool(bool value) { return value ? VARIANT_TRUE : VARIANT_FALSE; }

// Owns a BSTR.
class Bstr {
public:
    Bstr() = default;
    Bstr(std::u16string_view text);
    Bstr(const char16_t* text);
    Bstr(std::string_view utf8);
    Bstr(const std::string& utf8) : Bstr(std::string_view(utf8)) {}
    Bstr(const char* utf8);
    Bstr(const std::u16string& text) : Bstr(std::u16string_view(text)) {}
    Bstr(const Bstr& other);
    Bstr(Bstr&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
    ~Bstr() { SysFreeString(text_); }
    Bstr& operator=(Bstr other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }

    operator BSTR() const { return text_; }
    BSTR get() const { return text_; }
    BSTR* put() {
        *this = Bstr();
        return &text_;
    }
    BSTR detach() { return std::exchange(text_, nullptr); }
    std::u16string_view view() const { return bstrView(text_); }
    std::string utf8() const { return bstrUtf8(text_); }

private:
    BSTR text_ = nullptr;
};

// Stores a copy in an out-parameter: E_POINTER for a null one, E_OUTOFMEMORY when the copy can't be made.
HRESULT returnText(std::u16string_view text, BSTR* result);
HRESULT returnText(std::string_view utf8, BSTR* result);
// The same for numbers, and for objects: S_FALSE when there is none.
template <class Value, class Result> HRESULT returnValue(Value value, Result* result) {
    if (!result) return com::fail(E_POINTER);
    *result = Result(value);
    return S_OK;
}
template <class T> HRESULT returnObject(T* object, T** result) {
    if (!result) return com::fail(E_POINTER);
    *result = object;
    if (!object) return S_FALSE;
    object->AddRef();
    return S_OK;
}
// All that most setters do.
template <class Value, class Property> HRESULT storeValue(Value value, Property& property) {
    return com::guard([&] { property = value; });
}

using VARTYPE = uint16_t;
enum : VARTYPE {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R8 = 5,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_UI1 = 17,
    VT_UI4 = 19,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000,
};

struct IDispatch;

// One-dimensional array of BSTR or I4.
struct SAFEARRAY {
    VARTYPE type;
    ULONG count;
    void* data;
};
void SafeArrayDestroy(SAFEARRAY* array); // frees its texts too
SAFEARRAY* safeArrayOf(std::span<const std::u16string> texts);
SAFEARRAY* safeArrayOf(std::span<const LONG> numbers);
std::vector<std::u16string> safeArrayTexts(const SAFEARRAY* array);
std::span<const LONG> safeArrayNumbers(const SAFEARRAY* array);

struct VARIANT {
    VARTYPE vt;
    union {
        LONG lVal;
        DWORD ulVal;
        int16_t iVal;
        BYTE bVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        BSTR bstrVal;
        IUnknown* punkVal;
        IDispatch* pdispVal;
        SAFEARRAY* parray;
        void* byref;
    };
};
void VariantClear(VARIANT* value);                           // frees what the value owns
HRESULT VariantCopy(VARIANT* target, const VARIANT* source); // a by-reference value stays a reference

HRESULT returnVariant(const VARIANT& value, VARIANT* result); // a copy, in an out-parameter

// Owns the value of a VARIANT.
class Variant : public VARIANT {
public:
    Variant() : VARIANT{VT_EMPTY, {0}} {}
    Variant(LONG value) : VARIANT{VT_I4, {value}} {}
    // Only a bool itself: pointers would turn into one, too.
    Variant(std::same_as<bool> auto value) : VARIANT{VT_BOOL, {0}} { boolVal = variantBool(value); }
    Variant(std::same_as<double> auto value) : VARIANT{VT_R8, {0}} { dblVal = value; }
    Variant(std::u16string_view text) : VARIANT{VT_BSTR, {0}} { bstrVal = Bstr(text).detach(); }
    Variant(const std::u16string& text) : Variant(std::u16string_view(text)) {}
    Variant(const char16_t* text) : Variant(Bstr(text)) {}
    Variant(Bstr text) : VARIANT{VT_BSTR, {0}} { bstrVal = text.detach(); }
    Variant(IUnknown* object) : VARIANT{VT_UNKNOWN, {0}} {
        punkVal = object;
        if (object) object->AddRef();
    }
    Variant(const VARIANT& other) : Variant() { VariantCopy(this, &other); }
    Variant(const Variant& other) : Variant() { VariantCopy(this, &other); }
    Variant(Variant&& other) noexcept : VARIANT(other) { other.vt = VT_EMPTY; }
    ~Variant() { VariantClear(this); }
    Variant& operator=(Variant other) noexcept {
        std::swap(static_cast<VARIANT&>(*this), static_cast<VARIANT&>(other));
        return *this;
    }
};

using DISPID = LONG;
using LCID = DWORD;
constexpr DISPID DISPID_UNKNOWN = -1;
constexpr WORD DISPATCH_METHOD = 1;
constexpr WORD DISPATCH_PROPERTYGET = 2;
constexpr WORD DISPATCH_PROPERTYPUT = 4;

// Arguments of Invoke: the last one first.
struct DISPPARAMS {
    VARIANT* rgvarg;
    DISPID* rgdispidNamedArgs;
    UINT cArgs;
    UINT cNamedArgs;
};
struct EXCEPINFO;
struct ITypeInfo;

struct IDispatch : Interface<IUnknown, "{00020400-0000-0000-C000-000000000046}"> {
    virtual HRESULT GetTypeInfoCount(UINT* count) = 0;
    virtual HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) = 0;
    virtual HRESULT GetIDsOfNames(const GUID& reserved, char16_t** names, UINT count, LCID locale, DISPID* ids) = 0;
    virtual HRESULT Invoke(DISPID member, const GUID& reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                           VARIANT* result, EXCEPINFO* exception, UINT* badArgument) = 0;
};

// Calls a member by its number, with the arguments in their declared order.
HRESULT invoke(IDispatch* object, DISPID member, WORD flags, std::initializer_list<Variant> arguments,
               VARIANT* result = nullptr);
