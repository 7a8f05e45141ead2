#pragma once
// Properties of components as plain values. A failed call is thrown as a ComError.
//   std::string name = com::get(*project, &IPlixFile::get_ProjectName);
//   Ref<IPlixItem> item = com::get(*project, &IPlixFile::get_Item, 3);

#include "system/automation.h"

namespace com {
namespace property {

inline std::string value(Bstr* text) { return text->utf8(); }
inline bool value(VARIANT_BOOL* truth) { return *truth != VARIANT_FALSE; }
template <class T> T value(T* number) { return *number; }
template <class T> Ref<T> value(Ref<T>* object) { return std::move(*object); }

// Where a getter stores its result: BSTR in a Bstr, objects in a Ref, numbers as they are.
template <class Result> struct Holder {
    Result held{};
    Result* put() { return &held; }
};
template <> struct Holder<BSTR> {
    Bstr held;
    BSTR* put() { return held.put(); }
};
template <class T> struct Holder<T*> {
    Ref<T> held;
    T** put() { return held.put(); }
};

}

template <class Object, class Face, class Result> auto get(Object& object, HRESULT (Face::*getter)(Result*)) {
    property::Holder<Result> holder;
    check((object.*getter)(holder.put()));
    return property::value(&holder.held);
}
template <class Object, class Face, class Index, class Result>
auto get(Object& object, HRESULT (Face::*getter)(Index, Result*), std::type_identity_t<Index> index) {
    property::Holder<Result> holder;
    check((object.*getter)(index, holder.put()));
    return property::value(&holder.held);
}

}
