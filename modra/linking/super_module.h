#pragma once
// The index over all modules of a project. Adding and removing only keep the books; the project is linked anew when
// somebody asks. Any thread may call.

#include "common/model/excluded_files.h"
#include "modra/linking/link_table.h"

#include <list>
#include <mutex>
#include <set>

namespace modra {

class CKvSuperModule final : public com::Object<IKvSuperModule, IKvExcludedFiles, com::ErrorInfoFor<IKvSuperModule>> {
public:
    HRESULT Clear() override;
    HRESULT AddModule(IKvModule* module) override;
    HRESULT RemoveModule(IKvModule* module) override;
    HRESULT Update() override;
    HRESULT get_ModuleList(IKvModuleList** result) override;
    HRESULT get_GlobalItemList(IKvSrcItemList** result) override;
    HRESULT FindGlobalItem(BSTR name, IKvSrcItem** result) override;
    HRESULT FindItem(BSTR path, LONG line, LONG col, BSTR name, IKvSrcItem** result) override;
    HRESULT Search(BSTR text, LONG flags, ULONG_PTR limit, IKvSrcItemList** result) override;
    HRESULT put_ExcludedFileList(IKvFileNameList* paths) override;

private:
    struct CKvModuleEntry {
        Ref<CKvModule> module;
        TextView path; // the one that it had when it came
        Contribution contribution = {};
    };
    using Entries = std::list<CKvModuleEntry>;

    template <class Body> HRESULT locked(Body body) {
        const std::lock_guard lock(mutex_);
        return com::guard(body);
    }
    void remove(Entries::iterator entry);
    LinkedProject& linked();
    SrcItem* findGlobal(TextView name);
    SrcItem* findInFile(const Place& place, TextView name);

    std::mutex mutex_;
    Entries entries_;
    std::unordered_map<const CKvModule*, Entries::iterator> byModule_;
    std::unordered_map<TextView, const CKvModule*> byPath_;
    LinkTable table_;
    std::set<std::u16string, text::NameOrder> excludedFiles_;
    Ref<LinkedProject> linked_; // null after a change
};

}
