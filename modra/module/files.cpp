#include "modra/module/files.h"

namespace modra {

CKvResFile& CKvFileMgr::create(EKvResFile kind, TextView name) {
    auto& file = owner().make<CKvResFile>(kind, owner().text(name));
    (kind == EKvResFile_Lib ? libraries : resources).add(&file);
    return file;
}

void CKvFileMgr::exportTo(CKvFileMgr& target) const {
    for (TextView name : includeNames.names())
        target.includeNames.add(name);
    for (TextView name : libraryNames.names())
        target.libraryNames.add(name);
}

HRESULT CKvFileMgr::Clear() {
    resources.clear();
    libraries.clear();
    includeNames.Clear();
    libraryNames.Clear();
    return S_OK;
}

HRESULT CKvFileMgr::get_ResFileList(IKvResFileList** result) { return give(&resources, result); }
HRESULT CKvFileMgr::get_LibFileList(IKvResFileList** result) { return give(&libraries, result); }
HRESULT CKvFileMgr::get_IncFileNameList(IKvFileNameList** result) { return give(&includeNames, result); }
HRESULT CKvFileMgr::get_LibFileNameList(IKvFileNameList** result) { return give(&libraryNames, result); }

HRESULT CKvFileMgr::CreateResFile(EKvResFile kind, BSTR name, IKvResFile** result) {
    return com::guard([&] { return giveIfWanted(&create(kind, terminatedText(name)), result); });
}

}
