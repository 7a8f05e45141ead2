#include "vexa/shell/documents/document_manager.h"

#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/file_names.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/wait_cursor.h"

#include <ranges>

namespace vexa {

CVexaDocManager::CVexaDocManager(CVEXAApp& application) : app_(application) {
    app_.session.sessionChanged.listen(listening_, [this](bool) {
        for (CVexaDocument* document : all())
            updateReadOnly(*document);
    });
    app_.projectEvents.itemChanged.listen(listening_, [this](IPlixItem& item) {
        if (CVexaDocument* document = documentOf(item)) updateReadOnly(*document);
    });
    app_.executionPoint.changed.listen(listening_, [this] { showExecutionPoint(); });
    titleChanged.listen(listening_, [this](CVexaDocument&) { app_.commands.update(); });
}

void CVexaDocManager::addCommands() {
    CommandRouter& commands = app_.commands;
    const auto hasActive = [this] { return active_ != nullptr; };
    commands.on(Command::save, [this] { active_->DoFileSave(); })
        .enabledIf([this] { return active_ && active_->holdsWhatNoFileHas(); })
        .named([this] {
            const QString name = active_ ? QString::fromStdString(" " + fileNameOf(active_->item())) : "";
            return "&Save" + QString(name).replace("&", "&&").toStdString();
        });
    commands.on(Command::closeFile, [this] { close(*active_); }).enabledIf(hasActive);
    commands.on(Command::closeAll, [this] { CloseAllDocuments(false); }).enabledIf(hasActive);
    commands.on(Command::closeAllButThis, [this] { CloseAllDocuments(true); }).enabledIf([this] {
        return documents_.size() > 1;
    });
    commands.on(Command::showFileExtension, [this] { SetFileExtensionInTab(!app_.preferences.FileExtensionInTab); })
        .checkedIf([this] { return app_.preferences.FileExtensionInTab; });
}

CVexaDocTemplate& CVexaDocManager::GetTemplateByKind(std::string_view kind) {
    for (CVexaDocTemplate& candidate : templates_)
        if (text::sameName(candidate.kind, kind)) return candidate;
    return GetTemplateByKind("binary");
}

// Of two kinds with one extension the later has it.
CVexaDocTemplate* CVexaDocManager::GetTemplateByExtension(std::string_view extension) {
    for (CVexaDocTemplate& candidate : std::views::reverse(templates_))
        for (const std::string& own : candidate.extensions)
            if (text::sameName(own, extension)) return &candidate;
    return nullptr;
}

CVexaDocTemplate& CVexaDocManager::templateForFile(std::string_view name) {
    CVexaDocTemplate* known = GetTemplateByExtension(path::extensionOf(name));
    return known ? *known : GetTemplateByKind("binary");
}

static bool isForm(const CVexaDocTemplate& kind) { return kind.kind == "xtext" && kind.createDocument; }

CVexaDocument* CVexaDocManager::create(IPlixItem& item) {
    const WaitCursor waiting;
    const auto loadAs = [&](const CVexaDocTemplate& kind) {
        std::unique_ptr<CVexaDocument> document = kind.createDocument ? kind.createDocument(item) : nullptr;
        if (!document && !isForm(kind)) app_.user.tell("Failed to create empty document.");
        if (document) document->UpdateFileTime();
        return document && document->Load() ? std::move(document) : nullptr;
    };
    const CVexaDocTemplate& kind = GetTemplateByKind(typeOf(item));
    std::unique_ptr<CVexaDocument> document = loadAs(kind);
    if (!document && isForm(kind)) { // a file without its form is still a text
        app_.user.tell("Failed to open document.");
        document = loadAs(GetTemplateByKind("text"));
    }
    if (!document) return nullptr;
    updateReadOnly(*document);
    CVexaDocument& created = *documents_.emplace_back(std::move(document));
    activations_.insert(activations_.begin(), &created);
    app_.project->SetModifiedFlag(); // which files are open is part of it
    opened(created);
    return &created;
}

CVexaDocument* CVexaDocManager::openBehind(IPlixItem& item) {
    CVexaDocument* document = documentOf(item);
    if (!document) document = create(item);
    if (document && !active_) activate(document);
    return document;
}

CVexaDocument* CVexaDocManager::OpenItem(IPlixItem& item) {
    CVexaDocument* document = openBehind(item);
    if (!document) return nullptr;
    activate(document);
    FocusActiveView();
    return document;
}

CVexaDocument* CVexaDocManager::OpenDocumentByPath(std::string_view path) {
    const Ref<IPlixItem> item = app_.project ? app_.project->itemOfSource(path) : nullptr;
    return item ? OpenItem(*item) : nullptr;
}

CVexaDocument* CVexaDocManager::ShowSourceLine(std::string_view path, int line, CVexaDocument::LineOptions options) {
    if (options.mark) ClearJumpMarkers();
    if (active_) active_->RememberCaret();
    CVexaDocument* document = OpenDocumentByPath(path);
    return document && document->showLine(line, options) ? document : nullptr;
}

void CVexaDocManager::showExecutionPoint() {
    const auto& place = app_.executionPoint.place();
    if (place && place->item)
        ShowSourceLine(fullPathOf(*place->item), place->line->line, {.centre = true, .isStep = true});
}

CVexaDocument* CVexaDocManager::GetActiveOrFirstBasicDoc() {
    if (active_ && (isOwnItem(active_->item(), "basic") || isOwnItem(active_->item(), "c"))) return active_;
    if (app_.project)
        for (const char* type : {"basic", "c"})
            for (const Ref<IPlixItem>& item : app_.project->items())
                if (isOwnItem(*item, type)) return OpenItem(*item);
    return nullptr;
}

std::vector<CVexaDocument*> CVexaDocManager::all() const {
    std::vector<CVexaDocument*> all;
    for (const auto& document : documents_)
        all.push_back(document.get());
    return all;
}

CVexaDocument* CVexaDocManager::FindOpenDocument(std::string_view path) const {
    const std::string wanted = files::resolve(path::full(path));
    for (const auto& document : documents_)
        if (text::sameName(path::fileNameOf(document->path()), path::fileNameOf(wanted)) &&
            files::resolve(path::full(document->path())) == wanted)
            return document.get();
    return nullptr;
}

CVexaDocument* CVexaDocManager::documentOf(IPlixItem& item) const {
    for (const auto& document : documents_)
        if (&document->item() == &item) return document.get();
    return nullptr;
}

bool CVexaDocManager::IsAnyModified() const {
    return (app_.project && app_.project->IsModified()) || std::ranges::any_of(documents_, &CVexaDocument::IsModified);
}

const LanguageDefinition& CVexaDocManager::GetActiveLanguage() const {
    return active_ && active_->language() ? *active_->language() : app_.languages[EKvLang_Basic];
}

void CVexaDocManager::activate(CVexaDocument* document) {
    if (std::exchange(active_, document) == document) return;
    app_.commands.setActiveView(document ? document->view() : nullptr);
    if (document) {
        std::erase(activations_, document);
        activations_.push_back(document);
        app_.projectTree->SelectProjectItem(document->item());
    }
    activated(document);
}

void CVexaDocManager::FocusActiveView() {
    if (active_) app_.frame().focus(*active_->view());
}

void CVexaDocManager::updateReadOnly(CVexaDocument& document) {
    document.SetReadOnly(isDebugging(app_.session.state()) || isLocked(document.item()));
}

bool CVexaDocManager::reload(CVexaDocument& document) {
    app_.session.enterEditing(); // the image is no longer that of the sources
    document.noticeOutsideChange();
    if (!document.Reload()) return false; // it still says what the file doesn't
    document.adoptFile();
    document.SetModifiedFlag(false);
    return true;
}

bool CVexaDocManager::ReopenLibraryDocuments() {
    const Ref<IPlixItem> wasActive = active_ ? &active_->item() : nullptr;
    bool areAllOpen = true;
    for (CVexaDocument* document : all()) {
        const Ref<IPlixItem> item = &document->item();
        if (!isLibraryItem(*item)) continue;
        // The file of another set takes its place, so that only a change can be lost.
        const bool mayLeave = !document->IsModified() || document->SaveModified();
        if (mayLeave) closeWithoutAsking(*document);
        areAllOpen &= mayLeave && openBehind(*item);
    }
    if (wasActive) OpenItem(*wasActive);
    return areAllOpen;
}

void CVexaDocManager::ClearJumpMarkers() {
    for (CVexaDocument* document : all())
        document->ClearJumpMarker();
}

void CVexaDocManager::SetFileExtensionInTab(bool isShown) {
    if (std::exchange(app_.preferences.FileExtensionInTab, isShown) == isShown) return;
    for (CVexaDocument* document : all())
        titleChanged(*document);
}

bool CVexaDocManager::close(CVexaDocument& document) {
    if (!document.SaveModified()) return false;
    closeWithoutAsking(document);
    return true;
}

// The text in an editor may be the only copy.
bool CVexaDocManager::SaveModified(const std::vector<CVexaDocument*>& documents) {
    for (CVexaDocument* document : documents)
        document->SyncItemState(); // which tells of changes in a form
    std::vector<CVexaDocument*> orphans;
    std::ranges::copy_if(documents, std::back_inserter(orphans), [](const CVexaDocument* document) {
        return !document->IsModified() && document->holdsWhatNoFileHas();
    });
    if (orphans.size() < 2) return std::ranges::all_of(documents, &CVexaDocument::SaveModified);

    std::vector<std::string> names;
    for (const CVexaDocument* document : orphans)
        names.emplace_back(path::fileNameOf(document->path()));
    const auto answer = app_.user.askOrCancel(
        text::format("These files have been deleted outside of VEXA:\n\n%s\nDo you want to save them again?",
                     listInQuestion(names)));
    return answer && std::ranges::all_of(documents, [&](CVexaDocument* document) {
               const bool isOrphan = std::ranges::find(orphans, document) != orphans.end();
               return isOrphan ? !*answer || document->DoFileSave() : document->SaveModified();
           });
}

bool CVexaDocManager::CloseAllDocuments(bool allButActive) {
    std::vector<CVexaDocument*> leaving = activations_; // the active one last, so that no other takes its place
    if (allButActive) std::erase(leaving, active_);
    if (!SaveModified(leaving)) return false;
    for (CVexaDocument* document : leaving)
        closeWithoutAsking(*document);
    return true;
}

void CVexaDocManager::closeWithoutAsking() {
    for (CVexaDocument* document : std::vector(activations_))
        closeWithoutAsking(*document);
}

void CVexaDocManager::closeWithoutAsking(CVexaDocument& document) {
    IPlixItem& item = document.item();
    document.SyncItemState();
    document.OnCloseDocument();
    if (com::get(item, &IPlixItem::get_OpenState) == PLIX_ITEM_NEWLY_CREATED) item.put_OpenState(PLIX_ITEM_CLOSED);

    const bool wasActive = active_ == &document;
    std::erase(activations_, &document);
    if (wasActive) activate(activations_.empty() ? nullptr : activations_.back());
    closing(document);
    const auto place = std::ranges::find(documents_, &document, &std::unique_ptr<CVexaDocument>::get);
    const std::unique_ptr<CVexaDocument> leaving = std::move(*place);
    documents_.erase(place);
    if (wasActive) FocusActiveView();
    app_.commands.update();
}

}
