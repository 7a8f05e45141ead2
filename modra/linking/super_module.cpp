#include "modra/linking/super_module.h"

#include "common/model/lists.h"
#include "modra/scopes/scope_manager.h"

namespace modra {

HRESULT CKvSuperModule::Clear() {
    return locked([&] {
        linked_ = nullptr;
        excludedFiles_.clear();
        table_.clear();
        byPath_.clear();
        byModule_.clear();
        entries_.clear();
    });
}

HRESULT CKvSuperModule::AddModule(IKvModule* argument) {
    return locked([&] {
        CKvModule& module = required(own(argument));
        if (byModule_.contains(&module) || byPath_.contains(module.filePath())) throw com::ComError(E_INVALIDARG);

        const auto entry = entries_.insert(entries_.end(), {&module, module.filePath()});
        try {
            byModule_.emplace(&module, entry);
            byPath_.emplace(entry->path, &module);
            table_.add(module, entry->contribution);
        } catch (...) {
            remove(entry);
            throw;
        }
        linked_ = nullptr;
    });
}

HRESULT CKvSuperModule::RemoveModule(IKvModule* module) {
    return locked([&] {
        const auto known = byModule_.find(own(module));
        if (known == byModule_.end()) return S_FALSE;
        remove(known->second);
        return S_OK;
    });
}

void CKvSuperModule::remove(Entries::iterator entry) {
    linked_ = nullptr;
    table_.remove(entry->contribution);
    byPath_.erase(entry->path);
    byModule_.erase(entry->module.get());
    entries_.erase(entry);
}

HRESULT CKvSuperModule::Update() {
    return locked([&] { linked(); });
}

LinkedProject& CKvSuperModule::linked() {
    if (!linked_) {
        std::vector<Ref<CKvModule>> modules;
        for (const CKvModuleEntry& entry : entries_)
            modules.push_back(entry.module);
        const auto project = com::make<LinkedProject>(std::move(modules));
        table_.link(*project, [this](const CKvModule& module) {
            return !excludedFiles_.empty() && excludedFiles_.contains(module.filePath().view());
        });
        linked_ = project;
    }
    return *linked_;
}

HRESULT CKvSuperModule::get_ModuleList(IKvModuleList** result) {
    return locked([&] {
        const auto list = com::make<CKvListRefT<IKvModuleList, IKvModule>>();
        for (const CKvModuleEntry& entry : entries_)
            list->items.emplace_back(entry.module);
        return give(list.get(), result);
    });
}

HRESULT CKvSuperModule::get_GlobalItemList(IKvSrcItemList** result) {
    return locked([&] { return give(&linked().items, result); });
}

HRESULT CKvSuperModule::FindGlobalItem(BSTR name, IKvSrcItem** result) {
    return locked([&] { return give(findGlobal(terminatedText(name)), result); });
}

SrcItem* CKvSuperModule::findGlobal(TextView name) {
    linked();
    return table_.find(name);
}

HRESULT CKvSuperModule::FindItem(BSTR path, LONG line, LONG col, BSTR name, IKvSrcItem** result) {
    return locked([&] {
        SrcItem* item = findInFile({terminatedText(path), line, col}, terminatedText(name));
        return give(item ? item : findGlobal(terminatedText(name)), result);
    });
}

static const CKvDecl* declIn(const CKvScope& scope, TextView name) {
    if (const CKvDecl* decl = scope.find(name)) return decl;
    const CKvDecl* inAnyCase = scope.find({name, Case::ignored});
    return inAnyCase && inAnyCase->language == EKvLang_Basic ? inAnyCase : nullptr;
}

// Outside its functions the file's own names are asked for, too: another file may have a namesake.
SrcItem* CKvSuperModule::findInFile(const Place& place, TextView name) {
    const auto known = byPath_.find(place.path);
    if (known == byPath_.end()) return nullptr;
    const CKvScopeMgr& scopes = known->second->scopes;
    if (const CKvScope* scope = scopes.findByPlace(place)) {
        const CKvDecl* decl = declIn(*scope, name);
        return decl ? &decl->item : nullptr;
    }
    const CKvDecl* decl = scopes.global() ? declIn(*scopes.global(), name) : nullptr;
    linked();
    return decl ? table_.find(decl->item) : nullptr;
}

HRESULT CKvSuperModule::Search(BSTR text, LONG flags, ULONG_PTR limit, IKvSrcItemList** result) {
    return locked([&] {
        const auto list = com::make<CKvListRefT<IKvSrcItemList, IKvSrcItem>>();
        list->items = linked().search(terminatedText(text), flags, limit);
        return give(list.get(), result);
    });
}

HRESULT CKvSuperModule::put_ExcludedFileList(IKvFileNameList* paths) {
    return locked([&] {
        std::set<std::u16string, text::NameOrder> files;
        for (const std::string& path : itemsOf(paths))
            files.insert(text::widen(path));
        if (files == excludedFiles_) return;
        excludedFiles_ = std::move(files);
        linked_ = nullptr;
    });
}

}
