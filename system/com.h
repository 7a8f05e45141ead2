#pragma once
// The component model: identifiers, result codes, the base interfaces, references and the creation of objects.

#include "system/types.h"

#include <concepts>
#include <exception>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

struct GUID {
    uint32_t Data1 = 0;
    uint16_t Data2 = 0;
    uint16_t Data3 = 0;
    uint8_t Data4[8] = {};

    constexpr GUID() = default;

    // "{C188CB77-9927-4001-AF77-DBD554B093DD}", with or without braces; anything else does not compile.
    template <size_t N> consteval GUID(const char (&text)[N]) {
        const char* at = text + (text[0] == '{');
        auto digits = [&](int count) {
            uint64_t value = 0;
            for (int i = 0; i < count; ++i, ++at) {
                char c = *at;
                if (c >= '0' && c <= '9')
                    value = value << 4 | uint64_t(c - '0');
                else if (c >= 'A' && c <= 'F')
                    value = value << 4 | uint64_t(c - 'A' + 10);
                else if (c >= 'a' && c <= 'f')
                    value = value << 4 | uint64_t(c - 'a' + 10);
                else
                    throw "not a GUID";
            }
            return value;
        };
        auto dash = [&] {
            if (*at++ != '-') throw "not a GUID";
        };
        Data1 = uint32_t(digits(8)), dash();
        Data2 = uint16_t(digits(4)), dash();
        Data3 = uint16_t(digits(4)), dash();
        Data4[0] = uint8_t(digits(2)), Data4[1] = uint8_t(digits(2)), dash();
        for (int i = 2; i < 8; ++i)
            Data4[i] = uint8_t(digits(2));
    }

    constexpr bool operator==(const GUID&) const = default;
    constexpr auto operator<=>(const GUID&) const = default;
};
using CLSID = GUID;

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_NOTIMPL = HRESULT(0x80004001);
constexpr HRESULT E_NOINTERFACE = HRESULT(0x80004002);
constexpr HRESULT E_POINTER = HRESULT(0x80004003);
constexpr HRESULT E_ABORT = HRESULT(0x80004004);
constexpr HRESULT E_FAIL = HRESULT(0x80004005);
constexpr HRESULT E_UNEXPECTED = HRESULT(0x8000FFFF);
constexpr HRESULT E_ACCESSDENIED = HRESULT(0x80070005);
constexpr HRESULT E_OUTOFMEMORY = HRESULT(0x8007000E);
constexpr HRESULT E_INVALIDARG = HRESULT(0x80070057);
constexpr HRESULT REGDB_E_CLASSNOTREG = HRESULT(0x80040154);
constexpr HRESULT CLASS_E_NOAGGREGATION = HRESULT(0x80040110);
constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = HRESULT(0x80040111);
constexpr HRESULT CO_E_CLASSSTRING = HRESULT(0x800401F3);
constexpr HRESULT CONNECT_E_NOCONNECTION = HRESULT(0x80040200);
constexpr HRESULT DISP_E_MEMBERNOTFOUND = HRESULT(0x80020003);
constexpr HRESULT DISP_E_TYPEMISMATCH = HRESULT(0x80020005);
constexpr HRESULT DISP_E_UNKNOWNNAME = HRESULT(0x80020006);
constexpr HRESULT DISP_E_BADPARAMCOUNT = HRESULT(0x8002000E);

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

// A Win32 error code as a result; zero and negative values are results already.
constexpr HRESULT HRESULT_FROM_WIN32(LONG code) { return code <= 0 ? code : HRESULT(0x80070000 | (code & 0xFFFF)); }

struct IUnknown {
    using Parent = void;
    static constexpr GUID iid{"{00000000-0000-0000-C000-000000000046}"};

    virtual HRESULT QueryInterface(const GUID& iid, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    ~IUnknown() = default;
};

// An interface with its parent and identifier: struct IKvLoader : Interface<IDispatch, "{4168252F-...}"> { ... };
template <class ParentInterface, GUID id> struct Interface : ParentInterface {
    using Parent = ParentInterface;
    static constexpr GUID iid = id;

protected:
    ~Interface() = default;
};

struct IClassFactory : Interface<IUnknown, "{00000001-0000-0000-C000-000000000046}"> {
    virtual HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** object) = 0;
    virtual HRESULT LockServer(BOOL lock) = 0;
};

struct ISupportErrorInfo : Interface<IUnknown, "{DF0B3D60-548F-101B-8E65-08002B2BD119}"> {
    virtual HRESULT InterfaceSupportsErrorInfo(const GUID& iid) = 0;
};

// Holds one reference on an object.
template <class T> class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    Ref(const Ref& other) : Ref(other.object_) {}
    Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <std::derived_from<T> U> Ref(const Ref<U>& other) : Ref(other.get()) {}
    ~Ref() {
        if (object_) object_->Release();
    }
    Ref& operator=(Ref other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    // Takes over a reference that the caller owns.
    static Ref adopt(T* object) {
        Ref ref;
        ref.object_ = object;
        return ref;
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    bool operator==(const Ref& other) const { return object_ == other.object_; }

    // For out-parameters: empties the reference first.
    T** put() {
        *this = nullptr;
        return &object_;
    }
    // Hands the reference to the caller, as an out-parameter's value for example.
    T* detach() { return std::exchange(object_, nullptr); }

    // Another interface of the same object, or none.
    template <class U> Ref<U> as() const {
        void* found = nullptr;
        if (object_) object_->QueryInterface(U::iid, &found);
        return Ref<U>::adopt(static_cast<U*>(found));
    }

private:
    T* object_ = nullptr;
};

namespace com {

// A failed call to a component, thrown at the client and caught at the edge of a command.
class ComError : public std::exception {
public:
    explicit ComError(HRESULT code, std::u16string description = {}, const GUID& source = {});

    HRESULT code() const { return code_; }
    // The component's own words; empty when it gave none.
    const std::u16string& description() const { return description_; }
    const GUID& source() const { return source_; }
    // The description in UTF-8, or the system's text for the code.
    const char* what() const noexcept override { return text_.c_str(); }

private:
    HRESULT code_;
    std::u16string description_;
    GUID source_;
    std::string text_;
};

// The calling thread's error object. Setting replaces it; taking fetches it and leaves none.
struct ErrorObject {
    std::u16string description;
    GUID source;
};
void setErrorObject(std::u16string_view description, const GUID& source = {});
bool takeErrorObject(ErrorObject& error);

// Fails a method: sets the error object (or empties it when there is no text) and returns the code.
HRESULT fail(HRESULT code, std::u16string_view description = {}, const GUID& source = {});

[[noreturn]] void throwFailure(HRESULT result);
// Throws a ComError with the thread's error object when a call has failed; else gives its result back.
inline HRESULT check(HRESULT result) {
    if (FAILED(result)) throwFailure(result);
    return result;
}

// The result for the exception being handled, its text left in the error object: ComError and SystemError keep their
// codes, bad_alloc is E_OUTOFMEMORY, everything else E_FAIL.
HRESULT resultOfException();

// The edge of a method: runs the body, which returns an HRESULT or nothing, and lets no exception out.
template <class Body> HRESULT guard(Body&& body) noexcept {
    try {
        if constexpr (std::is_void_v<std::invoke_result_t<Body>>) {
            body();
            return S_OK;
        } else {
            return body();
        }
    } catch (...) {
        return resultOfException();
    }
}

// Class objects stay loaded until the process ends and may be used on any thread.
HRESULT getClassObject(const GUID& clsid, Ref<IClassFactory>& factory);
// Any case, with or without the version: "mofa.mofafile", "Mofa.MofaFile.1".
HRESULT classOfProgId(std::u16string_view progId, GUID& clsid);
HRESULT createInstance(const GUID& clsid, IUnknown* outer, const GUID& iid, void** object);

// Creates an object or throws a ComError.
template <class T> Ref<T> create(const GUID& clsid, IUnknown* outer = nullptr) {
    void* object = nullptr;
    check(createInstance(clsid, outer, T::iid, &object));
    return Ref<T>::adopt(static_cast<T*>(object));
}
template <class T> Ref<T> create(std::u16string_view progId) {
    GUID clsid;
    check(classOfProgId(progId, clsid));
    return create<T>(clsid);
}

std::string guidText(const GUID& guid); // "{C188CB77-9927-4001-AF77-DBD554B093DD}"
bool parseGuid(std::string_view text, GUID& guid);

}
