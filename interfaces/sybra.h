#pragma once
// The code browser, which keeps the files of a project parsed, and the parsers that it drives, with their results.
// Lines and columns count from 0. A result that a parse didn't make is null and S_FALSE.

#include "interfaces/modra.h"

enum EKvParse : LONG {
    EKvParse_Module = 0,     // fills the module; gives errors and excluded code
    EKvParse_Delimiters = 1, // finds the lines that part the blocks of a file
    EKvParse_CodeAssist = 2, // answers one question at the marker
    EKvParse__KindCount = 3,
};

enum EKvCodeAssist : LONG {
    EKvCodeAssist_None = -1,
    EKvCodeAssist_QuickInfo = 0,
    EKvCodeAssist_ArgumentTip = 1,
    EKvCodeAssist_AutoComplete = 2,
    EKvCodeAssist_Snippet = 3,
    EKvCodeAssist__Count = 4,
};

enum EKvQuickInfo : LONG { EKvQuickInfo_None = 0, EKvQuickInfo_SrcItem = 1, EKvQuickInfo_Text = 2 };

enum EKvAutoComplete : LONG {
    EKvAutoComplete_None = 0,
    EKvAutoComplete_Bool = 1,
    EKvAutoComplete_Enum = 2,
    EKvAutoComplete_Struct = 3,
    EKvAutoComplete_Object = 4,
    EKvAutoComplete_TypeList = 5,
    EKvAutoComplete_IncludeList = 6,
    EKvAutoComplete_Word = 7,
};

enum EKvBrowserFileFlag : LONG { EKvBrowserFileFlag_NoInvalidate = 1 }; // InvalidateAllFiles passes over it

struct IKvBrowser;

struct IKvError : Interface<IUnknown, "{7A81FD6F-1648-4AFF-A7B7-1BEEDEFC0D8B}"> {
    virtual HRESULT get_Line(LONG* line) = 0;
    virtual HRESULT get_Col(LONG* column) = 0;
    virtual HRESULT get_Length(LONG* length) = 0;
};

struct IKvErrorList : Interface<IUnknown, "{0494A7B7-83E5-442C-B827-1D7B2022AAB2}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvError** error) = 0;
    virtual HRESULT get_Head(IKvError** error) = 0;
    virtual HRESULT get_Tail(IKvError** error) = 0;
};

struct IKvSourceCodeRange : Interface<IUnknown, "{51EF12FB-1E6D-469B-AF06-51BA5A9A179C}"> {
    virtual HRESULT get_StartLine(LONG* line) = 0;
    virtual HRESULT get_StartColumn(LONG* column) = 0;
    virtual HRESULT get_FinalLine(LONG* line) = 0;
    virtual HRESULT get_FinalColumn(LONG* column) = 0;
};

struct IKvSourceCodeRangeList : Interface<IUnknown, "{AD67CA0D-FDA5-43D5-BFD0-2A9B338060DF}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvSourceCodeRange** range) = 0;
    virtual HRESULT get_Head(IKvSourceCodeRange** range) = 0;
    virtual HRESULT get_Tail(IKvSourceCodeRange** range) = 0;
};

struct IKvCodeAssist : Interface<IUnknown, "{5E812EE5-EAFB-413F-A4D7-DB519BC8B6F1}"> {
    virtual HRESULT get_Kind(EKvCodeAssist* kind) = 0;
    virtual HRESULT get_SrcPos(IKvSrcPos** position) = 0;
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT get_Scope(IKvScope** scope) = 0;
};

struct IKvQuickInfo : Interface<IKvCodeAssist, "{FD2E101A-2911-4963-87F0-2A8BA105ABA8}"> {
    virtual HRESULT get_QuickInfoKind(EKvQuickInfo* kind) = 0;
    virtual HRESULT get_EndSrcPos(IKvSrcPos** position) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0;
    virtual HRESULT get_Text(BSTR* text) = 0;
};

struct IKvArgumentTip : Interface<IKvCodeAssist, "{889FE6C8-29CC-48E4-88AB-827922F44DFB}"> {
    virtual HRESULT get_Function(IKvFunction** function) = 0;
    virtual HRESULT get_ArgumentIndex(ULONG_PTR* index) = 0; // of the argument at the marker; all bits set for none
};

struct IKvAutoComplete : Interface<IKvCodeAssist, "{2138B3A0-7329-4428-BF26-BC252DDC1DE8}"> {
    virtual HRESULT get_AutoCompleteKind(EKvAutoComplete* kind) = 0;
    virtual HRESULT get_Type(IKvType** type) = 0; // for Enum and Struct
    virtual HRESULT get_Object(IKvObject** object) = 0;
};

struct IKvSnippet : Interface<IKvCodeAssist, "{4D288015-2591-4B67-BA12-E1B77D17E856}"> {
    virtual HRESULT get_Snippet(BSTR* text) = 0; // the caret goes to "@"; at "@@" completion opens too
};

// Where the text of a file comes from: the disk, or an editor.
struct IKvReader : Interface<IUnknown, "{7173D37E-DFC1-49B0-BA6D-CC186EF8BD91}"> {
    virtual HRESULT Read(IKvBuffer* text) = 0;
};

struct IKvIncludeMgr : Interface<IUnknown, "{64CB37C4-C1A2-4BA5-86FD-52883112C27B}"> {
    virtual HRESULT get_IncludeDirList(IKvFileNameList** folders) = 0;
    // Gives a module that was parsed from the file, or the file's text, or neither. Without a place for the module it
    // is the text.
    virtual HRESULT Include(EKvLang language, BSTR path, IKvModule** module, IKvBuffer** source) = 0;
};

// A parser's ErrorList has only what is wrong in the module's own file. An include manager that also answers this
// interface hears of every error, in the included texts too.
struct IKvErrorSink : Interface<IUnknown, "{D2FB31EF-9851-4AE3-87C6-81FA346EC89E}"> {
    virtual HRESULT OnError(BSTR path, IKvError* error) = 0;
    virtual HRESULT OnMissingEndif(BSTR path, LONG line) = 0; // of the "#if"; no error, for an includer may have it
};

// One parse of one text: set the properties, call Parse, read the results.
struct IKvParser : Interface<IUnknown, "{48AA8629-A392-4E78-97D4-9CEE30BC15C8}"> {
    virtual HRESULT get_Language(EKvLang* language) = 0;
    virtual HRESULT get_IsHtml(VARIANT_BOOL* isHtml) = 0; // the text is the code of a page
    virtual HRESULT put_IsHtml(VARIANT_BOOL isHtml) = 0;
    virtual HRESULT get_Browser(IKvBrowser** browser) = 0;
    virtual HRESULT put_Browser(IKvBrowser* browser) = 0;
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT put_Module(IKvModule* module) = 0;
    virtual HRESULT get_IncludeMgr(IKvIncludeMgr** manager) = 0;
    virtual HRESULT put_IncludeMgr(IKvIncludeMgr* manager) = 0;
    virtual HRESULT get_DoDetectDelimiterComments(VARIANT_BOOL* detects) = 0;
    virtual HRESULT put_DoDetectDelimiterComments(VARIANT_BOOL detects) = 0;
    virtual HRESULT get_DelimiterList(IKvIntegerList** lines) = 0;
    virtual HRESULT get_UndefinedCodeList(IKvSourceCodeRangeList** ranges) = 0; // what conditions have excluded
    virtual HRESULT get_ErrorList(IKvErrorList** errors) = 0;
    virtual HRESULT get_StartLine(LONG* line) = 0; // where a parse for code assistance begins
    virtual HRESULT put_StartLine(LONG line) = 0;
    virtual HRESULT get_MarkerLine(LONG* line) = 0;
    virtual HRESULT put_MarkerLine(LONG line) = 0;
    virtual HRESULT get_MarkerCol(LONG* column) = 0;
    virtual HRESULT put_MarkerCol(LONG column) = 0;
    virtual HRESULT get_CodeAssist(EKvCodeAssist* kind) = 0;
    virtual HRESULT put_CodeAssist(EKvCodeAssist kind) = 0;
    virtual HRESULT get_QuickInfo(IKvQuickInfo** result) = 0;
    virtual HRESULT get_ArgumentTip(IKvArgumentTip** result) = 0;
    virtual HRESULT get_AutoComplete(IKvAutoComplete** result) = 0;
    virtual HRESULT get_Snippet(IKvSnippet** result) = 0;
    virtual HRESULT get_CustomDefines(BSTR* lines) = 0; // "#define" lines that are read before the text
    virtual HRESULT put_CustomDefines(BSTR lines) = 0;
    virtual HRESULT SetEmbeddedLanguage(EKvLang language) = 0; // of the code in a page
    virtual HRESULT Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) = 0;
    virtual HRESULT Cancel() = 0; // from any thread
};

struct IKvBrowserFile : Interface<IUnknown, "{26B994D9-6A43-4C3E-8DEF-2990179BD1FE}"> {
    virtual HRESULT get_FilePath(BSTR* path) = 0;
    virtual HRESULT get_Flags(LONG* flags) = 0; // EKvBrowserFileFlag
    virtual HRESULT get_Reader(IKvReader** reader) = 0;
    virtual HRESULT put_Reader(IKvReader* reader) = 0; // null reads from the disk again
    virtual HRESULT get_IsModuleReady(VARIANT_BOOL* isReady) = 0;
    // These four wait for a parse that is due.
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT get_DelimiterList(IKvIntegerList** lines) = 0;
    virtual HRESULT get_ErrorList(IKvErrorList** errors) = 0;
    virtual HRESULT get_UndefinedCodeList(IKvSourceCodeRangeList** ranges) = 0;
    virtual HRESULT Invalidate(LONG startLine) = 0;
    virtual HRESULT Remove() = 0;
    virtual HRESULT AsyncCodeAssist(EKvCodeAssist kind, LONG line, LONG column, VARIANT context) = 0;
    virtual HRESULT GetQuickInfo(LONG line, LONG column, IKvQuickInfo** result) = 0;
    virtual HRESULT GetArgumentTip(LONG line, LONG column, IKvArgumentTip** result) = 0;
    virtual HRESULT GetAutoComplete(LONG line, LONG column, IKvAutoComplete** result) = 0;
    virtual HRESULT GetSnippet(LONG line, LONG column, IKvSnippet** result) = 0;
};

// It parses on threads of its own. Calls and events belong to the thread that created it.
struct IKvBrowser : Interface<IUnknown, "{DAAE54A1-2288-483A-BD05-B8C5CB0FABD7}"> {
    virtual HRESULT get_MaxThreadCount(ULONG_PTR* count) = 0;
    virtual HRESULT put_MaxThreadCount(ULONG_PTR count) = 0;
    virtual HRESULT get_MaxScopeLevel(ULONG_PTR* level) = 0; // the deepest block whose statements are parsed
    virtual HRESULT put_MaxScopeLevel(ULONG_PTR level) = 0;
    virtual HRESULT get_ParseDelay(EKvParse kind, LONG* milliseconds) = 0;
    virtual HRESULT put_ParseDelay(EKvParse kind, LONG milliseconds) = 0;
    virtual HRESULT get_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL* detects) = 0;
    virtual HRESULT put_DoDetectDelimiterComments(EKvLang language, VARIANT_BOOL detects) = 0;
    virtual HRESULT CreateParser(EKvLang language, IKvParser** parser) = 0;
    virtual HRESULT CreateModule(IKvModule** module) = 0;              // which imports the platform's
    virtual HRESULT Wait(LONG milliseconds, VARIANT_BOOL* isIdle) = 0; // for all parsing and linking; -1 is no limit
    virtual HRESULT get_WorkerWindow(ULONG_PTR* handle) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT get_SuperModule(IKvSuperModule** module) = 0; // waits
    // All files know what it declares, and their pointers are as wide as its DataAddressSize says.
    virtual HRESULT get_PlatformModule(IKvModule** module) = 0;
    virtual HRESULT put_PlatformModule(IKvModule* module) = 0;
    virtual HRESULT get_ProjectDefines(BSTR* switches) = 0; // "/dNAME /dNAME=VALUE -pboard.kbh"
    virtual HRESULT put_ProjectDefines(BSTR switches) = 0;
    virtual HRESULT get_IsDebugMode(VARIANT_BOOL* isDebug) = 0;
    virtual HRESULT put_IsDebugMode(VARIANT_BOOL isDebug) = 0;
    virtual HRESULT AddFile(EKvLang language, BSTR path, LONG flags, IKvBrowserFile** file) = 0;
    virtual HRESULT InvalidateAllFiles() = 0;
    // Only the newest request of each kind is answered. The context comes back with the event.
    virtual HRESULT AsyncCodeAssist(EKvLang language, EKvCodeAssist kind, BSTR source, LONG line, LONG column,
                                    VARIANT context) = 0;
    virtual HRESULT CancelCodeAssist(EKvCodeAssist kind) = 0;
    virtual HRESULT CancelAllCodeAssist() = 0;
    virtual HRESULT GetQuickInfo(EKvLang language, BSTR source, LONG line, LONG column, IKvQuickInfo** result) = 0;
    virtual HRESULT GetArgumentTip(EKvLang language, BSTR source, LONG line, LONG column, IKvArgumentTip** result) = 0;
    virtual HRESULT GetAutoComplete(EKvLang language, BSTR source, LONG line, LONG column,
                                    IKvAutoComplete** result) = 0;
    virtual HRESULT GetSnippet(EKvLang language, BSTR source, LONG line, LONG column, IKvSnippet** result) = 0;
};

enum KVBROWSER_DISPIDS : DISPID {
    DISPID_KVBROWSER_ON_PARSE_COMPLETE = 256,
    DISPID_KVBROWSER_ON_PARSE_MODULE_COMPLETE = 257,
    DISPID_KVBROWSER_ON_PARSE_DELIMITERS_COMPLETE = 258,
    DISPID_KVBROWSER_ON_QUICK_INFO = 259,
    DISPID_KVBROWSER_ON_ARGUMENT_TIP = 260,
    DISPID_KVBROWSER_ON_AUTO_COMPLETE = 261,
    DISPID_KVBROWSER_ON_SNIPPET = 262,
};

// They come through Invoke of IDispatch. Objects are VT_UNKNOWN.
struct _IKvBrowserEvents {
    static constexpr GUID iid{"{9495BC0F-104F-4F8D-8712-1C8D8755A61B}"};
    // All is parsed and linked.
    static constexpr DISPID OnParseComplete = DISPID_KVBROWSER_ON_PARSE_COMPLETE;
    // With the IKvBrowserFile.
    static constexpr DISPID OnParseModuleComplete = DISPID_KVBROWSER_ON_PARSE_MODULE_COMPLETE;
    static constexpr DISPID OnParseDelimitersComplete = DISPID_KVBROWSER_ON_PARSE_DELIMITERS_COMPLETE;
    // With the result or null, and the request's context.
    static constexpr DISPID OnQuickInfo = DISPID_KVBROWSER_ON_QUICK_INFO;
    static constexpr DISPID OnArgumentTip = DISPID_KVBROWSER_ON_ARGUMENT_TIP;
    static constexpr DISPID OnAutoComplete = DISPID_KVBROWSER_ON_AUTO_COMPLETE;
    static constexpr DISPID OnSnippet = DISPID_KVBROWSER_ON_SNIPPET;
};

constexpr GUID LIBID_SYBRALib{"{3A3813EC-2C34-4F97-A44A-16A4A5D9BD64}"};

constexpr CLSID CLSID_KvBrowser{"{5B4E21E3-070F-4F0B-92E0-13067A11510E}"}; // "Sybra.KvBrowser"
constexpr CLSID CLSID_KvBuffer{"{80C388CC-1F19-492C-9517-2FC117F15FA4}"};  // not in the class catalogue
