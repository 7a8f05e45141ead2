#include "vexa/project/document/project_template.h"

#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/recent_projects.h"
#include "vexa/project/document/browser_setup.h"
#include "vexa/project/document/progress_window.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QScopedValueRollback>

namespace vexa {

// Nobody is told: the other rooms have gone before.
CProjectDocTemplate::~CProjectDocTemplate() {
    if (document_) document_->DeleteContents();
}

bool CProjectDocTemplate::OpenDocumentFile(const std::string& path) {
    if (isBusy_ || !app().SaveAllModified() || !app().session.ConfirmStop()) return false;
    return isOpen(path) || replaceProject(path);
}

bool CProjectDocTemplate::isOpen(const std::string& path) const {
    return document_ && files::isSameFile(document_->path(), path);
}

bool CProjectDocTemplate::replaceProject(const std::string& path, IPlixFile* predecessor) {
    const std::string fullPath = files::resolve(path::full(path)); // before the current folder changes
    std::string failure;
    {
        const QScopedValueRollback busy(isBusy_, true);
        CProgressWnd progress(app().frame());
        close(progress);
        try {
            open(fullPath, predecessor, progress);
        } catch (const ProjectRefusal& refusal) {
            failure = refusal.what();
        } catch (const std::exception& error) {
            failure = text::format("Error while loading project %s\n%s", fullPath, error.what());
        }
        if (!failure.empty()) close(progress);
    }
    if (!failure.empty()) {
        app().user.tell(failure);
        return false;
    }

    addRecentProject(fullPath);
    storeSettings([&] {
        settingsKey("vexapaths").set("last_project_path", path::withoutEndSeparators(path::folderOf(fullPath)));
    });
    app().output->Clear();
    document_->tellOfFallback();
    document_->tellLeftOutFiles();
    app().documents.FocusActiveView();
    app().attempt(app().projectEvents.ready);
    return true;
}

void CProjectDocTemplate::open(const std::string& path, IPlixFile* predecessor, CProgressWnd& progress) {
    progress.Show("Loading Project...");
    document_ = std::make_unique<CProjectDoc>();
    document_->OnOpenDocument(path, predecessor);

    progress.SetTotal(document_->sourceCount() + document_->items().size());
    Listening whileParsing;
    app().browser.moduleParsed.listen(whileParsing, [&](IKvBrowserFile&) { progress.SetPercent(); });
    com::get(*app().browser, &IKvBrowser::Wait, -1);
    whileParsing.end();

    app().projectEvents.opened();
    reopenDocuments(progress);
}

void CProjectDocTemplate::reopenDocuments(CProgressWnd& progress) {
    Ref<IPlixItem> active;
    for (const Ref<IPlixItem>& item : document_->items()) {
        const PLIX_ITEM_OPEN_STATE state = com::get(*item, &IPlixItem::get_OpenState);
        // One that fails to open keeps none of the others from it.
        if (state == PLIX_ITEM_OPENED || state == PLIX_ITEM_ACTIVE)
            app().attempt([&] {
                if (app().documents.openBehind(*item) && state == PLIX_ITEM_ACTIVE) active = item;
            });
        progress.SetPercent();
    }
    if (active) app().documents.OpenItem(*active);
}

void CProjectDocTemplate::CloseProject() {
    if (!document_ || isBusy_) return;
    const QScopedValueRollback busy(isBusy_, true);
    CProgressWnd progress(app().frame());
    close(progress);
}

// A step that fails is told of, and keeps none of the others from being taken.
void CProjectDocTemplate::close(CProgressWnd& progress) {
    if (!document_) return;
    const bool isKnown = app().project != nullptr; // to the other rooms
    const std::function<void()> steps[] = {
        [&] { isKnown ? app().projectEvents.closing() : void(); },
        [] { app().documents.closeWithoutAsking(); },
        [&] { std::exchange(document_, nullptr)->DeleteContents(); },
        [] { files::changeFolder(files::programFolder()); },
        [&] { isKnown ? app().projectEvents.closed() : void(); },
    };
    progress.Show("Closing Project...");
    progress.SetTotal(std::size(steps));
    for (const auto& step : steps) {
        app().attempt(step);
        progress.SetPercent();
    }
    app().output->Clear();
}

bool CProjectDocTemplate::noticeOutsideChange() { return document_ && !isBusy_ && document_->noticeOutsideChange(); }

bool CProjectDocTemplate::hasUnsavedSettings() { return document_ && document_->hasUnsavedContent(); }

void CProjectDocTemplate::keepProject() {
    if (document_) document_->SetModifiedFlag();
}

static bool saveForReopening(CVexaDocument& document) {
    document.SyncItemState();
    const bool isOnlyChangedHere = document.IsModified() && !document.hasOutsideChange();
    return isOnlyChangedHere ? document.DoFileSave() : document.SaveModified();
}

// The project file is not saved: it is the one on the disk that counts.
bool CProjectDocTemplate::ReloadProject() {
    if (!document_ || isBusy_) return false;
    const std::vector<CVexaDocument*> open = app().documents.all();
    if (!app().session.ConfirmStop() ||
        !std::ranges::all_of(open, [](CVexaDocument* document) { return saveForReopening(*document); })) {
        document_->forgetFileTime(); // so that the user is asked again
        return false;
    }
    document_->saveUserFile();
    const Ref<IPlixFile> predecessor = &document_->file();
    if (!replaceProject(document_->path(), predecessor.get())) return false;
    document_->saveUserFile(); // under the items' new numbers
    return true;
}

void CProjectDocTemplate::SetItemLock(IPlixItem& item, bool lock) {
    CVexaDocument* document = app().documents.documentOf(item);
    if (lock && document && (!document->SaveModified() || document->IsModified())) return;
    com::check(item.put_IsLocked(variantBool(lock)));
    document_->SetModifiedFlag();
    app().projectEvents.itemChanged(item);
}

void CProjectDocTemplate::setDebugMode(bool isDebug) {
    try {
        if (!document_) throw com::ComError(E_FAIL);
        if (document_->isDebug() == isDebug) return;
        app().session.enterEditing(); // the image is that of the other mode
        com::check(document_->file().put_DebugMode(variantBool(isDebug)));
        document_->SetModifiedFlag();
        com::check(app().browser->put_IsDebugMode(variantBool(isDebug)));
        tellExcludedSources(*app().browser, *document_);
        com::check(app().browser->InvalidateAllFiles());
        app().projectEvents.settingsChanged();
    } catch (const com::ComError&) {
        app().user.tell("An error occurred while switching between debug and release.", User::Sign::error);
    }
}

}
