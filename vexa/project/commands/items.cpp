#include "vexa/project/commands/items.h"

#include "system/calls.h"
#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/project/dialogs/add_file_dialog.h"
#include "vexa/project/document/browser_setup.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <filesystem>

namespace vexa {

namespace {

IPlixFile& projectFile() { return app().project->file(); }

bool refuse(const std::string& reason) {
    app().user.tell(reason);
    return false;
}

bool refuseTwin(const std::string& path) { return refuse(text::format("%s\nThis file is already in project", path)); }
bool refuseUnreadable() { return refuse("This file cannot be opened"); }

// These two make an item known to the code browser and the other rooms, and take it back.
void announce(IPlixItem& item) {
    registerSource(*app().browser, item);
    tellExcludedSources(*app().browser, *app().project);
    com::check(app().browser->InvalidateAllFiles()); // some may include it, and others may have lost it by a new name
    app().project->SetModifiedFlag();
    app().projectEvents.itemAdded(item);
}

void withdraw(IPlixItem& item) {
    unregisterSource(item);
    app().project->SetModifiedFlag();
    app().projectEvents.itemRemoving(item);
}

// The project file would keep its bookmarks, which then lead nowhere.
void discard(IPlixItem& item) {
    if (const auto text = Ref(&item).as<IPlixTextItem>()) com::check(text->DeleteAllBookmarks());
    com::check(projectFile().RemoveItem(&item));
}

bool closeDocumentOf(IPlixItem& item) {
    app().session.enterEditing();
    CVexaDocument* document = app().documents.documentOf(item);
    return !document || app().documents.close(*document);
}

// For a document that comes back: nothing that was typed may go on the way.
bool saveAndCloseDocumentOf(IPlixItem& item) {
    app().session.enterEditing();
    CVexaDocument* document = app().documents.documentOf(item);
    if (!document) return true;
    if (document->holdsWhatNoFileHas() && (!app().user.ask(text::format("Save changes to %s?", fileNameOf(item))) ||
                                           !document->DoFileSave() || document->IsModified()))
        return false;
    app().documents.closeWithoutAsking(*document);
    return true;
}

// Another folder may have one of the same name.
Ref<IPlixItem> itemOfFile(const std::string& fullPath) {
    const Ref<IPlixItem> item = app().project->FindItem(fullPath);
    return item && text::sameName(fullPathOf(*item), fullPath) ? item : nullptr;
}

// The IDE writes them by itself.
bool isOwnFileOfProject(const std::string& path) {
    const std::string project = app().project->path();
    return text::sameName(path, project) || text::sameName(path, project + "usr");
}

// Empty texts are set too: the project file then has the item as it will have it after being read again, and no later
// change touches its lines.
Ref<IPlixItem> createItem(const ItemRecord& record) {
    const auto item = com::get(projectFile(), &IPlixFile::CreateItem, Bstr(record.type));
    com::check(item->put_Location(Bstr(record.location)));
    com::check(item->put_RelativePath(Bstr(record.path)));
    com::check(item->put_Format(Bstr(record.format)));
    com::check(item->put_Condition(Bstr(record.condition)));
    com::check(item->put_IsLocked(variantBool(record.isLocked || isLibraryItem(*item))));
    return item;
}

// Keeps a new item only if its document opens.
bool tryOut(IPlixItem& item) {
    announce(item);
    bool isOpen = false;
    if (app().attempt([&] { isOpen = app().documents.OpenItem(item); }) && !isOpen) refuseUnreadable();
    if (isOpen) return true;
    withdraw(item);
    discard(item);
    return false;
}

}

bool AddFileToProject(ItemRecord record) {
    const std::string base = folderOfLocation(projectFile(), record.location), fullPath = path::full(record.path, base);
    if (itemOfFile(fullPath)) return refuseTwin(record.path);
    if (!files::isFile(fullPath)) return refuseUnreadable();
    if (isOwnFileOfProject(fullPath)) return refuseTwin(record.path);
    record.path = path::backslashes(path::relative(fullPath, base));
    app().session.enterEditing();
    app().frame().pane(Command::filesPane).ShowPane(true);
    return tryOut(*createItem(record));
}

void AddFileList(const CVexaDocTemplate* kind, const std::string& location, const std::string& names,
                 const std::string& format) {
    for (const std::string& name : splitFileList(names, folderOfLocation(projectFile(), location))) {
        const CVexaDocTemplate& own = kind ? *kind : app().documents.templateForFile(name);
        // With mixed kinds the dialog's format is that of one of them at most.
        AddFileToProject(
            {location, name, own.kind, kind || own.offersFormat(format, name) ? format : own.preferredFormat(name)});
    }
}

void addDroppedFiles(const std::string& location, const std::string& names) {
    CAddFileToProjectDlg dialog(CAddFileToProjectDlg::existingFiles, names);
    dialog.setLocation(location);
    if (dialog.run() && app().session.ConfirmStop())
        AddFileList(dialog.kind(), dialog.location(), dialog.names(), dialog.format());
}

bool RemoveItem(IPlixItem& item) {
    if (!closeDocumentOf(item)) return false;
    withdraw(item);
    discard(item);
    return true;
}

void copyBookmarks(const Ref<IPlixTextItem>& from, const Ref<IPlixTextItem>& to) {
    for (auto mark = from && to ? com::get(*from, &IPlixTextItem::get_FirstBookmark) : nullptr; mark;
         mark = com::get(*mark, &IPlixBookmark::get_NextInFile))
        com::call(*to, &IPlixTextItem::SetBookmark, com::get(*mark, &IPlixBookmark::get_Line), VARIANT_TRUE);
}

std::string formatOf(const ItemRecord& record) { return record.format.empty() ? "65001" : record.format; }

// An item's type is fixed when it is made, so a new one takes its place; the old one stays until that has opened.
bool changeItemType(IPlixItem& item, const CVexaDocTemplate& kind, const std::string& format) {
    ItemRecord record = recordOf(item);
    const bool keepsFormat = format == record.format || format == formatOf(record);
    if (&app().documents.GetTemplateByKind(record.type) == &kind && keepsFormat) return true;
    const bool wasOpen = app().documents.documentOf(item);
    if (!saveAndCloseDocumentOf(item)) return false;
    withdraw(item);
    record.type = kind.kind;
    record.format = format;
    const Ref<IPlixItem> successor = createItem(record);
    copyItemState(&item, successor);
    copyBookmarks(Ref(&item).as<IPlixTextItem>(), successor.as<IPlixTextItem>());
    if (tryOut(*successor)) {
        discard(item);
        app().projectEvents.bookmarksChanged(nullptr);
        return true;
    }
    announce(item);
    if (wasOpen) app().documents.OpenItem(item);
    return false;
}

// "util.kbs" has become "util.kc".
static bool takeTypeOfExtension(IPlixItem& item, std::string_view oldName) {
    const ItemRecord record = recordOf(item);
    const std::string name = fileNameOf(item), extension = text::lower(path::extensionOf(name));
    const CVexaDocTemplate* kind = app().documents.GetTemplateByExtension(extension);
    const auto& known = app().documents.GetTemplateByKind(record.type).extensions;
    if (!kind || kind == app().documents.GetTemplateByExtension(path::extensionOf(oldName)) ||
        std::ranges::count(known, extension))
        return false;
    const std::string format = formatOf(record);
    return changeItemType(item, *kind, kind->offersFormat(format, name) ? format : kind->preferredFormat(name));
}

bool RenameItem(IPlixItem& item, const std::string& newName) {
    const std::string oldName = fileNameOf(item), oldPath = files::resolve(fullPathOf(item));
    if (newName.empty() || newName == oldName) return false;
    const std::string newPath = std::string(path::folderOf(oldPath)) + newName;
    const auto cannot = [&](std::string_view why) {
        return refuse(text::format("Unable to rename '%s'\n%s", oldName, why));
    };
    if (isLibraryItem(item)) return cannot("Other projects use the source library, too.");
    if (std::ranges::any_of(newName, path::isSeparator)) return cannot(errors::message(errors::invalidName));
    if (const auto twin = itemOfFile(newPath); twin && twin.get() != &item) return refuseTwin(newName);
    if (isOwnFileOfProject(newPath) || (files::exists(newPath) && files::resolve(newPath) != oldPath))
        return cannot(errors::message(errors::fileExists));

    const bool wasOpen = app().documents.documentOf(item);
    if (!app().CanEditDocument(&item) || !saveAndCloseDocumentOf(item)) return false;
    const auto rename = [&](const std::string& from, const std::string& to) {
        std::error_code error;
        std::filesystem::rename(from, to, error);
        if (error) return cannot(errors::message(errors::fromErrno(error.value())));
        withdraw(item);
        com::check(item.put_RelativePath(
            Bstr(std::string(path::folderOf(recordOf(item).path)) + std::string(path::fileNameOf(to)))));
        announce(item);
        return true;
    };
    bool isRenamed = rename(oldPath, newPath);
    if (isRenamed && !app().project->SaveModified()) { // it would name a file that is gone
        rename(newPath, oldPath);
        isRenamed = false;
    }
    const bool isOpen = isRenamed && takeTypeOfExtension(item, oldName);
    if (wasOpen && !isOpen) app().documents.OpenItem(item);
    return isRenamed;
}

}
