#pragma once
// Dual interfaces and event sinks: IDispatch without type information, served from a static table of members.

#include "system/automation.h"
#include "system/object.h"

namespace com {

// The declared arguments of one call, first one first.
class Arguments {
public:
    explicit Arguments(const DISPPARAMS& params) : params_(params) {}
    UINT count() const { return params_.cArgs; }
    const VARIANT& operator[](UINT index) const; // a ComError with DISP_E_BADPARAMCOUNT when there is none
    // The value as a type, through one level of reference; a ComError with DISP_E_TYPEMISMATCH when it is another one.
    LONG number(UINT index) const;
    bool truth(UINT index) const;
    BSTR text(UINT index) const;        // stays the caller's
    IUnknown* object(UINT index) const; // VT_UNKNOWN or VT_DISPATCH; no reference is added

private:
    const DISPPARAMS& params_;
};

// One member that Invoke can reach: {153, DISPATCH_METHOD, 0, [](T& self, const Arguments&, VARIANT*) { ... }}
template <class T> struct Member {
    DISPID id;
    WORD flags;
    UINT argumentCount;
    HRESULT (*call)(T& self, const Arguments& arguments, VARIANT* result);
};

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
    HRESULT Invoke(DISPID id, const GUID&, LCID, WORD flags, DISPPARAMS* params, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        if (!params) return fail(E_POINTER);
        for (const Member<T>& member : T::members()) {
            if (member.id != id || !(member.flags & flags)) continue;
            if (params->cArgs != member.argumentCount) return fail(DISP_E_BADPARAMCOUNT);
            return guard([&] { return member.call(static_cast<T&>(*this), Arguments(*params), result); });
        }
        return fail(DISP_E_MEMBERNOTFOUND);
    }

protected:
    using WithoutTypeInfo<Base>::WithoutTypeInfo;
};

// An object with dual interfaces: class CPlixItem : public com::Dispatch<CPlixItem, IPlixItem> { ... };
template <class T, class... Interfaces> using Dispatch = Dispatched<T, Object<Interfaces...>>;

}
