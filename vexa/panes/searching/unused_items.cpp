#include "vexa/panes/searching/unused_items.h"

#include "system/text.h"
#include "vexa/panes/browsers/linked_project.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QCheckBox>

namespace vexa {

namespace {

struct UnusedItemEntry {
    SourcePlace place;
    std::string name;
};
using Entries = std::vector<UnusedItemEntry>;

struct UnusedItems {
    Entries globals, functions, locals, types;
};

bool isInOwnFile(IKvSrcItem& item) {
    const auto place = primaryPlaceOf(item);
    const Ref<IPlixItem> file = place ? app().project->FindItem(place->path) : nullptr;
    return file && !isLibraryItem(*file);
}

void AddUnusedItem(IKvSrcItem& item, Entries& entries) {
    if (const auto place = isUnused(item) ? primaryPlaceOf(item) : std::nullopt)
        entries.push_back({*place, nameOf(item)});
}

void addProcedure(IKvFunction& procedure, UnusedItems& unused) {
    if (isSyscall(procedure) || handlesEvent(procedure)) return;
    AddUnusedItem(procedure, unused.functions);
    for (const Ref<IKvVariable>& local : unusedLocalsOf(procedure))
        AddUnusedItem(*local, unused.locals);
}

UnusedItems findUnusedItems(IKvSuperModule& project) {
    UnusedItems unused;
    for (const Ref<IKvSrcItem>& item : globalItemsOf(project)) {
        if (isNameless(*item) || !isInOwnFile(*item)) continue;
        switch (KindOf(*item)) {
        case EKvSrcItem_Variable: AddUnusedItem(*item, unused.globals); break;
        case EKvSrcItem_Type: AddUnusedItem(*item, unused.types); break;
        case EKvSrcItem_Function: addProcedure(*item.as<IKvFunction>(), unused); break;
        default: break;
        }
    }
    return unused;
}

void PrintUnusedGroup(Entries& entries, const char* name, size_t& total) {
    if (entries.empty()) return;
    total += entries.size();
    app().output->Print(text::format("\n%s [%d]\n", name, entries.size()));
    std::ranges::stable_sort(entries, {}, [](const UnusedItemEntry& entry) -> auto& { return entry.place.path; });
    bool isSecondGroup = false;
    std::string_view lastPath = entries.front().place.path;
    for (const auto& [place, itemName] : entries) {
        if (std::exchange(lastPath, place.path) != place.path) isSecondGroup = !isSecondGroup;
        app().output->Print(text::format("\t%s(%d): %s\n\n", place.path, place.line + 1, itemName),
                            isSecondGroup ? OutputCategory::unused2 : OutputCategory::unused1);
    }
}

}

CFindUnusedItemsDlg::CFindUnusedItemsDlg() : FormDialog("Find Unused Items") { nameAcceptButton("Find"); }

void CFindUnusedItemsDlg::DoModal() {
    if (CFindUnusedItemsDlg dialog; dialog.exec())
        search({dialog.globals_->isChecked(), dialog.functions_->isChecked(), dialog.locals_->isChecked(),
                dialog.types_->isChecked()});
}

void CFindUnusedItemsDlg::search(Groups wanted) {
    app().output->Clear();
    app().output->Print("Searching for unused project items...\n");
    const Ref<IKvSuperModule> project = linkedProject();
    if (!project) return;

    UnusedItems unused = findUnusedItems(*project);
    size_t total = 0;
    if (wanted.globals) PrintUnusedGroup(unused.globals, "Globals", total);
    if (wanted.functions) PrintUnusedGroup(unused.functions, "Functions", total);
    if (wanted.locals) PrintUnusedGroup(unused.locals, "Locals", total);
    if (wanted.types) PrintUnusedGroup(unused.types, "Types", total);
    app().output->Print(text::format("\nFound %d unused project items. To open locations, double-click on results or "
                                     "press F4 to advance through the list.\n",
                                     total));
    app().frame().pane(Command::outputPane).ShowPane(true, true);
}

}
