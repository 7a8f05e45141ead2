#include "vexa/project/commands/commands.h"

#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/project/commands/items.h"
#include "vexa/project/dialogs/add_file_dialog.h"
#include "vexa/project/dialogs/condition_dialog.h"
#include "vexa/project/document/browser_setup.h"
#include "vexa/project/document/project_template.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QApplication>

namespace vexa {

namespace {

std::vector<Ref<IPlixItem>> selectedItems() { return app().projectTree->selectedItems(); }

// C in a project that is all in C.
std::string kindOfNewFile() {
    const std::string kind = app().projectTree->selectedKind();
    const auto holds = [items = app().project->items()](const char* type) {
        return std::ranges::any_of(items, [&](const auto& item) { return isOwnItem(*item, type); });
    };
    if (!holds("c") || holds("basic") || holds("html")) return kind.empty() ? "basic" : kind;
    return kind == "html" ? "htmlc" : kind == "header" ? "cheader" : "c";
}

void OnAddNewFile() {
    CAddFileToProjectDlg dialog(CAddFileToProjectDlg::newFile);
    dialog.SetKind(app().documents.GetTemplateByKind(kindOfNewFile()));
    if (!dialog.runUntilKindIsChosen()) return;
    const std::string folder = folderOfLocation(app().project->file(), "project");
    std::string path = path::full(dialog.names(), folder);
    if (dialog.kind()->CreateNewFile(path, dialog.format()))
        AddFileToProject({"project", path::relative(path, folder), dialog.kind()->kind, dialog.format()});
}

void AddExistingFiles() {
    if (CAddFileToProjectDlg dialog(CAddFileToProjectDlg::existingFiles); dialog.run())
        AddFileList(dialog.kind(), dialog.location(), dialog.names(), dialog.format());
}

void RemoveSelectedFiles() {
    const QPointer<QWidget> focus = QApplication::focusWidget();
    const std::vector<Ref<IPlixItem>> items = selectedItems();
    if (app().user.ask(
            "The selected file(s) will be deleted from the project tree but will remain in the project folder"))
        for (const Ref<IPlixItem>& item : items)
            RemoveItem(*item);
    if (focus) app().frame().focus(*focus);
}

bool isHeader(const Ref<IPlixItem>& item) {
    return text::sameName(typeOf(*item), "header") || text::sameName(typeOf(*item), "cheader");
}

void OnFileCondition() {
    const std::vector<Ref<IPlixItem>> items = selectedItems();
    if (std::ranges::any_of(items, isHeader))
        return app().user.tell(
            "Conditions cannot be set on header files.\nHeader files get included by source files and "
            "are not compiled directly.",
            User::Sign::information);
    CFileConditionDlg dialog(items.size() > 1 ? "(Multiple files)" : fileNameOf(*items.front()),
                             recordOf(*items.front()).condition,
                             app().one<CProjectDocTemplate>().document()->platform());
    if (!dialog.run()) return;
    app().session.enterEditing();
    app().project->SetModifiedFlag();
    for (const Ref<IPlixItem>& item : items) {
        com::check(item->put_Condition(Bstr(dialog.condition())));
        app().projectEvents.itemChanged(*item);
    }
    tellExcludedSources(*app().browser, *app().project);
    app().project->removeImage();
}

void OnChangeFileType() {
    const Ref<IPlixItem> item = app().projectTree->caretItem();
    if (!item) return;
    const ItemRecord record = recordOf(*item);
    CAddFileToProjectDlg dialog(CAddFileToProjectDlg::changeType, record.path);
    dialog.SetKind(app().documents.GetTemplateByKind(record.type));
    dialog.setFormat(formatOf(record));
    if (dialog.runUntilKindIsChosen()) changeItemType(*item, *dialog.kind(), dialog.format());
}

bool isFirstLocked() {
    const std::vector<Ref<IPlixItem>> items = selectedItems();
    return !items.empty() && isLocked(*items.front());
}

void OnLockFile() {
    const bool lock = !isFirstLocked();
    app().session.enterEditing();
    for (const Ref<IPlixItem>& item : selectedItems())
        app().projects->SetItemLock(*item, lock);
}

}

void addFileCommands(CommandRouter& commands) {
    commands.on(Command::addNewFile, OnAddNewFile).byState();
    commands.on(Command::addExistingFile, AddExistingFiles).byState();

    const auto hasSelection = [] { return isAtRest(app().session.state()) && !selectedItems().empty(); };
    commands.on(Command::removeFile, RemoveSelectedFiles).enabledIf(hasSelection);
    commands.on(Command::renameFile, [] { app().projectTree->editCaretLabel(); }).enabledIf(hasSelection);
    commands.on(Command::fileCondition, OnFileCondition).enabledIf(hasSelection);
    commands.on(Command::changeFileType, OnChangeFileType).enabledIf(hasSelection);
    commands.on(Command::lockFile, OnLockFile).enabledIf(hasSelection).named([] {
        return isFirstLocked() ? "Unlock" : "Lock";
    });
}

}
