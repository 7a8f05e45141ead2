#include "modra/module/macros.h"

#include "common/model/lists.h"

namespace modra {

bool CKvMacroMgr::IsInForce(TextView name, TextView value) const {
    const CKvMacro* latest = byName_.find(name);
    return latest && latest->value.view() == value;
}

void CKvMacroMgr::add(TextView name, TextView value) {
    if (IsInForce(name, value)) return;
    auto& macro = owner().make<CKvMacro>(owner().text(name), owner().text(value));
    list_.add(&macro);
    byName_.add(memory(), macro.name, &macro);
}

HRESULT CKvMacroMgr::Clear() {
    list_.clear();
    byName_.clear();
    return S_OK;
}

HRESULT CKvMacroMgr::get_Macros(IKvMacroList** result) { return give(&list_, result); }

HRESULT CKvMacroMgr::AddMacro(BSTR name, BSTR value) {
    return com::guard([&] { add(terminatedText(name), terminatedText(value)); });
}

HRESULT CKvMacroMgr::AddForeignMacro(BSTR name, BSTR value, BSTR file) {
    return com::guard([&] {
        foreign_.add(memory(), {owner().text(terminatedText(name)), owner().text(terminatedText(value)),
                                owner().path(terminatedText(file))});
    });
}

HRESULT CKvMacroMgr::GetForeignMacro(ULONG_PTR index, BSTR* name, BSTR* value, BSTR* file) {
    if (index >= foreign_.size()) return S_FALSE;
    const ForeignMacro& macro = foreign_[index];
    returnText(macro.name.view(), name);
    returnText(macro.value.view(), value);
    return returnText(macro.file.view(), file);
}

HRESULT CKvMacroMgr::AddOpenName(BSTR name) {
    return com::guard(
        [&] { openNames_.add(&owner().make<CKvMacro>(owner().text(terminatedText(name)), owner().text(u""))); });
}

HRESULT CKvMacroMgr::AddMacros(IKvMacroList* macros) {
    return com::guard([&] {
        for (const Ref<IKvMacro>& item : itemsOf(&required(macros))) {
            const CKvMacro& macro = required(own(item.get()));
            add(macro.name, macro.value);
        }
    });
}

HRESULT CKvMacroMgr::GetNonRecentlyAddedMacros(IKvMacroList* macros, IKvMacroList** result) {
    return com::guard([&] {
        auto missing = com::make<CKvListRefT<IKvMacroList, IKvMacro>>();
        missing->items = itemsOf(&required(macros));
        std::erase_if(missing->items, [&](const Ref<IKvMacro>& item) {
            const CKvMacro& macro = required(own(item.get()));
            return IsInForce(macro.name, macro.value);
        });
        return give(missing.get(), result);
    });
}

}
