#include "modra/items/objects.h"

#include "modra/items/function.h"

namespace modra {

CKvProperty::CKvProperty(Owner& owner, Text name, CKvTypeRoot* type, CKvFunction* getter, CKvFunction* setter)
    : IKvSrcItemImpl(owner, name, type), getter(getter), setter(setter) {
    if (getter) getter->setParent(this);
    if (setter) setter->setParent(this);
}

HRESULT CKvProperty::get_Getter(IKvFunction** result) { return give(getter, result); }
HRESULT CKvProperty::get_Setter(IKvFunction** result) { return give(setter, result); }

// An imported object stays as it is.
void CKvObject::addMember(SrcItem& member) {
    if (!owner().hold(member.owner())) return;
    member.setParent(this);
    members.add(&member);
    membersByName_.add(memory(), member.name, &member);
}

HRESULT CKvObject::get_MemberList(IKvSrcItemList** result) { return give(&members, result); }

HRESULT CKvObject::AddMember(IKvSrcItem* member) {
    return com::guard([&] { addMember(required(own(member))); });
}

HRESULT CKvObject::FindMember(BSTR wanted, IKvSrcItem** result) {
    return give(findMember(terminatedText(wanted)), result);
}

HRESULT CKvObject::FindMemberNoCase(BSTR wanted, IKvSrcItem** result) {
    return give(findMember({terminatedText(wanted), Case::ignored}), result);
}

}
