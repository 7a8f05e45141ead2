#pragma once
// What com::get is for properties, for methods whose last argument takes their result.
//   Ref<IKvArrayType> row = com::call(*types, &IKvTypeMgr::GetArrayType, EKvType_Array, element, 10);

#include "system/properties.h"

#include <tuple>

namespace com {

template <class Object, class Face, class... Parameters, class... Arguments>
auto call(Object& object, HRESULT (Face::*method)(Parameters...), Arguments&&... arguments) {
    using Result = std::remove_pointer_t<std::tuple_element_t<sizeof...(Arguments), std::tuple<Parameters...>>>;
    property::Holder<Result> holder;
    check((object.*method)(std::forward<Arguments>(arguments)..., holder.put()));
    return property::value(&holder.held);
}

}
