#pragma once
// What the methods of the project's objects share.

#include "platform/dual.h"
#include "platform/text.h"

// An object with one dual interface of its own, which describes the failures of that interface.
template <class T, class Face> class PlixObject : public com::Dispatch<T, Face, ISupportErrorInfo> {
public:
    HRESULT InterfaceSupportsErrorInfo(const GUID& iid) override { return iid == Face::iid ? S_OK : S_FALSE; }
};

template <class T> HRESULT giveValue(T value, T* result) {
    if (!result) return com::fail(E_POINTER);
    *result = value;
    return S_OK;
}

inline HRESULT giveTruth(bool value, VARIANT_BOOL* result) { return giveValue(variantBool(value), result); }

inline HRESULT giveText(const Bstr& text, BSTR* result) {
    return text.get() ? returnText(text.view(), result) : giveValue(BSTR(nullptr), result);
}

// S_FALSE when there is no object.
template <class T> HRESULT giveObject(T* object, T** result) {
    if (!result) return com::fail(E_POINTER);
    *result = object;
    if (!object) return S_FALSE;
    object->AddRef();
    return S_OK;
}

// A client's text as the object keeps it: null stays null.
inline HRESULT takeText(BSTR text, Bstr& value) {
    return com::guard([&] { value = text ? Bstr(bstrView(text)) : Bstr(); });
}

inline HRESULT invalidIndex(LONG index) { return com::fail(E_INVALIDARG, text::formatWide("invalid index %d", index)); }
