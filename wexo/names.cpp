#include "wexo/names.h"

#include "common/model/lists.h"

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

[[noreturn]] void refuseMember(const Bstr& name, const std::string& owner) {
    refuse("'%S' is not a member of '%S'", name.view(), owner);
}

}

std::vector<WatchValue> Names::identifier(const Bstr& name) const {
    const std::optional<WatchValue> value = declared(name);
    std::vector<WatchValue> meanings = value ? std::vector{*value} : enumeratorsOrType(name);
    if (meanings.empty()) refuse("identifier '%S' not found", name.view());
    if (isForeign(KindOf(meanings.front().type)))
        throw IncompatibleLanguage(HRESULT_FROM_WIN32(errors::invalidData),
                                   text::formatWide("type of identifier '%S' not supported in Kavor %s", name.view(),
                                                    isBasic() ? "BASIC" : "C"));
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
    for (const Ref<IKvType>& type : itemsOf(com::get(*database_.types, &IKvTypeMgr::get_TypeList))) {
        if (const Ref<IKvNamedType> named = type.as<IKvNamedType>(); named && isNamed(*named, name)) {
            const WatchValue value{
                .kind = EKvWatchValue_Type, .type = type, .item = com::get(*named, &IKvNamedType::get_SrcItem)};
            if (!isForeign(KindOf(type)) && enumerators.empty()) return {value};
            foreign = {value};
        }
        if (const Ref<IKvEnumType> enumeration = type.as<IKvEnumType>())
            if (std::optional<WatchValue> value = enumerator(*enumeration, name)) enumerators.push_back(*value);
    }
    return enumerators.empty() ? foreign : enumerators;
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
