#include "system/automation.h"

#include "system/text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

namespace {

// A text in memory: 4 unused bytes, its length in units, the units, a zero. malloc aligns it to 16 bytes.
constexpr size_t headerSize = 8;

BSTR allocateText(size_t length) {
    if (length > UINT32_MAX / 2) return nullptr;
    char* memory = static_cast<char*>(std::malloc(headerSize + (length + 1) * sizeof(char16_t)));
    return memory ? reinterpret_cast<BSTR>(memory + headerSize) : nullptr;
}

BSTR finishText(BSTR text, size_t length) {
    reinterpret_cast<UINT*>(text)[-1] = UINT(length);
    text[length] = 0;
    return text;
}

BSTR copyText(std::u16string_view text) {
    BSTR copy = allocateText(text.size());
    if (!copy) return nullptr;
    if (!text.empty()) std::memcpy(copy, text.data(), text.size() * sizeof(char16_t));
    return finishText(copy, text.size());
}

BSTR widenedText(std::string_view utf8) {
    BSTR text = allocateText(utf8.size());
    return text ? finishText(text, text::widenTo(text, utf8)) : nullptr;
}

BSTR orThrow(BSTR text) { return text ? text : throw std::bad_alloc(); }

HRESULT returnOwned(BSTR text, BSTR* result) {
    *result = text;
    return text ? S_OK : com::fail(E_OUTOFMEMORY);
}

}

void SysFreeString(BSTR text) {
    if (text) std::free(reinterpret_cast<char*>(text) - headerSize);
}

Bstr::Bstr(std::u16string_view text) : text_(orThrow(copyText(text))) {}
Bstr::Bstr(const char16_t* text) : text_(text ? orThrow(copyText(text)) : nullptr) {}
Bstr::Bstr(std::string_view utf8) : text_(orThrow(widenedText(utf8))) {}
Bstr::Bstr(const char* utf8) : text_(utf8 ? orThrow(widenedText(utf8)) : nullptr) {}
Bstr::Bstr(const Bstr& other) : text_(other.text_ ? orThrow(copyText(other.view())) : nullptr) {}

std::string bstrUtf8(BSTR text) { return text::narrow(bstrView(text)); }

HRESULT returnText(std::u16string_view text, BSTR* result) {
    return result ? returnOwned(copyText(text), result) : com::fail(E_POINTER);
}
HRESULT returnText(std::string_view utf8, BSTR* result) {
    return result ? returnOwned(widenedText(utf8), result) : com::fail(E_POINTER);
}

namespace {

size_t elementSize(VARTYPE type) { return type == VT_BSTR ? sizeof(BSTR) : type == VT_I4 ? sizeof(LONG) : 0; }

struct ArrayDeleter {
    void operator()(SAFEARRAY* array) const { SafeArrayDestroy(array); }
};
using OwnedArray = std::unique_ptr<SAFEARRAY, ArrayDeleter>;

OwnedArray createArray(VARTYPE type, size_t count) {
    if (!elementSize(type)) throw com::ComError(DISP_E_TYPEMISMATCH);
    if (count > UINT32_MAX) throw std::bad_alloc();
    OwnedArray array(new SAFEARRAY{type, 0, std::calloc(std::max<size_t>(count, 1), elementSize(type))});
    if (!array->data) throw std::bad_alloc();
    array->count = ULONG(count);
    return array;
}

BSTR* textsOf(const SAFEARRAY* array) { return static_cast<BSTR*>(array->data); }

OwnedArray copyArray(const SAFEARRAY* array) {
    if (!array) return nullptr;
    OwnedArray copy = createArray(array->type, array->count);
    if (array->type == VT_BSTR) {
        for (ULONG i = 0; i < array->count; ++i)
            if (BSTR text = textsOf(array)[i]) textsOf(copy.get())[i] = orThrow(copyText(bstrView(text)));
    } else if (array->count) {
        std::memcpy(copy->data, array->data, array->count * elementSize(array->type));
    }
    return copy;
}

}

void SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return;
    if (array->type == VT_BSTR)
        for (ULONG i = 0; i < array->count; ++i)
            SysFreeString(textsOf(array)[i]);
    std::free(array->data);
    delete array;
}

SAFEARRAY* safeArrayOf(std::span<const std::u16string> texts) {
    OwnedArray array = createArray(VT_BSTR, texts.size());
    for (size_t i = 0; i < texts.size(); ++i)
        textsOf(array.get())[i] = orThrow(copyText(texts[i]));
    return array.release();
}

SAFEARRAY* safeArrayOf(std::span<const LONG> numbers) {
    OwnedArray array = createArray(VT_I4, numbers.size());
    if (!numbers.empty()) std::memcpy(array->data, numbers.data(), numbers.size_bytes());
    return array.release();
}

std::vector<std::u16string> safeArrayTexts(const SAFEARRAY* array) {
    std::vector<std::u16string> texts;
    if (array && array->type == VT_BSTR)
        for (ULONG i = 0; i < array->count; ++i)
            texts.emplace_back(bstrView(textsOf(array)[i]));
    return texts;
}

std::span<const LONG> safeArrayNumbers(const SAFEARRAY* array) {
    if (!array || array->type != VT_I4) return {};
    return {static_cast<const LONG*>(array->data), array->count};
}

void VariantClear(VARIANT* value) {
    VARTYPE type = std::exchange(value->vt, VT_EMPTY);
    if (type & VT_BYREF) return;
    if (type & VT_ARRAY)
        SafeArrayDestroy(value->parray);
    else if (type == VT_BSTR)
        SysFreeString(value->bstrVal);
    else if ((type == VT_UNKNOWN || type == VT_DISPATCH) && value->punkVal)
        value->punkVal->Release();
}

// The same value with a text, an array or a reference of its own.
static VARIANT copyValue(const VARIANT& source) {
    VARIANT copy = source;
    if (copy.vt & VT_BYREF) return copy;
    if (copy.vt & VT_ARRAY)
        copy.parray = copyArray(source.parray).release();
    else if (copy.vt == VT_BSTR)
        copy.bstrVal = source.bstrVal ? orThrow(copyText(bstrView(source.bstrVal))) : nullptr;
    else if ((copy.vt == VT_UNKNOWN || copy.vt == VT_DISPATCH) && copy.punkVal)
        copy.punkVal->AddRef();
    return copy;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (target == source) return S_OK;
    return com::guard([&] {
        const VARIANT copy = copyValue(*source);
        VariantClear(target);
        *target = copy;
    });
}

HRESULT returnVariant(const VARIANT& value, VARIANT* result) {
    if (!result) return com::fail(E_POINTER);
    result->vt = VT_EMPTY;
    return VariantCopy(result, &value);
}

constexpr LCID userLocale = 0x400;

HRESULT invoke(IDispatch* object, DISPID member, WORD flags, std::initializer_list<Variant> arguments,
               VARIANT* result) {
    return com::guard([&] {
        // The last argument first, as the callee expects them. The values stay the list's.
        std::vector<VARIANT> reversed(std::make_reverse_iterator(arguments.end()),
                                      std::make_reverse_iterator(arguments.begin()));
        DISPPARAMS params{reversed.data(), nullptr, UINT(reversed.size()), 0};
        return object->Invoke(member, GUID(), userLocale, flags, &params, result, nullptr, nullptr);
    });
}
