#include "sybra/browser_file.h"

#include "sybra/browser.h"
#include "sybra/file_reader.h"

#include <algorithm>

namespace sybra {

CKvBrowserFile::CKvBrowserFile(CKvBrowser& browser, EKvLang language, std::string fullPath, LONG flags)
    : language(language), path(std::move(fullPath)), flags(flags), browser_(&browser),
      defaultReader_(com::make<CKvFileReader>(path)), reader_(defaultReader_) {}

void CKvBrowserFile::Leave() {
    DropIncludes();
    TakeIncluders();
    browser_ = nullptr;
    reader_ = defaultReader_;
}

HRESULT CKvBrowserFile::put_Reader(IKvReader* reader) {
    if (browser_) reader_ = reader ? reader : defaultReader_.get();
    return S_OK;
}

Ref<CKvBuffer> CKvBrowserFile::ReadSource() const {
    const auto text = com::make<CKvBuffer>();
    if (FAILED(Ref(reader_)->Read(text.get()))) text->Clear();
    return text;
}

Ref<CKvBuffer> CKvBrowserFile::ReadIncluded() const {
    const auto text = com::make<CKvBuffer>();
    Ref(reader_)->Read(text.get());
    return text;
}

HRESULT CKvBrowserFile::get_IsModuleReady(VARIANT_BOOL* result) {
    return returnValue(!parses[EKvParse_Module].isDue(), result);
}

template <class Body> HRESULT CKvBrowserFile::AfterParse(EKvParse kind, Body body) {
    const Ref<CKvBrowserFile> alive(this); // a handler may remove and release it during the wait
    return com::guard([&] {
        if (browser_) browser_->WaitForParse(*this, kind);
        return body();
    });
}

HRESULT CKvBrowserFile::get_Module(IKvModule** result) {
    return AfterParse(EKvParse_Module, [&] { return returnProperty(module, result); });
}

HRESULT CKvBrowserFile::get_DelimiterList(IKvIntegerList** result) {
    return AfterParse(EKvParse_Delimiters, [&] { return returnProperty(delimiters, result); });
}

HRESULT CKvBrowserFile::get_ErrorList(IKvErrorList** result) {
    return AfterParse(EKvParse_Module, [&] { return returnObject(errors.get(), result); });
}

HRESULT CKvBrowserFile::get_UndefinedCodeList(IKvSourceCodeRangeList** result) {
    return AfterParse(EKvParse_Module, [&] { return returnObject(undefinedCode.get(), result); });
}

HRESULT CKvBrowserFile::Invalidate(LONG startLine) {
    return browser_ ? com::guard([&] { browser_->InvalidateFile(*this, startLine); }) : S_OK;
}

HRESULT CKvBrowserFile::Remove() {
    return browser_ ? com::guard([&] { browser_->RemoveFile(*this); }) : S_OK;
}

// A request that can't be started gets no event, and that is all that its caller learns.
HRESULT CKvBrowserFile::AsyncCodeAssist(EKvCodeAssist kind, LONG line, LONG column, VARIANT context) {
    if (!isCodeAssist(kind)) return com::fail(E_INVALIDARG);
    if (browser_) com::guard([&] { browser_->Ask(*this, {kind, line, column, false, context}); });
    return S_OK;
}

template <class Answer> HRESULT CKvBrowserFile::GetAnswer(EKvCodeAssist kind, LONG line, LONG column, Answer** result) {
    Ref<IKvCodeAssist> answer;
    if (browser_) com::guard([&] { answer = browser_->Ask(*this, {kind, line, column, true}); });
    return returnProperty(answer.as<Answer>(), result);
}

HRESULT CKvBrowserFile::GetQuickInfo(LONG line, LONG column, IKvQuickInfo** result) {
    return GetAnswer(EKvCodeAssist_QuickInfo, line, column, result);
}

HRESULT CKvBrowserFile::GetArgumentTip(LONG line, LONG column, IKvArgumentTip** result) {
    return GetAnswer(EKvCodeAssist_ArgumentTip, line, column, result);
}

HRESULT CKvBrowserFile::GetAutoComplete(LONG line, LONG column, IKvAutoComplete** result) {
    return GetAnswer(EKvCodeAssist_AutoComplete, line, column, result);
}

HRESULT CKvBrowserFile::GetSnippet(LONG line, LONG column, IKvSnippet** result) {
    return GetAnswer(EKvCodeAssist_Snippet, line, column, result);
}

HRESULT CKvBrowserFile::get_IncludeDirList(IKvFileNameList** result) {
    return browser_ ? browser_->get_IncludeDirList(result) : returnObject<IKvFileNameList>(nullptr, result);
}

HRESULT CKvBrowserFile::Include(EKvLang, BSTR included, IKvModule** parsed, IKvBuffer** source) {
    return browser_ ? browser_->RequestInclude({.includer = this}, included, parsed, source) : S_OK;
}

void CKvBrowserFile::LinkTo(CKvBrowserFile& included) {
    if (std::ranges::count(includes_, &included) != 0) return;
    includes_.push_back(&included);
    included.includers_.push_back(this);
}

void CKvBrowserFile::DropIncludes() {
    for (CKvBrowserFile* included : std::exchange(includes_, {}))
        std::erase(included->includers_, this);
}

std::vector<CKvBrowserFile*> CKvBrowserFile::TakeIncluders() {
    for (CKvBrowserFile* includer : includers_)
        std::erase(includer->includes_, this);
    return std::exchange(includers_, {});
}

}
