#include "modra/types/named_types.h"

#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

std::atomic<uint32_t> nextIdentity;

EKvType smallestKindForAll(const CKvEnumType& type) {
    for (EKvType kind : {EKvType_Int8, EKvType_UInt8, EKvType_Int16, EKvType_UInt16})
        if (std::ranges::all_of(type.members, [&](const CKvEnumMember* member) { return holds(kind, member->value); }))
            return kind;
    return EKvType_Int32;
}

}

std::u16string CKvNamedTypeRoot::signatureOf(EKvType kind, TextView tag) {
    if (tag.empty() || tag.starts_with(u'!')) return {};
    const auto behind = [&](std::u16string prefix) { return prefix.append(tag); };
    switch (kind) {
    case EKvType_EnumH: return behind(u"?E");
    case EKvType_Struct: return behind(u"?S");
    case EKvType_Union: return behind(u"?U");
    default: return behind(isSimpleSignature(tag) ? u"?N" : u""); // `Enum b` is not Bool
    }
}

CKvNamedTypeRoot::CKvNamedTypeRoot(IKvType& face, Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name,
                                   TextView tag)
    : CKvTypeRoot(face, owner, manager, kind), name(owner.text(name)), tag(tag == name ? this->name : owner.text(tag)),
      identity(nextIdentity++) {
    signature_ = owner.text(signatureOf(kind, tag));
}

CKvEnumMember::CKvEnumMember(Owner& owner, CKvEnumType& parent, TextView name, int32_t value)
    : Part(owner), parent(parent), name(owner.text(name)), value(value),
      constant(owner, Constant(parent.manager->simple(smallestKindFor(value)), &value)),
      item(owner, this->name, constant) {
    item.type = &parent;
}

HRESULT CKvEnumMember::get_Parent(IKvEnumType** result) { return give(&parent, result); }

CKvEnumType::CKvEnumType(Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name, TextView tag)
    : IKvNamedTypeImplT(owner, manager, kind, name, tag), base(&manager->simple(EKvType_Int8)) {
    size = base->size;
}

CKvEnumMember& CKvEnumType::addMember(TextView name, int32_t value) {
    CKvEnumMember& member = restoreMember(name, value);
    if (!holds(base->kind, value)) {
        base = &manager->simple(smallestKindForAll(*this));
        size = base->size;
    }
    return member;
}

CKvEnumMember& CKvEnumType::restoreMember(TextView name, int32_t value) {
    return enter(owner().make<CKvEnumMember>(*this, name, value));
}

HRESULT CKvEnumType::put_BaseType(IKvType* type) {
    if (!type || !isSimple(own(type)->kind)) return com::fail(E_INVALIDARG);
    base = &manager->simple(own(type)->kind);
    return S_OK;
}

HRESULT CKvEnumType::AddMember(BSTR name, LONG value, IKvEnumMember** result) {
    return com::guard([&] { return giveIfWanted(&addMember(terminatedText(name), value), result); });
}

CKvStructMember::CKvStructMember(Owner& owner, CKvStructType& parent, TextView name, CKvTypeRoot* type, uint32_t offset)
    : Part(owner), parent(parent), name(owner.text(name)), type(type), offset(offset), item(owner, this->name, type) {
    item.parent = parent.item;
}

HRESULT CKvStructMember::get_Parent(IKvStructType** result) { return give(&parent, result); }

CKvStructMember& CKvStructType::addMember(TextView name, CKvTypeRoot* type, uint32_t offset) {
    CKvStructMember& member = restoreMember(name, module().keep(type), offset);
    if (!type) return member;
    size = std::max(size, offset + type->size);
    if (kind != EKvType_StructB) {
        alignment = std::max(alignment, type->alignFactor());
        needsConstruction = needsConstruction || type->hasConstructor();
    }
    return member;
}

CKvStructMember& CKvStructType::restoreMember(TextView name, CKvTypeRoot* type, uint32_t offset) {
    holdsHeader = holdsHeader || (type && type->isHeaderInit());
    return enter(owner().make<CKvStructMember>(*this, name, type, offset));
}

HRESULT CKvStructType::AddMember(BSTR name, IKvType* argument, ULONG_PTR offset, IKvStructMember** result) {
    return com::guard([&] {
        CKvTypeRoot* type = own(argument);
        const bool isAnonymous =
            terminatedText(name).empty() && type && (type->kind == EKvType_Struct || type->kind == EKvType_Union);
        if (!isAnonymous) return giveIfWanted(&addMember(terminatedText(name), type, uint32_t(offset)), result);

        // struct { union { int a; char b; }; } has the members a and b.
        for (const CKvStructMember* inner : type->as<CKvStructType>()->members)
            addMember(inner->name, inner->type, uint32_t(offset) + inner->offset);
        if (result) *result = nullptr;
        return S_OK;
    });
}

HRESULT CKvStructType::RemoveAllMembers() {
    removeMembers();
    holdsHeader = false;
    return S_OK;
}

}
