#pragma once
// The platform's objects and their properties: `ser.baudrate = 3` calls the setter of a property of the object `ser`.

#include "modra/items/item.h"

namespace modra {

class CKvFunction;

class CKvProperty final : public IKvSrcItemImpl<IKvProperty, EKvSrcItem_Property> {
public:
    // Becomes the parent of its accessors. Either may be null.
    CKvProperty(Owner& owner, Text name, CKvTypeRoot* type, CKvFunction* getter, CKvFunction* setter);

    CKvFunction* const getter;
    CKvFunction* const setter;

    HRESULT get_Getter(IKvFunction** result) override;
    HRESULT get_Setter(IKvFunction** result) override;
};
inline CKvProperty* own(IKvProperty* property) { return static_cast<CKvProperty*>(property); }

class CKvObject final : public IKvSrcItemImpl<IKvObject, EKvSrcItem_Object> {
public:
    CKvObject(Owner& owner, Text name) : IKvSrcItemImpl(owner, name, nullptr), members(owner) {}

    List<IKvSrcItemList, SrcItem> members;

    void addMember(SrcItem& member);
    SrcItem* findMember(const Name& wanted) const { return membersByName_.find(wanted); }

    HRESULT get_MemberList(IKvSrcItemList** result) override;
    HRESULT AddMember(IKvSrcItem* member) override;
    HRESULT FindMember(BSTR wanted, IKvSrcItem** result) override;
    HRESULT FindMemberNoCase(BSTR wanted, IKvSrcItem** result) override;

private:
    NameIndex<SrcItem> membersByName_;
};
inline CKvObject* own(IKvObject* object) { return static_cast<CKvObject*>(object); }

}
