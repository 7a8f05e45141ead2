#include "vexa/forms/automation/file_manager.h"

#include "system/dual.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"
#include "vexa/forms/handlers.h"

namespace vexa {

using Macros = XTextBaseFolder::Macros;

std::span<const com::Member<CVexaFileMgr>> CVexaFileMgr::members() {
    using Self = CVexaFileMgr;
    using Face = IVexaFileMgr;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Face::get_BaseFolder>(1), com::setter<Self, &Face::put_BaseFolder>(1),
        com::getter<Self, &Face::get_Folder>(2),     com::method<Self, &Face::ReadFile>(3),
        com::method<Self, &Face::WriteFile>(4),      com::method<Self, &Face::CopyFile>(5),
        com::method<Self, &Face::MoveFile>(6),       com::method<Self, &Face::FindFirst>(7),
        com::method<Self, &Face::FindNext>(8),
    };
    return table;
}

HRESULT CVexaFileMgr::ReadFile(BSTR path, BSTR* text) {
    return withFile(path, [&](const std::string& resolved) { return returnText(readDataFile(resolved), text); });
}

HRESULT CVexaFileMgr::WriteFile(BSTR path, BSTR text) {
    return withFile(path, [&](const std::string& resolved) {
        files::replace(resolved, bstrUtf8(text));
        return S_OK;
    });
}

HRESULT CVexaFileMgr::withFile(BSTR path, const std::function<HRESULT(const std::string&)>& use) {
    return com::guard([&] {
        const std::string resolved = folder_->ResolvePath(bstrUtf8(path), Macros::allowed);
        try {
            return use(resolved);
        } catch (const errors::SystemError& error) {
            return com::fail(E_FAIL, text::formatWide("%s: %s", resolved, errors::message(error.code())));
        }
    });
}

HRESULT CVexaFileMgr::FindFirst(BSTR pattern, BSTR* name) {
    return com::guard([&] {
        const std::string resolved = folder_->ResolvePath(bstrUtf8(pattern), Macros::notAllowed);
        found_.emplace();
        for (const std::string& entry : files::list(path::folderOf(resolved), path::fileNameOf(resolved)))
            if (!entry.ends_with('/')) found_->push_back(entry);
        return FindNext(name);
    });
}

HRESULT CVexaFileMgr::FindNext(BSTR* name) {
    if (!name) return com::fail(E_POINTER);
    *name = nullptr;
    if (!found_) return com::fail(E_ACCESSDENIED);
    if (found_->empty()) return S_FALSE;
    const HRESULT result = returnText(found_->front(), name);
    found_->pop_front();
    return result;
}

}
