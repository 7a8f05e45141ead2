#pragma once
// Addresses: the locations that code refers to, and their names for the linker.

#include "modra/items/fixups.h"
#include "modra/parts/list.h"

namespace modra {

class CKvAddress final : public Part<IKvAddress> {
public:
    CKvAddress(Owner& owner, EKvAddress kind, Text tag);

    const EKvAddress kind;
    LONG flags;               // MOFA_ADDRESS_FLAGS and EKvAddressFlag_IsSet
    uint32_t value = KV_NONE; // of a derived address: its offset from the root
    uint32_t saveIndex = KV_NONE;
    Text tag; // "?V:count"; private to the module when it begins with "!"
    CKvAddress* parent = nullptr;
    FixupList fixups;

    bool isDefined() const;
    void define(uint32_t place);
    void makePrivate();
    // The one derived address for this root and the total offset: "?V:buffer+6".
    CKvAddress& at(uint32_t offset);
    // Whether an object file has to hold it.
    bool isNeeded() const;

    HRESULT get_Kind(EKvAddress* result) override;
    HRESULT get_Flags(LONG* result) override;
    HRESULT put_Flags(LONG argument) override;
    HRESULT get_Tag(BSTR* result) override;
    HRESULT put_Tag(BSTR argument) override;
    HRESULT MakePrivateTag() override;
    HRESULT get_Address(ULONG_PTR* result) override;
    HRESULT put_Address(ULONG_PTR argument) override;
    HRESULT get_Parent(IKvAddress** result) override;
    HRESULT put_Parent(IKvAddress* argument) override;
    HRESULT get_Offset(ULONG_PTR offset, IKvAddress** result) override;
    HRESULT get_FixupList(IKvFixupList** result) override;
    HRESULT CreateFixup(EKvFixup fixupKind, ULONG_PTR offset, IKvFixup** result) override;

private:
    CKvAddress& derive(uint32_t offset);

    NumberIndex<CKvAddress>* derived_ = nullptr; // few addresses have any
};
inline CKvAddress* own(IKvAddress* address) { return static_cast<CKvAddress*>(address); }

class CKvAddressMgr final : public Part<IKvAddressMgr> {
public:
    explicit CKvAddressMgr(Owner& owner);

    List<IKvAddressList, CKvAddress> list; // with the imported ones
    NumberIndex<CKvAddress> codeByValue;   // filled by loading

    // create(EKvAddress_Code, owner().text({u"?F:", name}))
    CKvAddress& create(EKvAddress kind, Text tag);
    void exportTo(CKvAddressMgr& target) const;

    HRESULT Clear() override;
    HRESULT get_MasterAddressList(IKvAddressList** result) override;
    HRESULT get_AddressList(EKvAddress kind, IKvAddressList** result) override;
    HRESULT ImportAddress(IKvAddress* address) override;
    HRESULT CreateAddress(EKvAddress kind, BSTR tag, IKvAddress** result) override;
    HRESULT FindAddress(EKvAddress kind, ULONG_PTR value, IKvAddress** result) override;
    HRESULT GenerateFunctionTag(BSTR name, BSTR* result) override;
    HRESULT GenerateGlobalVariableTag(BSTR name, BSTR* result) override;
    HRESULT GenerateLocalVariableTag(BSTR name, BSTR function, LONG index, BSTR* result) override;
    HRESULT GenerateTempVariableTag(BSTR name, BSTR function, BSTR* result) override;
    HRESULT GenerateArgumentTag(BSTR function, LONG index, BSTR* result) override;
    HRESULT Rebase(ULONG_PTR codeBase, ULONG_PTR dataBase, ULONG_PTR rdataBase, ULONG_PTR htmlBase) override;
};

}
