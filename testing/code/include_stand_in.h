#pragma once
// An include manager that gives the modules it was told of, and reads all other files from the disk.

#include "common/model/buffer.h"
#include "common/model/file_name_list.h"
#include "interfaces/sybra.h"
#include "system/files.h"

#include <map>

class IncludeStandIn : public com::Object<IKvIncludeMgr> {
public:
    const Ref<IKvFileNameList> folders = com::make<CKvFileNameList>();
    std::map<std::string, Ref<IKvModule>> modules; // by full path

    HRESULT get_IncludeDirList(IKvFileNameList** result) override { return returnObject(folders.get(), result); }

    HRESULT Include(EKvLang, BSTR path, IKvModule** module, IKvBuffer** source) override {
        if (module) *module = nullptr;
        *source = nullptr;
        const auto known = modules.find(bstrUtf8(path));
        if (module && known != modules.end()) return returnObject(known->second.get(), module);
        return com::guard([&] {
            const std::string text = files::readText(bstrUtf8(path));
            *source = com::make<CKvBuffer>(std::vector<BYTE>(text.begin(), text.end())).detach();
        });
    }
};
