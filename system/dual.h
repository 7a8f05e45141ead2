#pragma once
// Members of dual interfaces for com::Dispatch: the arguments and the result of a call follow from the method's type,
// the name that scripts use from the method's name.
//   static std::span<const com::Member<CPlixBookmark>> members() {
//       static const com::Member<CPlixBookmark> table[] = {
//           com::getter<CPlixBookmark, &IPlixBookmark::get_Line>(0x18EE),

#include "system/dispatch.h"

#include <tuple>
#include <utility>

namespace com {
namespace dual {

// LONG*, BSTR*, VARIANT* and IPlixItem** receive a result; BSTR, SAFEARRAY* and IPlixItem* are arguments.
template <class Parameter>
constexpr bool isResult =
    std::is_same_v<Parameter, VARIANT*> || (std::is_pointer_v<Parameter> && !std::is_same_v<Parameter, BSTR> &&
                                            !std::is_class_v<std::remove_pointer_t<Parameter>>);

template <class Parameter> auto argument(const Arguments& arguments, UINT index) {
    if constexpr (isResult<Parameter>) {
        if (!(arguments[index].vt & VT_BYREF)) arguments.refuse(index);
        return static_cast<Parameter>(arguments[index].byref);
    } else if constexpr (std::is_same_v<Parameter, VARIANT>) {
        return arguments[index];
    } else if constexpr (std::is_same_v<Parameter, BSTR>) {
        return arguments.text(index);
    } else if constexpr (std::is_same_v<Parameter, VARIANT_BOOL>) {
        return variantBool(arguments.truth(index));
    } else if constexpr (std::is_same_v<Parameter, SAFEARRAY*>) {
        if (!(arguments[index].vt & VT_ARRAY)) arguments.refuse(index);
        return arguments[index].parray;
    } else if constexpr (std::is_pointer_v<Parameter>) {
        using Face = std::remove_pointer_t<Parameter>;
        IUnknown* object = arguments.object(index);
        Ref<Face> face = Ref<IUnknown>(object).as<Face>();
        if (object && !face) arguments.refuse(index);
        return face;
    } else {
        return Parameter(arguments.number(index));
    }
}

template <class T> const T& passed(const T& value) { return value; }
template <class T> T* passed(const Ref<T>& object) { return object.get(); }

// Takes over what a method has returned.
template <class Value> Variant returned(Value value) {
    Variant result;
    if constexpr (std::is_same_v<Value, VARIANT>) {
        static_cast<VARIANT&>(result) = value;
    } else if constexpr (std::is_same_v<Value, BSTR>) {
        result.vt = VT_BSTR;
        result.bstrVal = value;
    } else if constexpr (std::is_same_v<Value, VARIANT_BOOL>) {
        result.vt = VT_BOOL;
        result.boolVal = value;
    } else if constexpr (std::is_same_v<Value, SAFEARRAY*>) {
        result.vt = VARTYPE(VT_ARRAY | (value ? value->type : VARTYPE(VT_I4)));
        result.parray = value;
    } else if constexpr (std::is_convertible_v<Value, IDispatch*>) {
        result.vt = VT_DISPATCH;
        result.pdispVal = value;
    } else if constexpr (std::is_pointer_v<Value>) {
        result.vt = VT_UNKNOWN;
        result.punkVal = value;
    } else {
        result.vt = VT_I4;
        result.lVal = LONG(value);
    }
    return result;
}

// "Line" for &IPlixBookmark::get_Line, out of the compiler's "... [with auto function = &IPlixBookmark::get_Line]".
template <auto function> constexpr auto nameOf() {
    std::string_view name = __PRETTY_FUNCTION__;
    name = name.substr(name.rfind(':') + 1);
    name = name.substr(0, name.find(']'));
    return name.starts_with("get_") || name.starts_with("put_") ? name.substr(4) : name;
}

template <class Method> struct Call;
template <class Face, class... Parameters> struct Call<HRESULT (Face::*)(Parameters...)> {
    using Method = HRESULT (Face::*)(Parameters...);
    template <size_t index> using Parameter = std::tuple_element_t<index, std::tuple<Parameters...>>;

    static constexpr size_t count = sizeof...(Parameters);
    static constexpr bool returnsLast = [] {
        if constexpr (count == 0)
            return false;
        else
            return isResult<Parameter<count - 1>>;
    }();
    static constexpr size_t argumentCount = count - returnsLast;

    template <size_t... index>
    static HRESULT run(Face& face, Method method, const Arguments& arguments, VARIANT* result,
                       std::index_sequence<index...>) {
        auto values = std::tuple(argument<Parameter<index>>(arguments, index)...);
        if constexpr (returnsLast) {
            std::remove_pointer_t<Parameter<count - 1>> value{};
            HRESULT outcome = (face.*method)(passed(std::get<index>(values))..., &value);
            Variant owned = returned(value);
            if (result) *result = std::exchange(static_cast<VARIANT&>(owned), VARIANT{VT_EMPTY, {0}});
            return outcome;
        } else {
            return (face.*method)(passed(std::get<index>(values))...);
        }
    }
};

}

template <class T, auto function> constexpr Member<T> method(DISPID id, WORD flags = DISPATCH_METHOD) {
    using Call = dual::Call<decltype(function)>;
    return {id, flags, UINT(Call::argumentCount),
            [](T& self, const Arguments& arguments, VARIANT* result) {
                return Call::run(self, function, arguments, result, std::make_index_sequence<Call::argumentCount>());
            },
            dual::nameOf<function>()};
}
template <class T, auto function> constexpr Member<T> getter(DISPID id) {
    return com::method<T, function>(id, DISPATCH_PROPERTYGET);
}
template <class T, auto function> constexpr Member<T> setter(DISPID id) {
    return com::method<T, function>(id, DISPATCH_PROPERTYPUT);
}

}
