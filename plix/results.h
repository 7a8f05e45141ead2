#pragma once
// What the methods of the project's objects share.

#include "system/dual.h"
#include "system/text.h"

// An object with one dual interface of its own, which describes the failures of that interface.
template <class T, class Face> using PlixObject = com::Dispatch<T, Face, com::ErrorInfoFor<Face>>;

// Texts as the objects keep them: null stays null.
inline HRESULT returnCopy(const Bstr& text, BSTR* result) {
    return text.get() ? returnText(text.view(), result) : returnValue(nullptr, result);
}
inline Bstr copyOf(BSTR text) { return text ? Bstr(bstrView(text)) : Bstr(); }
inline HRESULT takeText(BSTR text, Bstr& value) {
    return com::guard([&] { value = copyOf(text); });
}

inline HRESULT invalidIndex(LONG index) { return com::fail(E_INVALIDARG, text::formatWide("invalid index %d", index)); }
