#pragma once
// A module as its clients have it, with short ways to fill it and to read it.

#include "common/model/lists.h"
#include "common/model/value.h"
#include "system/text.h"

#include <gmock/gmock.h>

// The object that a method gives, or null: resultOf(*types, &IKvTypeMgr::GetStringType, 10). A failure is thrown.
template <class Object, class Face, class... Parameters, class... Arguments>
auto resultOf(Object& object, HRESULT (Face::*method)(Parameters...), Arguments&&... arguments) {
    using Last = std::tuple_element_t<sizeof...(Parameters) - 1, std::tuple<Parameters...>>;
    com::property::Holder<std::remove_pointer_t<Last>> holder;
    com::check((object.*method)(std::forward<Arguments>(arguments)..., holder.put()));
    return com::property::value(&holder.held);
}

template <class Item> std::string nameOf(const Ref<Item>& item) {
    return item ? com::get(*item, &IKvSrcItem::get_Name) : "(none)";
}
inline std::string nameOf(const Ref<IKvDecl>& decl) {
    return decl ? nameOf(com::get(*decl, &IKvDecl::get_SrcItem)) : "(none)";
}
template <class List> std::vector<std::string> namesIn(const Ref<List>& list) {
    std::vector<std::string> names;
    for (const auto& item : itemsOf(list))
        names.push_back(nameOf(item));
    return names;
}
template <class List> size_t countOf(const Ref<List>& list) { return com::get(*list, &List::get_Count); }

// "i1: FF"
inline std::string describe(const Ref<IKvValue>& value) {
    std::string text = com::get(*com::get(*value, &IKvValue::get_Type), &IKvType::get_Signature) + ":";
    for (BYTE byte : bytesOf(*value))
        text += text::format(" %02X", byte);
    return text;
}

struct TestModule {
    Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    Ref<IKvTypeMgr> types = com::get(*module, &IKvModule::get_TypeMgr);
    Ref<IKvConstMgr> constants = com::get(*module, &IKvModule::get_ConstMgr);
    Ref<IKvVariableMgr> variables = com::get(*module, &IKvModule::get_VariableMgr);
    Ref<IKvFunctionMgr> functions = com::get(*module, &IKvModule::get_FunctionMgr);
    Ref<IKvDeclMgr> decls = com::get(*module, &IKvModule::get_DeclMgr);
    Ref<IKvScopeMgr> scopes = com::get(*module, &IKvModule::get_ScopeMgr);
    Ref<IKvAddressMgr> addresses = com::get(*module, &IKvModule::get_AddressMgr);
    Ref<IKvFileMgr> files = com::get(*module, &IKvModule::get_FileMgr);
    Ref<IKvLineInfoMgr> lines = com::get(*module, &IKvModule::get_LineInfoMgr);
    Ref<IKvMacroMgr> macros = com::get(*module, &IKvModule::get_MacroMgr);

    void import(const TestModule& other) const { com::check(module->Import(other.module.get())); }

    Ref<IKvType> simple(EKvType kind) const { return resultOf(*types, &IKvTypeMgr::GetSimpleType, kind); }
    Ref<IKvType> ofSize(ULONG_PTR size) const {
        return resultOf(*types, &IKvTypeMgr::GetArrayType, EKvType_Array, simple(EKvType_UInt8).get(), size);
    }
    Ref<IKvValue> number(LONG value) const { return resultOf(*constants, &IKvConstMgr::CreateIntValue, value); }

    Ref<IKvScope> global() const { return com::get(*scopes, &IKvScopeMgr::get_GlobalScope); }
    Ref<IKvScope> current() const { return com::get(*scopes, &IKvScopeMgr::get_CurrentScope); }
    Ref<IKvScope> begin(LONG line = 0, LONG column = 0, const char* path = "a.kc") const {
        return resultOf(*scopes, &IKvScopeMgr::BeginScope, Bstr(path), line, column);
    }
    void end(LONG line = 0, LONG column = 0, const char* path = "a.kc") const {
        com::check(scopes->EndScope(Bstr(path), line, column, nullptr));
    }

    // These two put it into the current scope.
    Ref<IKvVariable> variable(const std::string& name, const Ref<IKvType>& type,
                              EKvVariable kind = EKvVariable_Global) const {
        return resultOf(*variables, &IKvVariableMgr::CreateVariable, kind, Bstr(name), type.get(), current().get());
    }
    Ref<IKvDecl> declare(const Ref<IKvSrcItem>& item, EKvDecl kind = EKvDecl_Definition, LONG line = 0) const {
        return resultOf(*decls, &IKvDeclMgr::CreateDecl, kind, EKvLang_C, item.get(), current().get(), Bstr("a.kc"),
                        line, 0, Bstr("a comment"));
    }
    Ref<IKvDecl> define(const std::string& name) const { return declare(variable(name, simple(EKvType_Int16))); }
    Ref<IKvDecl> find(const std::string& name) const {
        return resultOf(*current(), &IKvScope::FindDecl, Bstr(name), VARIANT_TRUE);
    }

    Ref<IKvFunction> function(const std::string& name, EKvType returned = EKvType_Void,
                              std::initializer_list<EKvType> arguments = {},
                              EKvCallConv convention = EKvCallConv_Pcall) const {
        const Ref<IKvFunctionType> type = resultOf(*types, &IKvTypeMgr::CreateFunctionType);
        com::check(type->put_Convention(convention));
        com::check(type->put_ReturnType(simple(returned).get()));
        for (EKvType argument : arguments)
            com::check(type->AddArgumentType(simple(argument).get()));
        const auto registered = resultOf(*types, &IKvTypeMgr::RegisterType, type.get()).as<IKvFunctionType>();
        return resultOf(*functions, &IKvFunctionMgr::CreateFunction, Bstr(name), registered.get());
    }
};
