#pragma once
// Enumerations and structures.

#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/types/type.h"

namespace modra {

class CKvNamedTypeRoot : public CKvTypeRoot {
public:
    static constexpr bool covers(EKvType kind) { return kind >= EKvType_Enum && kind <= EKvType_StructB; }
    // "?Spoint". Empty for a tag that is empty or begins with "!".
    static std::u16string signatureOf(EKvType kind, TextView tag);

    const Text name;
    const Text tag;
    uint32_t identity;        // its own in the whole process, and that of its copies
    TypeItem* item = nullptr; // a loaded type has none
    bool isComplete = false;

protected:
    CKvNamedTypeRoot(IKvType& face, Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name, TextView tag);
    ~CKvNamedTypeRoot() = default;
};

template <class Face, class MemberList, class MemberFace, class Member>
class IKvNamedTypeImplT : public IKvTypeImplT<Face, CKvNamedTypeRoot> {
public:
    List<MemberList, Member> members{this->owner()};

    // Of two members with one name, the later.
    Member* findMember(const Name& wanted) const { return membersByName_.find(wanted); }

    HRESULT get_Name(BSTR* result) final { return returnText(this->name.view(), result); }
    HRESULT get__Name(void** result) final { return giveUnits(this->name, result); }
    HRESULT get_Tag(BSTR* result) final { return returnText(this->tag.view(), result); }
    HRESULT get__Tag(void** result) final { return giveUnits(this->tag, result); }
    HRESULT get_SrcItem(IKvSrcItem** result) final { return give(this->item, result); }
    HRESULT get_MemberList(MemberList** result) final { return give(&members, result); }
    HRESULT FindMember(BSTR wanted, MemberFace** result) final {
        return give(findMember(terminatedText(wanted)), result);
    }
    HRESULT FindMemberNoCase(BSTR wanted, MemberFace** result) final {
        return give(findMember({terminatedText(wanted), Case::ignored}), result);
    }
    HRESULT Complete() final { return this->isComplete = true, S_OK; }

protected:
    IKvNamedTypeImplT(Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name, TextView tag)
        : IKvTypeImplT<Face, CKvNamedTypeRoot>(owner, manager, kind, name, tag) {}
    ~IKvNamedTypeImplT() = default;

    Member& enter(Member& member) {
        members.add(&member);
        membersByName_.add(this->memory(), member.name, &member);
        return member;
    }
    void removeMembers() {
        members.clear();
        membersByName_.clear();
    }

private:
    NameIndex<Member> membersByName_;
};

class CKvEnumType;

class CKvEnumMember final : public Part<IKvEnumMember> {
public:
    CKvEnumMember(Owner& owner, CKvEnumType& parent, TextView name, int32_t value);

    CKvEnumType& parent;
    const Text name;
    const int32_t value;
    KeptValue constant; // of the smallest type for this one value
    CKvConstItem item;

    HRESULT get_Parent(IKvEnumType** result) override;
    HRESULT get_Name(BSTR* result) override { return returnText(name.view(), result); }
    HRESULT get__Name(void** result) override { return giveUnits(name, result); }
    HRESULT get_Value(LONG* result) override { return returnValue(value, result); }
    HRESULT get_SrcItem(IKvSrcItem** result) override { return give(&item, result); }
};

class CKvEnumType final : public IKvNamedTypeImplT<IKvEnumType, IKvEnumMemberList, IKvEnumMember, CKvEnumMember> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_Enum || kind == EKvType_EnumH; }
    CKvEnumType(Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name, TextView tag);

    CKvTypeRoot* base; // a simple type

    // When the base type doesn't hold the value, it becomes the smallest that holds all members.
    CKvEnumMember& addMember(TextView name, int32_t value);
    // For a copy or a loaded type, whose base type is known.
    CKvEnumMember& restoreMember(TextView name, int32_t value);

    HRESULT get_BaseType(IKvType** result) override { return give(base, result); }
    HRESULT put_BaseType(IKvType* type) override;
    HRESULT AddMember(BSTR name, LONG value, IKvEnumMember** result) override;
    HRESULT RemoveAllMembers() override { return removeMembers(), S_OK; }
};

class CKvStructType;

class CKvStructMember final : public Part<IKvStructMember> {
public:
    CKvStructMember(Owner& owner, CKvStructType& parent, TextView name, CKvTypeRoot* type, uint32_t offset);

    CKvStructType& parent;
    const Text name;
    CKvTypeRoot* const type;
    const uint32_t offset;
    StructMemberItem item;

    HRESULT get_Parent(IKvStructType** result) override;
    HRESULT get_Name(BSTR* result) override { return returnText(name.view(), result); }
    HRESULT get__Name(void** result) override { return giveUnits(name, result); }
    HRESULT get_Type(IKvType** result) override { return give(type, result); }
    HRESULT get_Offset(ULONG_PTR* result) override { return returnValue(offset, result); }
    HRESULT get_SrcItem(IKvSrcItem** result) override { return give(&item, result); }
};

class CKvStructType final
    : public IKvNamedTypeImplT<IKvStructType, IKvStructMemberList, IKvStructMember, CKvStructMember> {
public:
    static constexpr bool covers(EKvType kind) { return kind >= EKvType_Struct && kind <= EKvType_StructB; }
    CKvStructType(Owner& owner, CKvTypeMgr* manager, EKvType kind, TextView name, TextView tag)
        : IKvNamedTypeImplT(owner, manager, kind, name, tag) {}

    uint32_t alignment = 1;
    bool needsConstruction = false;
    bool holdsHeader = false;
    FixupList fixups; // where code names its run-time record

    // The structure grows to hold the member, whose place the caller has chosen.
    CKvStructMember& addMember(TextView name, CKvTypeRoot* type, uint32_t offset);
    // For a copy or a loaded type, whose size is known.
    CKvStructMember& restoreMember(TextView name, CKvTypeRoot* type, uint32_t offset);

    HRESULT put_AlignFactor(ULONG_PTR factor) override { return alignment = uint32_t(factor), S_OK; }
    HRESULT AddMember(BSTR name, IKvType* type, ULONG_PTR offset, IKvStructMember** result) override;
    HRESULT RemoveAllMembers() override;
};

}
