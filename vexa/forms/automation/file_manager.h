#pragma once

#include "system/dispatch.h"
#include "vexa/forms/automation/base_folder.h"
#include "vexa/forms/automation/interfaces.h"

#include <deque>
#include <functional>

namespace vexa {

class CVexaFileMgr : public WithBaseFolder<com::Dispatch<CVexaFileMgr, IVexaFileMgr>> {
public:
    using WithBaseFolder::WithBaseFolder;
    static std::span<const com::Member<CVexaFileMgr>> members();

    HRESULT ReadFile(BSTR path, BSTR* text) override;
    HRESULT WriteFile(BSTR path, BSTR text) override;
    HRESULT CopyFile(BSTR, BSTR) override { return com::fail(E_NOTIMPL); }
    HRESULT MoveFile(BSTR, BSTR) override { return com::fail(E_NOTIMPL); }
    HRESULT FindFirst(BSTR pattern, BSTR* name) override;
    HRESULT FindNext(BSTR* name) override;

private:
    HRESULT withFile(BSTR path, const std::function<HRESULT(const std::string& resolved)>& use);

    std::optional<std::deque<std::string>> found_; // what the search has yet to give
};

}
