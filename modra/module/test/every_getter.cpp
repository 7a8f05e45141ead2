#include "modra/module/test/every_getter.h"

#include "common/model/lists.h"

#include <algorithm>

namespace {

class Walk {
public:
    size_t from(const Ref<IUnknown>& start) {
        meet(start);
        for (size_t next = 0; next < met_.size(); ++next)
            visit(met_[next]);
        return met_.size();
    }

private:
    void visit(Ref<IUnknown> object) {
        ask(object, &IKvSrcItem::get_Kind, &IKvSrcItem::get_Module, &IKvSrcItem::get_Parent, &IKvSrcItem::get_Name,
            &IKvSrcItem::get_FullName, &IKvSrcItem::get_Type, &IKvSrcItem::get_Definition, &IKvSrcItem::get_PrimaryDecl,
            &IKvSrcItem::get_DeclList, &IKvSrcItem::get_Usage);
        ask(object, &IKvConstItem::get_Value);
        ask(object, &IKvVariable::get_VariableKind, &IKvVariable::get_IsStatic, &IKvVariable::get_Scope,
            &IKvVariable::get_Address, &IKvVariable::get_TacRefCount);
        ask(object, &IKvFunction::get_IsStatic, &IKvFunction::get_Flags, &IKvFunction::get_Syscall,
            &IKvFunction::get_Event, &IKvFunction::get_Tdl, &IKvFunction::get_Address, &IKvFunction::get_Scope,
            &IKvFunction::get_StackFrameBase, &IKvFunction::get_StackFrameSize, &IKvFunction::get_ArgumentList,
            &IKvFunction::get_ArgumentDefaultValueList, &IKvFunction::get_RetVal, &IKvFunction::get_LocalList,
            &IKvFunction::get_CallerList, &IKvFunction::get_CalleeList);
        ask(object, &IKvProperty::get_Getter, &IKvProperty::get_Setter);
        ask(object, &IKvObject::get_MemberList);
        ask(object, &IKvDecl::get_Kind, &IKvDecl::get_Language, &IKvDecl::get_SrcItem, &IKvDecl::get_SrcPos,
            &IKvDecl::get_Comment);
        ask(object, &IKvFunctionDecl::get_ArgumentDeclList);
        ask(object, &IKvFunctionArgumentDecl::get_Name, &IKvFunctionArgumentDecl::get_Type,
            &IKvFunctionArgumentDecl::get_DefaultValue, &IKvFunctionArgumentDecl::get_Comment);
        ask(object, &IKvSrcPos::get_FilePath, &IKvSrcPos::get_Line, &IKvSrcPos::get_Col);
        ask(object, &IKvSrcAnchor::get_SrcPos, &IKvSrcAnchor::get_Address);
        ask(object, &IKvScope::get_Module, &IKvScope::get_Level, &IKvScope::get_Begin, &IKvScope::get_End,
            &IKvScope::get_Parent, &IKvScope::get_ChildList, &IKvScope::get_Function, &IKvScope::get_VariableList,
            &IKvScope::get_DeclList);
        ask(object, &IKvAddress::get_Kind, &IKvAddress::get_Flags, &IKvAddress::get_Tag, &IKvAddress::get_Address,
            &IKvAddress::get_Parent, &IKvAddress::get_FixupList);
        ask(object, &IKvFixup::get_Kind, &IKvFixup::get_Address);
        ask(object, &IKvValue::get_Type, &IKvValue::get_DataSize);
        ask(object, &IKvType::get_Type, &IKvType::get_Size, &IKvType::get_AlignFactor, &IKvType::get_IsIncomplete,
            &IKvType::get_HasConstructor, &IKvType::get_Signature, &IKvType::get_IsIntegerType,
            &IKvType::get_IsSignedType, &IKvType::get_IsNumericType, &IKvType::get_IsAutoSizeArrayType,
            &IKvType::get_IsCharArrayType, &IKvType::get_IsCharPointerType, &IKvType::get_IsRegCompatibleType,
            &IKvType::get_IsHeaderInitType);
        ask(object, &IKvStringType::get_MaxLength);
        ask(object, &IKvPointerType::get_BaseType);
        ask(object, &IKvArrayType::get_BaseType, &IKvArrayType::get_ElementCount);
        ask(object, &IKvBitFieldType::get_BaseType, &IKvBitFieldType::get_BitOffset, &IKvBitFieldType::get_BitCount);
        ask(object, &IKvFunctionType::get_Convention, &IKvFunctionType::get_ReturnType,
            &IKvFunctionType::get_StackFrameSize, &IKvFunctionType::get_ArgumentTypeList);
        ask(object, &IKvPropertyType::get_GetterType, &IKvPropertyType::get_SetterType,
            &IKvPropertyType::get_ValueType);
        ask(object, &IKvNamedType::get_Name, &IKvNamedType::get_Tag, &IKvNamedType::get_SrcItem);
        ask(object, &IKvEnumType::get_BaseType, &IKvEnumType::get_MemberList);
        ask(object, &IKvEnumMember::get_Parent, &IKvEnumMember::get_Name, &IKvEnumMember::get_Value,
            &IKvEnumMember::get_SrcItem);
        ask(object, &IKvStructType::get_MemberList);
        ask(object, &IKvStructMember::get_Parent, &IKvStructMember::get_Name, &IKvStructMember::get_Type,
            &IKvStructMember::get_Offset, &IKvStructMember::get_SrcItem);
        ask(object, &IKvModule::get_AllocInfo, &IKvModule::get_FilePath, &IKvModule::get_FileName,
            &IKvModule::get_ImportList, &IKvModule::get_UsedImportList);
        ask(object, &IKvAllocInfo::get_PlatformSize, &IKvAllocInfo::get_GlobalSize, &IKvAllocInfo::get_LocalSize,
            &IKvAllocInfo::get_StackSize);
    }

    template <class Face, class... Results>
    void ask(const Ref<IUnknown>& object, HRESULT (Face::*... getters)(Results*)) {
        if (const Ref<Face> face = object.as<Face>()) (meet(com::get(*face, getters)), ...);
    }

    template <class Plain> void meet(const Plain&) {}
    template <class Face> void meet(const Ref<Face>& object) {
        if constexpr (requires { &Face::get_Head; }) {
            for (const auto& item : itemsOf(object))
                meet(item);
        } else if (const auto identity = object.template as<IUnknown>()) {
            if (std::ranges::find(met_, identity) == met_.end()) met_.push_back(identity);
        }
    }

    std::vector<Ref<IUnknown>> met_;
};

}

size_t askEveryGetter(const Ref<IUnknown>& start) { return Walk().from(start); }
