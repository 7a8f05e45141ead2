#pragma once
// The HTML UI library: templates with embedded script, the script engine, the browser control with its client site, and
// modal HTML dialogs. All of it runs on the windows' thread of a program that has a QApplication.
//
// Scripts and pages bind to the members of automation objects by name (system/dual.h). Their own objects, arrays and
// functions reach a VARIANT as a VT_UNKNOWN that can only be kept and handed back, to any script or page; all of them
// then share it by reference. Undefined is VT_EMPTY, null VT_NULL, a number VT_I4 or VT_R8.

#include "system/automation.h"

class QObject;
class QWidget;

enum EWevoLang : LONG { EWevoLang_JScript = 0, EWevoLang_VBScript = 1 };

// What a template's script writes with.
struct IWevoDocGen : Interface<IDispatch, "{D3920937-F9FC-4AAA-A445-EC99357E40C4}"> {
    virtual HRESULT get_BaseDir(BSTR* folder) = 0; // the template's, ending with a separator
    virtual HRESULT Include(BSTR fileName) = 0;    // E_NOTIMPL
    virtual HRESULT get_Encoding(VARIANT_BOOL* encoding) = 0;
    virtual HRESULT put_Encoding(VARIANT_BOOL encoding) = 0;
    virtual HRESULT Write(BSTR text) = 0;
    virtual HRESULT WriteEx(BSTR text, VARIANT_BOOL encode) = 0;
    virtual HRESULT WriteBlock(ULONG block) = 0;
};

struct IWevoProcessor : Interface<IDispatch, "{7E561FF6-C564-4F08-8070-6E32B9CAECA5}"> {
    virtual HRESULT get_Language(EWevoLang* language) = 0;
    virtual HRESULT put_Language(EWevoLang language) = 0;
    virtual HRESULT get_StartMarker(BSTR* marker) = 0;
    virtual HRESULT put_StartMarker(BSTR marker) = 0;
    virtual HRESULT get_EndMarker(BSTR* marker) = 0;
    virtual HRESULT put_EndMarker(BSTR marker) = 0;
    virtual HRESULT get_DocGenName(BSTR* name) = 0; // empty: the generator's members are global
    virtual HRESULT put_DocGenName(BSTR name) = 0;
    virtual HRESULT get_ErrorDescription(BSTR* description) = 0;
    virtual HRESULT get_ErrorFileName(BSTR* fileName) = 0;
    virtual HRESULT get_ErrorLine(LONG* line) = 0; // from 0
    virtual HRESULT get_BaseDir(BSTR* folder) = 0;
    virtual HRESULT put_BaseDir(BSTR folder) = 0;
    // The document is an IWevoBrowser. E_ACCESSDENIED, and an empty BaseDir, when its page has no base element.
    virtual HRESULT SetBaseDirFromHtml(IDispatch* document) = 0;
    // The members of an item without a name are global. The type information is not looked at.
    virtual HRESULT AddNamedItemEx(BSTR name, IUnknown* object, ITypeInfo* typeInfo, VARIANT_BOOL addRef) = 0;
    virtual HRESULT AddNamedItem(BSTR name, IDispatch* object) = 0;
    virtual HRESULT AddNamedItemNoRef(BSTR name, IDispatch* object) = 0;
    virtual HRESULT RemoveNamedItem(BSTR name) = 0;
    virtual HRESULT RemoveAllNamedItems() = 0;
    // S_FALSE: the three error properties say what is wrong with the template.
    virtual HRESULT ProcessHtmlEx(BSTR html, BSTR fileName, BSTR* result) = 0;
    virtual HRESULT ProcessHtmlFile(BSTR fileName, BSTR* result) = 0;
};

struct IWevoDialog : Interface<IDispatch, "{7F1C89D1-5C29-4401-A57F-58A28653EC8D}"> {
    virtual HRESULT get_Html(BSTR* html) = 0;
    virtual HRESULT put_Html(BSTR html) = 0;
    virtual HRESULT get_Caption(BSTR* caption) = 0;
    virtual HRESULT put_Caption(BSTR caption) = 0;
    virtual HRESULT get_Width(LONG* width) = 0;
    virtual HRESULT put_Width(LONG width) = 0;
    virtual HRESULT get_Height(LONG* height) = 0;
    virtual HRESULT put_Height(LONG height) = 0;
    virtual HRESULT get_IsCentered(VARIANT_BOOL* centered) = 0;
    virtual HRESULT put_IsCentered(VARIANT_BOOL centered) = 0;
    virtual HRESULT get_IsResizable(VARIANT_BOOL* resizable) = 0;
    virtual HRESULT put_IsResizable(VARIANT_BOOL resizable) = 0;
    virtual HRESULT get_IsScrollable(VARIANT_BOOL* scrollable) = 0;
    virtual HRESULT put_IsScrollable(VARIANT_BOOL scrollable) = 0;
    virtual HRESULT get_HasClientEdge(VARIANT_BOOL* edge) = 0;
    virtual HRESULT put_HasClientEdge(VARIANT_BOOL edge) = 0;
    virtual HRESULT get_External(IDispatch** external) = 0;
    virtual HRESULT put_External(IDispatch* external) = 0;
    virtual HRESULT DoModal(LONG* code) = 0;  // IDCANCEL when the user closed it
    virtual HRESULT EndDialog(LONG code) = 0; // S_FALSE when it is not running, or has been ended
};
constexpr LONG IDCANCEL = 2;
constexpr LONG CW_USEDEFAULT = LONG(0x80000000); // as Width or Height: the size is left to the system

enum : LONG {
    DOCHOSTUIFLAG_DIALOG = 1,
    DOCHOSTUIFLAG_NO3DBORDER = 4,
    DOCHOSTUIFLAG_SCROLL_NO = 8, // the only one with an effect
    DOCHOSTUIFLAG_THEME = 0x40000,
};

// Tailors a browser control. The flags and the external object count for the pages that are shown afterwards.
struct IWevoClientSite : Interface<IUnknown, "{82573EBC-F44D-47FF-9391-72613D2549F4}"> {
    virtual HRESULT Install(IUnknown* browser) = 0;
    virtual HRESULT Uninstall() = 0; // from then on the page's calls fail
    virtual HRESULT GetOptionKeyPath(BSTR* path) = 0;
    virtual HRESULT SetOptionKeyPath(BSTR path) = 0;
    virtual HRESULT GetExternal(IDispatch** external) = 0;
    virtual HRESULT SetExternal(IDispatch* external) = 0;
    virtual HRESULT GetFlags(LONG* flags) = 0;
    virtual HRESULT SetFlags(LONG flags) = 0;
    virtual HRESULT EnableContextMenu(VARIANT_BOOL enable) = 0;
};

// The browser control. It may be released at any time, also inside a call from its page.
struct IWevoBrowser : Interface<IDispatch, "{5B0E3C54-7A1D-4E69-9C3B-2F84D6A1E7C0}"> {
    // For the host's layout. It goes with the control, or with the parent that the host has given it.
    virtual HRESULT get_Window(QWidget** window) = 0;
    // An event filter for the widget that gets the page's keys and clicks, which changes from page to page.
    virtual HRESULT SetInputFilter(QObject* filter) = 0;

    // These two return at once; DocumentComplete follows.
    // A form: its scripts run, reach the site's external object and load files by their paths. Nothing replaces it.
    virtual HRESULT ShowHtml(BSTR html) = 0;
    // A web page, only to be read: no scripts, nothing stored. E_INVALIDARG unless the address is http or https.
    virtual HRESULT Navigate(BSTR address) = 0;

    // These three wait for the page, two seconds at most, in an event loop that lets no keys and clicks through.
    // S_FALSE: the page hangs or its process has died.
    // Takes in what the form has changed in shared data since its last call.
    virtual HRESULT FetchChanges() = 0;
    virtual HRESULT get_BaseAddress(BSTR* address) = 0; // of the base element as it is written; S_FALSE without one
    virtual HRESULT get_Text(BSTR* text) = 0;           // all that the page shows, as plain text
};

// Comes through Invoke of IDispatch, without arguments.
struct _IWevoBrowserEvents : Interface<IDispatch, "{0C6F1B2E-93D4-4B57-8A60-D17E45C9B3F2}"> {
    enum : DISPID { DocumentComplete = 259 };
};

// What an automation object offers beside IConnectionPointContainer so that scripts and pages can bind its events:
//   function external::OnFileChanged(name) { ... }          (scripts only)
//   external.OnFileChanged = function (name) { ... };
struct IWevoEventSource : Interface<IUnknown, "{A47D92E1-6C08-4F3B-B5D9-8E21C07F64AB}"> {
    // The dispinterface and the member for a name in any case; DISP_E_UNKNOWNNAME when it is no event.
    virtual HRESULT FindEvent(BSTR name, GUID* events, DISPID* event) = 0;
};

constexpr HRESULT SCRIPT_E_REPORTED = HRESULT(0x80020101); // ErrorDescription and ErrorLine say what went wrong

// The script engine, for one script. It may be closed and released at any time, also inside a call from its script.
struct IWevoScript : Interface<IUnknown, "{E3B8157A-2D4C-49F6-A0E7-61C95D83B24F}"> {
    // Before Run. With `globalMembers` the script also reaches the members that its text names without the item's name.
    virtual HRESULT AddNamedItem(BSTR name, IUnknown* object, VARIANT_BOOL globalMembers) = 0;
    // Runs the global code, then connects the functions that are bound to events.
    virtual HRESULT Run(BSTR script) = 0;
    virtual HRESULT RunFile(BSTR path) = 0;      // UTF-8, or else byte for byte; E_FAIL when it can't be read
    virtual HRESULT FindFunction(BSTR name) = 0; // a global one; DISP_E_UNKNOWNNAME when there is none
    virtual HRESULT Call(BSTR function, VARIANT argument, VARIANT* result) = 0;
    virtual HRESULT get_ErrorDescription(BSTR* description) = 0; // "ReferenceError: nope is not defined"
    virtual HRESULT get_ErrorLine(LONG* line) = 0;               // from 0; -1 before the first error
    // Ends its events. The engine and its named items go as soon as no value leads to one of its functions any more:
    // a named item that holds such a value must let go of it.
    virtual HRESULT Close() = 0;
};

constexpr CLSID CLSID_WevoProcessor{"{AD7B4AD8-F104-4C26-AB58-BA7CB8E5668D}"};  // ProgID "Wevo.Processor"
constexpr CLSID CLSID_WevoDialog{"{FC479C7C-8921-4923-B88E-FB54D1C3353A}"};     // ProgID "Wevo.Dialog"
constexpr CLSID CLSID_WevoClientSite{"{37F9C860-69FC-4115-8A17-D4F0F44D59F5}"}; // ProgID "Wevo.ClientSite"
constexpr CLSID CLSID_WevoScript{"{F414C260-6AC0-11CF-B6D1-00AA00BBBB58}"};     // ProgID "Wevo.Script"
constexpr CLSID CLSID_WevoBrowser{"{8856F961-340A-11D0-A96B-00C04FD705A2}"};    // ProgID "Wevo.Browser"
