#include "modra/items/addresses.h"

#include "common/model/lists.h"
#include "interfaces/mofa.h"
#include "modra/module/module.h"
#include "modra/parts/links.h"

#include <functional>

namespace modra {

CKvAddress::CKvAddress(Owner& owner, EKvAddress kind, Text tag)
    : Part(owner), kind(kind), flags(kind == EKvAddress_Code ? MOFA_ADDR_CODE : 0), tag(tag) {}

bool CKvAddress::isDefined() const { return flags & MOFA_ADDR_DEFINED; }

void CKvAddress::define(uint32_t place) {
    value = place;
    flags |= MOFA_ADDR_DEFINED;
}

void CKvAddress::makePrivate() {
    if (!tag.empty()) tag = owner().text({u"!", tag.view().substr(1)});
}

CKvAddress& CKvAddress::at(uint32_t offset) {
    CKvAddress* root = this;
    for (; root->parent; root = root->parent)
        offset += root->value;
    return root->derive(offset);
}

CKvAddress& CKvAddress::derive(uint32_t offset) {
    if (!derived_) derived_ = &memory().make<NumberIndex<CKvAddress>>();
    if (CKvAddress* known = derived_->find(offset)) return *known;
    CKvAddress& address = module().addresses.create(kind, owner().text({tag, u"+", Decimal(int32_t(offset))}));
    address.parent = this;
    address.value = offset;
    derived_->add(memory(), offset, &address);
    return address;
}

// Read-only data has a table of its own. A variable is also needed for the sake of its members.
bool CKvAddress::isNeeded() const {
    if (kind == EKvAddress_RData || tag.empty()) return false;
    if (!fixups.empty() || isDefined()) return true;
    return !(flags & MOFA_ADDR_CODE) && derived_ && derived_->any(std::mem_fn(&CKvAddress::isNeeded));
}

HRESULT CKvAddress::get_Kind(EKvAddress* result) { return returnValue(kind, result); }
HRESULT CKvAddress::get_Flags(LONG* result) { return returnValue(flags, result); }
HRESULT CKvAddress::put_Flags(LONG argument) { return flags = argument, S_OK; }
HRESULT CKvAddress::get_Tag(BSTR* result) { return returnText(tag.view(), result); }
HRESULT CKvAddress::put_Tag(BSTR argument) {
    return com::guard([&] { tag = owner().text(terminatedText(argument)); });
}
HRESULT CKvAddress::MakePrivateTag() {
    return com::guard([&] { makePrivate(); });
}
HRESULT CKvAddress::get_Address(ULONG_PTR* result) { return returnValue(value, result); }
HRESULT CKvAddress::put_Address(ULONG_PTR argument) { return value = uint32_t(argument), S_OK; }
HRESULT CKvAddress::get_Parent(IKvAddress** result) { return give(parent, result); }

HRESULT CKvAddress::put_Parent(IKvAddress* argument) {
    for (const CKvAddress* base = own(argument); base; base = base->parent)
        if (base == this) return com::fail(E_INVALIDARG);
    return com::guard([&] { relink(owner(), parent, own(argument)); });
}

HRESULT CKvAddress::get_Offset(ULONG_PTR offset, IKvAddress** result) {
    return com::guard([&] { return give(&at(uint32_t(offset)), result); });
}

HRESULT CKvAddress::get_FixupList(IKvFixupList** result) { return giveFixups(owner(), fixups, result); }

HRESULT CKvAddress::CreateFixup(EKvFixup fixupKind, ULONG_PTR offset, IKvFixup** result) {
    return com::guard([&] {
        fixups.add(memory(), {fixupKind, uint32_t(offset)});
        return result ? giveFixup(fixups.back(), result) : S_OK;
    });
}

static bool isKind(EKvAddress kind) { return ULONG(kind) < EKvAddress__KindCount; }

CKvAddressMgr::CKvAddressMgr(Owner& owner) : Part(owner), list(owner) {}

CKvAddress& CKvAddressMgr::create(EKvAddress kind, Text tag) {
    auto& address = owner().make<CKvAddress>(kind, tag);
    list.add(&address);
    return address;
}

void CKvAddressMgr::exportTo(CKvAddressMgr& target) const {
    for (CKvAddress* address : list)
        if (address->isNeeded()) target.list.import(*address);
}

HRESULT CKvAddressMgr::Clear() {
    list.clear();
    codeByValue.clear();
    return S_OK;
}

HRESULT CKvAddressMgr::get_MasterAddressList(IKvAddressList** result) { return give(&list, result); }

HRESULT CKvAddressMgr::get_AddressList(EKvAddress kind, IKvAddressList** result) {
    if (!isKind(kind)) return com::fail(E_INVALIDARG);
    return com::guard([&] {
        auto ofKind = com::make<CKvListRefT<IKvAddressList, IKvAddress>>();
        for (CKvAddress* address : list)
            if (address->kind == kind && &address->owner() == &owner()) ofKind->items.emplace_back(address);
        return give(ofKind.get(), result);
    });
}

HRESULT CKvAddressMgr::ImportAddress(IKvAddress* address) {
    return com::guard([&] { list.import(required(own(address))); });
}

HRESULT CKvAddressMgr::CreateAddress(EKvAddress kind, BSTR tag, IKvAddress** result) {
    if (!isKind(kind)) return com::fail(E_INVALIDARG);
    return com::guard([&] { return giveIfWanted(&create(kind, owner().text(terminatedText(tag))), result); });
}

HRESULT CKvAddressMgr::FindAddress(EKvAddress kind, ULONG_PTR value, IKvAddress** result) {
    return kind == EKvAddress_Code ? give(codeByValue.find(uint32_t(value)), result) : com::fail(E_INVALIDARG);
}

template <class... Values> static HRESULT giveTag(BSTR* result, std::string_view format, const Values&... values) {
    return com::guard([&] { return returnText(text::formatWide(format, values...), result); });
}

HRESULT CKvAddressMgr::GenerateFunctionTag(BSTR name, BSTR* result) {
    return giveTag(result, "?F:%s", terminatedText(name));
}

HRESULT CKvAddressMgr::GenerateGlobalVariableTag(BSTR name, BSTR* result) {
    return giveTag(result, "?V:%s", terminatedText(name));
}

HRESULT CKvAddressMgr::GenerateLocalVariableTag(BSTR name, BSTR function, LONG index, BSTR* result) {
    return giveTag(result, "?L:%s:local(%s:%d)", terminatedText(name), terminatedText(function), index);
}

HRESULT CKvAddressMgr::GenerateTempVariableTag(BSTR name, BSTR function, BSTR* result) {
    return giveTag(result, "?T:%s:temp(%s)", terminatedText(name), terminatedText(function));
}

HRESULT CKvAddressMgr::GenerateArgumentTag(BSTR function, LONG index, BSTR* result) {
    return giveTag(result, "?A:%s:%d", terminatedText(function), index);
}

HRESULT CKvAddressMgr::Rebase(ULONG_PTR, ULONG_PTR, ULONG_PTR, ULONG_PTR) { return com::fail(E_NOTIMPL); }

}
