#pragma once
// A module of the real model, with short ways to make its types.

#include "interfaces/modra.h"
#include "system/calls.h"

struct TestModule {
    using Type = Ref<IKvType>;

    // Calls a method whose last argument takes the object that it makes: made(types, &IKvTypeMgr::GetStringType, 16)
    static auto made(const auto& object, auto method, auto... arguments) {
        return com::call(*object, method, arguments...);
    }

    Type simple(EKvType kind) const { return made(types, &IKvTypeMgr::GetSimpleType, kind); }
    Type string(size_t capacity) const { return made(types, &IKvTypeMgr::GetStringType, capacity); }
    Type pointer(Type base, EKvType kind = EKvType_Pointer) const {
        return made(types, &IKvTypeMgr::GetPointerType, kind, base.get());
    }
    Type array(Type element, size_t count, EKvType kind = EKvType_Array) const {
        return made(types, &IKvTypeMgr::GetArrayType, kind, element.get(), count);
    }
    Type bitField(Type base, size_t offset, size_t count) const {
        return made(types, &IKvTypeMgr::GetBitFieldType, base.get(), offset, count);
    }
    Type named(EKvType kind, const char* name) const { // incomplete
        return made(types, &IKvTypeMgr::CreateNamedType, kind, Bstr(name), Bstr(name));
    }
    Type enumeration(const char* name, const std::vector<std::pair<std::string, LONG>>& members) const {
        const auto type = named(EKvType_Enum, name).as<IKvEnumType>();
        for (const auto& [member, value] : members)
            com::check(type->AddMember(Bstr(member), value, nullptr));
        com::check(type->Complete());
        return type;
    }
    Ref<IKvFunctionType> function(Type result, const std::vector<Type>& arguments,
                                  EKvCallConv convention = EKvCallConv_Pcall) const {
        const auto type = made(types, &IKvTypeMgr::CreateFunctionType);
        com::check(type->put_Convention(convention));
        com::check(type->put_ReturnType(result.get()));
        for (const Type& argument : arguments)
            com::check(type->AddArgumentType(argument.get()));
        return made(types, &IKvTypeMgr::RegisterType, type.get()).as<IKvFunctionType>();
    }

    const Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    const Ref<IKvTypeMgr> types = com::get(*module, &IKvModule::get_TypeMgr);
};
