#pragma once
// What every language's parser has: its settings, its results, and the way of a text into the preprocessor.
//
//   class CParser final : public com::Object<IKvParserImpl> { ... };
//
// A language adds get_Language and Parse, which for all kinds but Delimiters reads, inside a com::guard:
//
//   if (BeginParse(preprocessor, kind, path, {text, length})) {
//       InjectProjectDefines(preprocessor);    // texts are a stack: the last one is read first
//       InjectCustomDefines(preprocessor);
//       DefineModuleMacros(preprocessor);
//       ... the grammar ...
//   }
//   EndParse(preprocessor);
//
// What is not a method of the interface throws the failures of the model and of the browser.

#include "common/kpp/face/results.h"
#include "common/kpp/preprocessor.h"

#include <atomic>

class IKvParserImpl : public IKvParser {
public:
    HRESULT get_IsHtml(VARIANT_BOOL* result) final { return returnValue(isHtml, result); }
    HRESULT put_IsHtml(VARIANT_BOOL value) final { return store(isHtml, value); }
    HRESULT get_Browser(IKvBrowser** result) final { return returnSetting(browser, result); }
    HRESULT put_Browser(IKvBrowser* value) final { return store(browser, value); }
    HRESULT get_Module(IKvModule** result) final { return returnSetting(module, result); }
    HRESULT put_Module(IKvModule* value) final { return store(module, value); }
    HRESULT get_IncludeMgr(IKvIncludeMgr** result) final { return returnSetting(includeMgr, result); }
    HRESULT put_IncludeMgr(IKvIncludeMgr* value) final { return store(includeMgr, value); }
    HRESULT get_DoDetectDelimiterComments(VARIANT_BOOL* result) final {
        return returnValue(detectsDelimiterComments, result);
    }
    HRESULT put_DoDetectDelimiterComments(VARIANT_BOOL value) final { return store(detectsDelimiterComments, value); }
    HRESULT get_StartLine(LONG* result) final { return returnValue(startLine, result); }
    HRESULT put_StartLine(LONG value) final { return store(startLine, value); }
    HRESULT get_MarkerLine(LONG* result) final { return returnValue(markerLine, result); }
    HRESULT put_MarkerLine(LONG value) final { return store(markerLine, value); }
    HRESULT get_MarkerCol(LONG* result) final { return returnValue(markerColumn, result); }
    HRESULT put_MarkerCol(LONG value) final { return store(markerColumn, value); }
    HRESULT get_CodeAssist(EKvCodeAssist* result) final { return returnValue(codeAssist, result); }
    HRESULT put_CodeAssist(EKvCodeAssist value) final { return store(codeAssist, value); }
    HRESULT get_CustomDefines(BSTR* result) final { return returnText(customDefines, result); }
    HRESULT put_CustomDefines(BSTR value) final;
    HRESULT SetEmbeddedLanguage(EKvLang value) final { return store(embeddedLanguage, value); }

    // A parser that has another one do its work can hand out that one's results.
    HRESULT get_DelimiterList(IKvIntegerList** result) override { return returnResult(delimiters, result); }
    HRESULT get_UndefinedCodeList(IKvSourceCodeRangeList** result) override { return returnResult(excluded, result); }
    HRESULT get_ErrorList(IKvErrorList** result) override { return returnResult(errorList, result); }
    HRESULT get_QuickInfo(IKvQuickInfo** result) override { return returnResult(quickInfo, result); }
    HRESULT get_ArgumentTip(IKvArgumentTip** result) override { return returnResult(argumentTip, result); }
    HRESULT get_AutoComplete(IKvAutoComplete** result) override { return returnResult(autoComplete, result); }
    HRESULT get_Snippet(IKvSnippet** result) override { return returnResult(snippet, result); }

    HRESULT Cancel() override { return store(isCancelled_, true); }
    bool IsCancelled() const { return isCancelled_.load(std::memory_order_relaxed); } // for good

    // Fetches the managers, arms the marker, passes over the lines before StartLine and pushes the text. False when the
    // preprocessor refuses it. Without a module it throws E_POINTER.
    bool BeginParse(kpp::CPreProcessor& preprocessor, EKvParse kind, BSTR path, std::string_view text);
    // Drops a snippet that has no text. A module parse reports its macros, and so does one that completes a word.
    void EndParse(const kpp::CPreProcessor& preprocessor);

    void InjectProjectDefines(kpp::CPreProcessor& preprocessor);
    void InjectCustomDefines(kpp::CPreProcessor& preprocessor) const;
    void DefineModuleMacros(kpp::CPreProcessor& preprocessor) const; // those of the module that is being filled
    static void DefineModuleMacros(IKvMacroList* macros, kpp::CPreProcessor& preprocessor,
                                   std::string linesBefore = "");
    // What later parses inherit is only what sources and modules define: settings and the language's own macros would
    // outlive their cause.
    enum EReportedMacros { macrosOfSources, allMacros };
    static void ReportMacros(const kpp::CMacroProcessor& macros, IKvMacroMgr& manager, EReportedMacros which);

    // Code assistance may begin at the line, with the macros that the module's text ends with. The count is the macros'
    // GetChangeCount there: when they change again, the point is dropped.
    void AddReparsePoint(LONG line, uint64_t macroChanges);

    // Both are listed only for the module's own file. A message at the marker becomes the quick info.
    void OnError(const kpp::TToken& token, std::string_view message);
    void OnError(const kpp::TToken& token, std::string_view format, const auto& value, const auto&... more) {
        OnError(token, text::format(format, value, more...));
    }
    // Something that no compiler takes, but that gets no mark: half a declaration, or an "#error" for other includers.
    void OnSilentError(const kpp::TToken& token) const;
    void OnUndefinedCode(const kpp::TToken& first, const kpp::TToken& last);
    void OnMissingEndif(const kpp::TSrcPos& directive) const;

    // Marks the failure that the grammar stands at, if it does.
    void MarkFailure(kpp::TParser& tokens);

    // The full path of the file that the token names, searched for as the language's compiler does it. When there is
    // none it is empty, and the token is marked.
    orx::sl::String ResolveIncludePath(const kpp::TToken& name, bool isQuoted);
    void ListIncludedFile(std::string_view path);
    // A module that was parsed from the file, if it means the same among our macros; or else the text, which may be
    // empty.
    struct TIncludedFile {
        Ref<IKvModule> module;
        std::string text;
    };
    TIncludedFile FetchIncludedFile(std::string_view path, const kpp::CMacroProcessor& macros,
                                    bool mayBeModule = true) const;
    void DefineMacrosOf(IKvModule& included, kpp::CPreProcessor& preprocessor) const; // from here on
    void ImportWithMacros(IKvModule& included, kpp::CPreProcessor& preprocessor) const;

    std::vector<LONG>& GetDelimiterLines(); // from now on there is a DelimiterList
    // For the token that was consumed last, unless the text draws its own line behind it: "'-----"
    void AddDelimiter(kpp::TParser& scanner);
    size_t GetMaxScopeLevel() const;
    BSTR PathOf(const kpp::TSrcPos& position); // for the module; good until it is asked about another file
    kpp::TSrcPos GetMarkerPos() const { return {filePath, markerLine, markerColumn}; }

    // Keeps the tokens of the marker's line and the first one behind them, for a second pass.
    bool CaptureAssistToken(const kpp::TToken& token);
    bool AppendAssistEndToken(); // false when none was captured

    // These do nothing, and give false or null, unless that kind of answer is asked for. The answer is made on first
    // use, and gets the current scope and the position.
    bool PrepareQuickInfo(EKvQuickInfo kind, const kpp::TSrcPos& start, const kpp::TSrcPos& last, int lastLength);
    void SetQuickInfoItem(IKvSrcItem* item, const kpp::TSrcPos& start, const kpp::TSrcPos& last, int lastLength);
    void SetQuickInfoItem(IKvSrcItem* item, const kpp::TSrcPos& start, const kpp::TToken& last);
    CKvArgumentTip* PrepareArgumentTip(IKvFunction* function, const kpp::TSrcPos& parenthesis); // at argument 0
    CKvAutoComplete* PrepareAutoComplete(EKvAutoComplete kind, const kpp::TSrcPos& position);
    CKvSnippet* PrepareSnippet();                                   // at the marker
    static EKvAutoComplete CompletionFor(const Ref<IKvType>& type); // None when it has no values or members to list
    void OfferIncludeList(const kpp::TToken& name); // when it touches the marker, also with its quote left open

    // The client's settings.
    Ref<IKvBrowser> browser;
    Ref<IKvModule> module;
    Ref<IKvIncludeMgr> includeMgr;
    VARIANT_BOOL isHtml = VARIANT_FALSE;
    VARIANT_BOOL detectsDelimiterComments = 1;
    EKvCodeAssist codeAssist = EKvCodeAssist_None;
    EKvLang embeddedLanguage = EKvLang_Basic;
    LONG startLine = 0, markerLine = -1, markerColumn = -1;
    std::string customDefines;

    // From BeginParse on.
    EKvParse parseKind = EKvParse_Module;
    orx::sl::String filePath;
    Ref<IKvAllocInfo> allocInfo;
    Ref<IKvTypeMgr> typeMgr;
    Ref<IKvConstMgr> constMgr;
    Ref<IKvVariableMgr> variableMgr;
    Ref<IKvFunctionMgr> functionMgr;
    Ref<IKvDeclMgr> declMgr;
    Ref<IKvScopeMgr> scopeMgr;
    Ref<IKvFileMgr> fileMgr;
    Ref<IKvMacroMgr> macroMgr;
    Ref<IKvOperatorMgr> operatorMgr;
    Ref<IKvMoveMgr> moveMgr;
    Ref<IKvCodeGenMgr> codeGenMgr;
    Ref<IKvScope> globalScope, currentScope;
    kpp::TTokenList capturedTokens;

    // Each is null until it has something to say.
    Ref<CKvIntegerList> delimiters;
    Ref<CKvErrorList> errorList;
    Ref<CKvSourceCodeRangeList> excluded;
    Ref<CKvQuickInfo> quickInfo;
    Ref<CKvArgumentTip> argumentTip;
    Ref<CKvAutoComplete> autoComplete;
    Ref<CKvSnippet> snippet;

protected:
    ~IKvParserImpl() = default;

private:
    static HRESULT store(auto& field, auto value) { return field = value, S_OK; }
    // Unlike a result, a setting that is null is S_OK.
    template <class Face> static HRESULT returnSetting(const Ref<Face>& object, Face** result) {
        return returnObject(object.get(), result) == E_POINTER ? E_POINTER : S_OK;
    }
    template <class Face, class Class> static HRESULT returnResult(const Ref<Class>& object, Face** result) {
        return returnObject<Face>(object.get(), result);
    }

    void FetchManagers();
    bool IsInModuleFile(const kpp::TToken& token) const;
    std::vector<std::string> GetProjectOptions(const char* letter) const;
    std::vector<std::string> GetProjectDefines() const;
    std::string GetProjectIncludes();
    bool CanBeResumed(const kpp::CMacroProcessor& macros) const;
    template <class Answer> Answer& Prepare(Ref<Answer>& answer, const kpp::TSrcPos& position);
    void FillQuickInfo(EKvQuickInfo kind, const kpp::TSrcPos& start, const kpp::TSrcPos& last, int lastLength);

    std::atomic<bool> isCancelled_ = false;
    uint64_t macroChanges_ = 0; // at the last reparse point
    orx::sl::String lastFile_;  // that PathOf was asked about
    Bstr lastPath_;
};
