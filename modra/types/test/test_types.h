#pragma once
// Short ways to make types and to read them.

#include "modra/test/test_module.h"

struct TestTypes : TestModule {
    using Type = Ref<IKvType>;

    Type string(ULONG_PTR length) const { return resultOf(*types, &IKvTypeMgr::GetStringType, length); }
    Type pointer(const Type& base, EKvType kind = EKvType_Pointer) const {
        return resultOf(*types, &IKvTypeMgr::GetPointerType, kind, base.get());
    }
    Type array(const Type& base, ULONG_PTR count, EKvType kind = EKvType_Array) const {
        return resultOf(*types, &IKvTypeMgr::GetArrayType, kind, base.get(), count);
    }
    Type bitField(const Type& base, ULONG_PTR offset, ULONG_PTR count) const {
        return resultOf(*types, &IKvTypeMgr::GetBitFieldType, base.get(), offset, count);
    }
    Type property(const Type& value, bool isReadOnly) const {
        return resultOf(*types, &IKvTypeMgr::GetSimplePropertyType, value.get(), variantBool(isReadOnly));
    }
    Ref<IKvFunctionType> syscallDraft(const Type& result, std::initializer_list<Type> arguments) const {
        const Ref<IKvFunctionType> draft = resultOf(*types, &IKvTypeMgr::CreateFunctionType);
        com::check(draft->put_Convention(EKvCallConv_Syscall));
        com::check(draft->put_ReturnType(result.get()));
        for (const Type& argument : arguments)
            com::check(draft->AddArgumentType(argument.get()));
        return draft;
    }
    Type registered(const Type& type) const { return resultOf(*types, &IKvTypeMgr::RegisterType, type.get()); }

    Type named(EKvType kind, const char* tag) const {
        return resultOf(*types, &IKvTypeMgr::GetNamedType, kind, Bstr(tag), Bstr(tag));
    }
    Ref<IKvEnumType> enumeration(const char* tag, const std::vector<LONG>& values, EKvType kind = EKvType_Enum) const {
        const auto type = named(kind, tag).as<IKvEnumType>();
        for (LONG value : values)
            com::check(type->AddMember(Bstr(text::format("is%d", value)), value, nullptr));
        com::check(type->Complete());
        return type;
    }
    // The members are named a, b, c and lie one behind the other.
    Ref<IKvStructType> structure(const char* tag, std::initializer_list<Type> members,
                                 EKvType kind = EKvType_Struct) const {
        const auto type = named(kind, tag).as<IKvStructType>();
        char name[] = "a";
        for (const Type& member : members) {
            const ULONG_PTR offset = kind == EKvType_Union ? 0 : com::get(*type, &IKvType::get_Size);
            com::check(type->AddMember(Bstr(name), member.get(), offset, nullptr));
            ++name[0];
        }
        com::check(type->Complete());
        return type;
    }

    const Type nothing = simple(EKvType_Void), int8 = simple(EKvType_Int8), byte = simple(EKvType_UInt8),
               int16 = simple(EKvType_Int16), word = simple(EKvType_UInt16), int32 = simple(EKvType_Int32);
};

inline std::string signatureOf(const Ref<IKvType>& type) { return com::get(*type, &IKvType::get_Signature); }
inline ULONG_PTR sizeOf(const Ref<IKvType>& type) { return com::get(*type, &IKvType::get_Size); }
inline Ref<IKvType> pointedTo(const Ref<IKvType>& type) {
    return com::get(*type.as<IKvPointerType>(), &IKvPointerType::get_BaseType);
}
inline Ref<IKvStructMember> memberOf(const Ref<IKvType>& type, const char* name) {
    return resultOf(*type.as<IKvStructType>(), &IKvStructType::FindMember, Bstr(name));
}
inline Ref<IKvType> typeOfMember(const Ref<IKvType>& type, const char* name) {
    return com::get(*memberOf(type, name), &IKvStructMember::get_Type);
}
