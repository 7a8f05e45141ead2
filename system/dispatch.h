#pragma once
// Dual interfaces and event sinks: IDispatch without type information, served from a static table of members.

#include "system/automation.h"
#include "system/object.h"

#include <algorithm>

namespace com {

// A plain value as a text: 1.5 is "1.5", true is "true". None for an empty value and for null. A ComError with
// DISP_E_TYPEMISMATCH for objects and arrays.
Bstr textOf(const VARIANT& value);

// The declared arguments of one call, first one first.
class Arguments {
public:
    // `badArgument` is told the place in `params` of an argument that does not fit.
    explicit Arguments(const DISPPARAMS& params, UINT* badArgument = nullptr)
        : params_(params), badArgument_(badArgument) {}
    UINT count() const { return params_.cArgs; }
    const VARIANT& operator[](UINT index) const; // a ComError with DISP_E_BADPARAMCOUNT when there is none
    // The value converted to a type, through one level of reference: "12" and 11.6 are the number 12.
    LONG number(UINT index) const;
    bool truth(UINT index) const;
    BSTR text(UINT index) const;        // lives as long as the arguments do
    IUnknown* object(UINT index) const; // no reference is added
    // A ComError with DISP_E_TYPEMISMATCH, as for all that can't be converted.
    [[noreturn]] void refuse(UINT index) const;

private:
    const DISPPARAMS& params_;
    UINT* badArgument_;
    mutable std::vector<Bstr> converted_;
};

// One member that Invoke can reach:
//   {153, DISPATCH_METHOD, 0, [](T& self, const Arguments&, VARIANT*) { ... }, "Connect"}
template <class T> struct Member {
    DISPID id;
    WORD flags;
    UINT argumentCount;
    HRESULT (*call)(T& self, const Arguments& arguments, VARIANT* result);
    std::string_view name = {}; // for scripts, which write it in any case
};

bool isMemberName(std::string_view name, std::u16string_view written);

// Answers the questions of IDispatch about type information: there is none.
template <class Base> class WithoutTypeInfo : public Base {
public:
    HRESULT GetTypeInfoCount(UINT* count) override {
        if (!count) return E_POINTER;
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }

protected:
    using Base::Base;
};

// Adds the four slots of IDispatch to an object or a part. T has `static std::span<const Member<T>> members()`.
//   class CKvLoaderImpl : public com::Dispatched<CKvLoaderImpl, com::Part<IKvLoader>> { ... };
template <class T, class Base> class Dispatched : public WithoutTypeInfo<Base> {
public:
    // Further names would be those of arguments, which have none.
    HRESULT GetIDsOfNames(const GUID&, char16_t** names, UINT count, LCID, DISPID* ids) override {
        if (!names || !ids || !count) return fail(E_INVALIDARG);
        std::fill_n(ids, count, DISPID_UNKNOWN);
        for (const Member<T>& member : T::members())
            if (isMemberName(member.name, names[0])) ids[0] = member.id;
        return count == 1 && ids[0] != DISPID_UNKNOWN ? S_OK : fail(DISP_E_UNKNOWNNAME);
    }
    HRESULT Invoke(DISPID id, const GUID&, LCID, WORD flags, DISPPARAMS* params, VARIANT* result, EXCEPINFO*,
                   UINT* badArgument) override {
        if (!params) return fail(E_POINTER);
        for (const Member<T>& member : T::members()) {
            if (member.id != id || !(member.flags & flags)) continue;
            if (params->cArgs != member.argumentCount) return fail(DISP_E_BADPARAMCOUNT);
            return guard([&] { return member.call(static_cast<T&>(*this), Arguments(*params, badArgument), result); });
        }
        return fail(DISP_E_MEMBERNOTFOUND);
    }

protected:
    using WithoutTypeInfo<Base>::WithoutTypeInfo;
};

// An object with dual interfaces: class CPlixItem : public com::Dispatch<CPlixItem, IPlixItem> { ... };
template <class T, class... Interfaces> using Dispatch = Dispatched<T, Object<Interfaces...>>;

}
