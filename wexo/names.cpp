#include "wexo/names.h"

#include "common/model/lists.h"

#include <algorithm>

namespace wexo {

namespace {

// Members of structures, labels and variables without an address stand for no value: they are Unknown.
WatchValue valueOf(const Ref<IKvSrcItem>& item) {
    WatchValue value{.kind = EKvWatchValue_Unknown, .type = com::get(*item, &IKvSrcItem::get_Type), .item = item};
    switch (com::get(*item, &IKvSrcItem::get_Kind)) {
    case EKvSrcItem_Type: value.kind = EKvWatchValue_Type; break;
    case EKvSrcItem_Function: value.kind = EKvWatchValue_Function; break;
    case EKvSrcItem_Property: value.kind = EKvWatchValue_Property; break;
    case EKvSrcItem_Object: value.kind = EKvWatchValue_Object; break;
    case EKvSrcItem_Const:
        value.constant = com::get(*item.as<IKvConstItem>(), &IKvConstItem::get_Value);
        if (value.constant) value.kind = EKvWatchValue_Const;
        break;
    case EKvSrcItem_Variable:
        if (const Ref<IKvAddress> address = com::get(*item.as<IKvVariable>(), &IKvVariable::get_Address)) {
            value.kind = EKvWatchValue_Address;
            value.address = com::get(*address, &IKvAddress::get_Address);
        }
        break;
    default: break;
    }
    return value;
}

WatchValue valueOf(IKvNamedType& type) {
    return {.kind = EKvWatchValue_Type, .type = &type, .item = com::get(type, &IKvNamedType::get_SrcItem)};
}

[[noreturn]] void refuseMember(const Bstr& name, const std::string& owner) {
    refuse("'%S' is not a member of '%S'", name.view(), owner);
}

}

std::vector<WatchValue> Names::identifier(const Bstr& name) const {
    const std::optional<WatchValue> value = declared(name);
    std::vector<WatchValue> meanings = value ? std::vector{*value} : enumeratorsOrType(name);
    if (meanings.empty()) refuse("identifier '%S' not found", name.view());
    if (isBasic() && isForeign(KindOf(meanings.front().type)))
        throw IncompatibleLanguage(
            HRESULT_FROM_WIN32(errors::invalidData),
            text::formatWide("type of identifier '%S' not supported in Kavor BASIC", name.view()));
    return meanings;
}

std::optional<WatchValue> Names::declared(const Bstr& name) const {
    const Ref<IKvDecl> decl =
        com::call(*database_.decls, &IKvDeclMgr::FindDeclByAddress, name.get(), codeAddress_, variantBool(!isBasic()));
    if (!decl) return {};
    return valueOf(com::get(*decl, &IKvDecl::get_SrcItem));
}

// A loaded module has these, but no declarations of them. A type of the other language doesn't hide a namesake.
std::vector<WatchValue> Names::enumeratorsOrType(const Bstr& name) const {
    if (name.view().empty()) return {}; // which is the name of anonymous types
    std::vector<WatchValue> enumerators, foreign;
    std::vector<Ref<IKvType>> types;
    for (const Ref<IKvType>& type : itemsOf(com::get(*database_.types, &IKvTypeMgr::get_TypeList))) {
        if (const Ref<IKvNamedType> named = type.as<IKvNamedType>(); named && isNamed(*named, name)) {
            if (isForeign(KindOf(type)))
                foreign = {valueOf(*named)};
            else if (enumerators.empty())
                types.push_back(type);
        }
        if (const Ref<IKvEnumType> enumeration = type.as<IKvEnumType>(); enumeration && types.empty())
            if (std::optional<WatchValue> value = enumerator(*enumeration, name)) enumerators.push_back(*value);
    }
    if (!types.empty()) return {valueOf(*typeHere(types, name).as<IKvNamedType>())};
    return enumerators.empty() ? foreign : enumerators;
}

static Ref<IKvType> withoutArraysAndPointers(Ref<IKvType> type) {
    while (type) {
        if (const Ref<IKvArrayType> array = type.as<IKvArrayType>())
            type = com::get(*array, &IKvArrayType::get_BaseType);
        else if (const Ref<IKvPointerType> pointer = type.as<IKvPointerType>())
            type = com::get(*pointer, &IKvPointerType::get_BaseType);
        else
            break;
    }
    return type;
}

// Each procedure and each file may have a type of this name. The one that is meant is that of a variable which can be
// seen at this place: the program database doesn't tell where a type is from.
Ref<IKvType> Names::typeHere(std::vector<Ref<IKvType>> namesakes, const Bstr& name) const {
    const auto isOnlyDeclared = [](const Ref<IKvType>& type) { return com::get(*type, &IKvType::get_IsIncomplete); };
    if (!std::ranges::all_of(namesakes, isOnlyDeclared)) std::erase_if(namesakes, isOnlyDeclared);
    if (namesakes.size() == 1) return namesakes.front();
    Ref<IKvType> found;
    for (const Ref<IKvVariable>& variable :
         itemsOf(com::get(*database_.variables, &IKvVariableMgr::get_VariableList))) {
        const Ref<IKvType> type = withoutArraysAndPointers(com::get(*variable, &IKvVariable::get_Type));
        if (std::ranges::find(namesakes, type) == namesakes.end() || !isVisible(*variable)) continue;
        if (com::get(*variable, &IKvVariable::get_VariableKind) != EKvVariable_Global) return type;
        if (!found) found = type;
    }
    if (!found)
        refuse("several files or procedures have a '%S' of their own, but no variable here tells which", name.view());
    return found;
}

bool Names::isVisible(IKvVariable& variable) const {
    Ref<IKvDecl> decl; // a failure where several files have such a variable, but not the one in question
    const Bstr name = com::get(variable, &IKvVariable::get_Name);
    database_.decls->FindDeclByAddress(name.get(), codeAddress_, VARIANT_TRUE, decl.put());
    return decl && com::get(*decl, &IKvDecl::get_SrcItem) == &variable;
}

std::optional<WatchValue> Names::enumerator(IKvEnumType& enumeration, const Bstr& name) const {
    const Ref<IKvEnumMember> member =
        com::call(enumeration, isBasic() ? &IKvEnumType::FindMemberNoCase : &IKvEnumType::FindMember, name.get());
    if (!member) return {};
    const LONG number = com::get(*member, &IKvEnumMember::get_Value);
    WatchValue value = WatchValue::ofConstant(valueOfNumber(&enumeration, uint64_t(number)));
    value.item = com::get(*member, &IKvEnumMember::get_SrcItem);
    return value;
}

bool Names::isNamed(IKvNamedType& type, const Bstr& name) const {
    void* lent = nullptr;
    com::check(type.get__Name(&lent));
    const std::u16string_view own = terminatedText(static_cast<const char16_t*>(lent));
    return isBasic() ? text::sameName(own, name.view()) : own == name.view();
}

bool Names::isForeign(EKvType kind) const {
    if (language_ == EKvLang_Basic) return kind == EKvType_Array || kind == EKvType_Struct || kind == EKvType_Union;
    return language_ == EKvLang_C && (kind == EKvType_ArrayB || kind == EKvType_StructB);
}

WatchValue Names::member(IKvObject& object, const Bstr& name) const {
    const Ref<IKvSrcItem> item =
        com::call(object, isBasic() ? &IKvObject::FindMemberNoCase : &IKvObject::FindMember, name.get());
    if (!item) refuseMember(name, com::get(object, &IKvObject::get_Name));
    return valueOf(item);
}

Ref<IKvStructMember> Names::member(IKvStructType& structure, const Bstr& name) const {
    const Ref<IKvStructMember> found =
        com::call(structure, isBasic() ? &IKvStructType::FindMemberNoCase : &IKvStructType::FindMember, name.get());
    if (!found) refuseMember(name, com::get(structure, &IKvStructType::get_Name));
    return found;
}

}
