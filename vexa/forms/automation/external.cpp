#include "vexa/forms/automation/external.h"

#include "system/path.h"
#include "system/properties.h"
#include "vexa/core/scope_exit.h"
#include "vexa/forms/automation/file_dialog.h"
#include "vexa/forms/automation/file_manager.h"
#include "vexa/forms/automation/file_name_list.h"
#include "vexa/forms/document.h"
#include "vexa/forms/pages.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

using Events = _IVexaXTextExternalEvents;

std::optional<Variant> dataOf(IPlixItem& item) {
    if (XTextScript::isBeingDecoded(item)) return {};
    if (CVexaDocument* open = app().documents.documentOf(item)) {
        auto* form = dynamic_cast<CXTextDoc*>(open);
        return form ? std::optional(form->currentData()) : std::nullopt;
    }
    const auto script = XTextScript::LoadWithDecode(item, nullptr);
    return script ? std::optional(script->data()) : std::nullopt;
}

bool selectOutputLine(const std::string& path, const Variant& data) {
    auto* form = dynamic_cast<CXTextDoc*>(app().documents.OpenDocumentByPath(path));
    if (form) form->fire(Events::OnOutputLineSelected, {data});
    return form;
}

}

CVexaXTextExternal::CVexaXTextExternal(std::shared_ptr<XTextFile> file) : file_(std::move(file)) {
    offerEvents({&sinks_});
}

std::span<const com::Member<CVexaXTextExternal>> CVexaXTextExternal::members() {
    using Self = CVexaXTextExternal;
    using Face = IVexaXTextExternal;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Face::get_IsNewFile>(1),       com::getter<Self, &Face::get_Data>(2),
        com::method<Self, &Face::LoadXText>(3),           com::method<Self, &Face::XTextFiles>(4),
        com::setter<Self, &Face::put_Modified>(5),        com::method<Self, &Face::ShowDialog>(6),
        com::getter<Self, &Face::get_DialogArguments>(7), com::setter<Self, &Face::put_DialogArguments>(7),
        com::method<Self, &Face::CloseDialog>(8),         com::method<Self, &Face::CreateObject>(9),
        com::getter<Self, &Face::get_FileName>(10),       com::getter<Self, &Face::get_FilePath>(11),
        com::getter<Self, &Face::get_WatchedFiles>(12),   com::setter<Self, &Face::put_WatchedFiles>(12),
        com::getter<Self, &Face::get_Project>(13),        com::getter<Self, &Face::get_ProjectItem>(14),
        com::method<Self, &Face::DeleteOutputFile>(15),   com::method<Self, &Face::Print>(16),
        com::method<Self, &Face::ClearOutput>(17),        com::getter<Self, &Face::get_FileManager>(18),
        com::getter<Self, &Face::get_FileDialog>(19),
    };
    return table;
}

HRESULT CVexaXTextExternal::FindEvent(BSTR name, GUID* events, DISPID* event) {
    static constexpr std::pair<std::string_view, DISPID> names[] = {
        {"OnFileChanged", Events::OnFileChanged},
        {"OnOutputLineSelected", Events::OnOutputLineSelected},
        {"OnProjectFileAdded", Events::OnProjectFileAdded},
        {"OnProjectFileRemoved", Events::OnProjectFileRemoved},
    };
    if (!events || !event) return com::fail(E_POINTER);
    *events = Events::iid;
    for (const auto& [known, number] : names)
        if (com::isMemberName(known, bstrView(name))) return returnValue(number, event);
    return com::fail(DISP_E_UNKNOWNNAME);
}

void CVexaXTextExternal::close() {
    isClosed_ = true;
    if (owningDialog_) owningDialog_->EndDialog(IDCANCEL);
    if (const auto dialogs = std::exchange(dialogs_, {})) dialogs->external->close();
    dialogArguments_ = Variant();
}

HRESULT CVexaXTextExternal::get_IsNewFile(VARIANT_BOOL* isNew) {
    return com::guard([&] {
        const Ref<IPlixItem>& item = file_->item;
        return returnValue(variantBool(item && com::get(*item, &IPlixItem::get_OpenState) == PLIX_ITEM_NEWLY_CREATED),
                           isNew);
    });
}

HRESULT CVexaXTextExternal::LoadXText(BSTR fileName, VARIANT* data) {
    return com::guard([&] {
        com::check(returnVariant(Variant(), data));
        const Ref<IPlixItem> item = app().project ? app().project->FindItem(bstrUtf8(fileName)) : nullptr;
        const auto found = item ? dataOf(*item) : std::nullopt;
        return found ? returnVariant(*found, data) : S_FALSE;
    });
}

HRESULT CVexaXTextExternal::XTextFiles(BSTR handler, IVexaFileNameList** names) {
    return com::guard([&] {
        if (!app().project) return returnObject<IVexaFileNameList>(nullptr, names);
        std::vector<std::string> found;
        for (const Ref<IPlixItem>& item : app().project->items())
            if (text::sameName(typeOf(*item), "xtext") &&
                text::sameName(com::get(*item, &IPlixItem::get_Format), bstrUtf8(handler)))
                found.push_back(fileNameOf(*item));
        return returnObject<IVexaFileNameList>(com::make<CVexaFileNameList>(std::move(found)).get(), names);
    });
}

HRESULT CVexaXTextExternal::put_Modified(VARIANT_BOOL isModified) {
    if (!file_->document) return S_FALSE;
    return com::guard([&] { file_->document->setModifiedByScript(isModified); });
}

// A dialog's page lies where the form's base element points to, or else with the handler.
CVexaXTextExternal::Dialogs CVexaXTextExternal::createDialogs() const {
    const auto external = com::make<CVexaXTextExternal>(file_);
    const auto window = com::create<IWevoDialog>(CLSID_WevoDialog);
    com::check(window->put_External(external->dispatch()));
    const auto processor = createProcessor(external->dispatch());
    if (file_->document) processor->SetBaseDirFromHtml(Ref(&file_->document->form().browser()).get());
    if (com::get(*processor, &IWevoProcessor::get_BaseDir).empty())
        com::check(processor->put_BaseDir(Bstr(file_->handler.folder)));
    return {external, window, processor};
}

HRESULT CVexaXTextExternal::ShowDialog(BSTR page, BSTR caption, VARIANT arguments, LONG* code) {
    return com::guard([&] {
        com::check(returnValue(IDCANCEL, code));
        const Ref<IVexaXTextExternal> held(this);
        const Dialogs dialogs = dialogs_ ? *dialogs_ : createDialogs(); // which waits for the page
        if (isClosed_) return S_FALSE;
        dialogs_ = dialogs;
        CVexaXTextExternal& ofDialog = *dialogs.external;
        if (ofDialog.owningDialog_) return com::fail(E_ACCESSDENIED, u"A dialog of this page is open already");

        ofDialog.dialogArguments_ = arguments;
        const auto html = processPage(*dialogs.processor, bstrUtf8(page));
        if (!html || isClosed_) return S_FALSE;
        com::check(dialogs.window->put_Caption(caption));
        com::check(dialogs.window->put_Html(*html));
        ofDialog.owningDialog_ = dialogs.window;
        const ScopeExit ended([&] { ofDialog.owningDialog_ = nullptr; });
        return dialogs.window->DoModal(code);
    });
}

HRESULT CVexaXTextExternal::put_DialogArguments(VARIANT arguments) {
    return isClosed_ ? S_FALSE : com::guard([&] { dialogArguments_ = arguments; });
}

HRESULT CVexaXTextExternal::CloseDialog(LONG code) {
    return owningDialog_ ? owningDialog_->EndDialog(code) : com::fail(E_ACCESSDENIED);
}

HRESULT CVexaXTextExternal::CreateObject(BSTR progId, IDispatch** object) {
    return com::guard([&] { return returnObject(com::create<IDispatch>(bstrView(progId)).get(), object); });
}

HRESULT CVexaXTextExternal::get_FileName(BSTR* name) { return returnText(path::fileNameOf(file_->path), name); }

HRESULT CVexaXTextExternal::put_WatchedFiles(BSTR names) {
    return com::guard([&] {
        std::string list = watchedFiles_ = bstrUtf8(names);
        std::ranges::replace_if(list, path::isSeparator, '|');
        const std::vector<std::string> pieces = text::split(list, '|');
        watchedNames_ = {pieces.begin(), pieces.end()};
    });
}

HRESULT CVexaXTextExternal::get_Project(IPlixFile** project) {
    return returnObject(app().project ? &app().project->file() : nullptr, project);
}

HRESULT CVexaXTextExternal::DeleteOutputFile() {
    return com::guard([&] {
        if (!file_->item || !app().project || app().project->FindItem(file_->path) != file_->item) return;
        app().project->removeImage();
        app().projectEvents.itemChanged(*file_->item);
    });
}

HRESULT CVexaXTextExternal::Print(BSTR text, VARIANT data) {
    if (bstrView(text).empty()) return S_OK;
    return com::guard([&] {
        Output& output = *app().output;
        const std::string line = file_->path + " : " + bstrUtf8(text);
        output.EnsureTrailingNewline();
        if (file_->item)
            output.AppendText(line, std::bind_front(selectOutputLine, file_->path, Variant(data)));
        else
            output.AppendText(line, [] { return false; });
        output.EnsureTrailingNewline();
    });
}

HRESULT CVexaXTextExternal::ClearOutput() {
    return com::guard([] { app().output->Clear(); });
}

std::shared_ptr<XTextBaseFolder> CVexaXTextExternal::baseFolder() {
    if (!baseFolder_) baseFolder_ = std::make_shared<XTextBaseFolder>(file_->item ? file_->handler.folder : "");
    return baseFolder_;
}

HRESULT CVexaXTextExternal::get_FileManager(IVexaFileMgr** manager) {
    return com::guard([&] {
        if (!fileManager_) fileManager_ = com::make<CVexaFileMgr>(baseFolder());
        return returnObject(fileManager_.get(), manager);
    });
}

HRESULT CVexaXTextExternal::get_FileDialog(IVexaFileDlg** dialog) {
    return com::guard([&] {
        if (!fileDialog_) fileDialog_ = com::make<CVexaFileDlg>(baseFolder());
        return returnObject(fileDialog_.get(), dialog);
    });
}

}
