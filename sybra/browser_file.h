#pragma once
// A file that the browser keeps parsed. Once it has left its browser, it only gives its last results.

#include "common/model/buffer.h"
#include "interfaces/sybra.h"

#include <list>
#include <optional>

namespace sybra {

class CKvBrowser;
class CKvBrowserFile;
struct TJob;

using TFileQueue = std::list<CKvBrowserFile*>;

// Where a file's module parse or its delimiter parse stands: queued, running, or neither.
struct TParseState {
    std::optional<TFileQueue::iterator> placeInQueue;
    TJob* job = nullptr;
    unsigned completions = 0;

    bool isDue() const { return placeInQueue || job; }
    void complete() { job = nullptr, ++completions; }
};

class CKvBrowserFile final : public com::Object<IKvBrowserFile, IKvIncludeMgr> {
public:
    CKvBrowserFile(CKvBrowser& browser, EKvLang language, std::string path, LONG flags);

    HRESULT get_FilePath(BSTR* result) override { return returnText(path, result); }
    HRESULT get_Flags(LONG* result) override { return returnValue(flags, result); }
    HRESULT get_Reader(IKvReader** result) override { return returnObject(reader_.get(), result); }
    HRESULT put_Reader(IKvReader* reader) override;
    HRESULT get_IsModuleReady(VARIANT_BOOL* result) override;
    HRESULT get_Module(IKvModule** result) override;
    HRESULT get_DelimiterList(IKvIntegerList** result) override;
    HRESULT get_ErrorList(IKvErrorList** result) override;
    HRESULT get_UndefinedCodeList(IKvSourceCodeRangeList** result) override;
    HRESULT Invalidate(LONG startLine) override;
    HRESULT Remove() override;
    HRESULT AsyncCodeAssist(EKvCodeAssist kind, LONG line, LONG column, VARIANT context) override;
    HRESULT GetQuickInfo(LONG line, LONG column, IKvQuickInfo** result) override;
    HRESULT GetArgumentTip(LONG line, LONG column, IKvArgumentTip** result) override;
    HRESULT GetAutoComplete(LONG line, LONG column, IKvAutoComplete** result) override;
    HRESULT GetSnippet(LONG line, LONG column, IKvSnippet** result) override;

    HRESULT get_IncludeDirList(IKvFileNameList** result) override;
    HRESULT Include(EKvLang language, BSTR path, IKvModule** module, IKvBuffer** source) override;

    bool IsKnown() const { return browser_ != nullptr; }
    void Leave();
    Ref<CKvBuffer> ReadSource() const;   // empty when the reader fails
    Ref<CKvBuffer> ReadIncluded() const; // as the reader left it

    // The links say whose module was built on whose.
    void LinkTo(CKvBrowserFile& included);
    void DropIncludes();
    std::vector<CKvBrowserFile*> TakeIncluders();

    const EKvLang language;
    const std::string path;
    const LONG flags;

    TParseState parses[2];  // by EKvParse
    uint32_t queueTime = 0; // milliseconds

    // Of the last parses that were completed.
    Ref<IKvModule> module;
    bool standsAlone = false; // nothing in it needs what its includers have before it
    Ref<IKvIntegerList> delimiters;
    Ref<IKvErrorList> errors;
    Ref<IKvSourceCodeRangeList> undefinedCode;

private:
    template <class Body> HRESULT AfterParse(EKvParse kind, Body body);
    template <class Answer> HRESULT GetAnswer(EKvCodeAssist kind, LONG line, LONG column, Answer** result);

    CKvBrowser* browser_;
    const Ref<IKvReader> defaultReader_;
    Ref<IKvReader> reader_;
    std::vector<CKvBrowserFile*> includes_, includers_;
};

}
