#include "vexa/panes/browsers/project_tree.h"

#include "common/look/qt_text.h"
#include "system/properties.h"
#include "vexa/editor/call_tree/call_tree.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/panes/browsers/event_handlers.h"
#include "vexa/panes/browsers/linked_project.h"
#include "vexa/panes/trees/keyed_rows.h"
#include "vexa/panes/trees/project_captions.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/corner_buttons.h"

#include <QScopedValueRollback>

namespace vexa {

namespace {

using Options = BrowserDisplayOptions;
Options& options() { return app().one<Options>(); }

constexpr int descriptionRole = Qt::AccessibleDescriptionRole;

struct GroupInfo {
    const char* caption;
    CodeImage image;
    const char* description;
    bool jumps = false; // which its description goes on to say
};

// In the order of ItemGroup.
constexpr GroupInfo groupInfos[itemGroupCount] = {
    {"Events", CodeImage::event,
     "Platform events. Double click on event to create or edit an event handler in the source code."},
    {"Procedures", CodeImage::procedure, "Procedures of your project.", true},
    {"Globals", CodeImage::variable, "Global variables of your project.", true},
    {"Types", CodeImage::type, "Types and enums of your project.", true},
    {"Constants", CodeImage::constant, "Constants of your project.", true},
    {"Procedures", CodeImage::procedure, "Procedures in libraries.", true},
    {"Globals", CodeImage::variable, "Global variables in libraries.", true},
    {"Types", CodeImage::type, "Types and enums in libraries.", true},
    {"Constants", CodeImage::constant, "Constants in libraries.", true},
    {"Objects", CodeImage::object, "Platform objects. Roll mouse over an item name to get help."},
    {"Syscalls", CodeImage::syscall, "Platform syscalls. Roll mouse over an item name to get help."},
    {"Types", CodeImage::type, "Platform types and enums. Roll mouse over an item name to get help."},
    {"Constants", CodeImage::constant, "Platform constants. Roll mouse over an item name to get help."},
};

// Its caption is made when it is painted, so a fill has none to compare or to change.
class TreeNode : public KeyedRow {
public:
    QVariant data(int column, int role) const override {
        if (item && role == Qt::DisplayRole) return toQt(item->caption(options()));
        if (item && role == Qt::DecorationRole) return codeIcon(item->image, item->isMarked());
        if (item && role == descriptionRole) return toQt(item->unusedTip());
        return KeyedRow::data(column, role);
    }

    const ProjectItem* item = nullptr;
};

const ProjectItem* itemOf(const QTreeWidgetItem* row) {
    const auto* node = dynamic_cast<const TreeNode*>(row);
    return node ? node->item : nullptr;
}

QTreeWidgetItem* addGroup(QTreeWidgetItem& parent, const QString& caption, CodeImage image) {
    auto* group = new QTreeWidgetItem(&parent, {caption});
    group->setIcon(0, codeIcon(image));
    return group;
}

// A procedure with a call tree has one row below it, so that it can be opened.
void showItems(QTreeWidgetItem& parent, const ItemsByName& items) {
    const std::vector<const ProjectItem*> ordered = inOrder(items, options());
    std::vector<std::string_view> keys;
    for (const ProjectItem* item : ordered)
        keys.push_back(item->key);
    KeyedRow::arrange<TreeNode>(parent, keys);
    for (int index = 0; const ProjectItem* item : ordered) {
        auto& node = *static_cast<TreeNode*>(parent.child(index++));
        node.item = item;
        if (item->group == ItemGroup::objects)
            showItems(node, item->members);
        else if (item->hasCallTree && node.childCount() == 0)
            new QTreeWidgetItem(&node, {"..."});
        else if (!item->hasCallTree)
            delete node.child(0);
    }
}

QTreeWidgetItem* rowOf(const ProjectItem& item, QTreeWidgetItem& parent) {
    for (int index = 0; index < parent.childCount(); ++index) {
        QTreeWidgetItem* row = parent.child(index);
        if (itemOf(row) == &item) return row;
        if (QTreeWidgetItem* below = rowOf(item, *row)) return below;
    }
    return nullptr;
}

bool lacksHandler(const ProjectItem& item) { return item.image == CodeImage::unhandledEvent; }

bool hasSource(const ProjectItem& item) {
    const auto place = primaryPlaceOf(*item.item);
    return !isOfPlatform(item.group) && place && app().project->itemOfSource(place->path);
}

bool canBeWatched(const ProjectItem& item) {
    return KindOf(*item.item) == EKvSrcItem_Variable || typeKindOf(*item.item) == EKvType_Property;
}

ProjectItems::Folders projectFolders() {
    const std::string library = com::get(app().project->file(), &IPlixFile::get_SrcLibDirectory);
    return {library.empty() ? "" : CPlatformPaths::asFolder(library), app().preferences.platforms.GetCurrent()};
}

}

CBrowserViewTree::CBrowserViewTree() : PaneTree("No project is open") {
    addCommands();
    addCornerButtons(this, PreferencesPage::projectBrowser);
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* row) {
        if (!itemOf(row) || !itemOf(row)->hasCallTree) return;
        QTimer::singleShot(0, this, [this, index = QPersistentModelIndex(indexFromItem(row))] {
            if (index.isValid() && isExpanded(index)) app().attempt([&] { openCallTree(*itemFromIndex(index)); });
        });
    });
}

void CBrowserViewTree::addCommands() {
    CommandRouter& commands = app().commands;
    commands.on(this, Command::goToProjectItem, [this] { GoToDefinition(*currentItem()); }).enabledIf([this] {
        return caretItem() && (caretItem()->group == ItemGroup::events || hasSource(*caretItem()));
    });
    const auto watch = [this] { app().watchList->AddToWatch(GetQualifiedName(*caretItem()->item), false); };
    commands.on(this, Command::watchProjectItem, watch).enabledIf([this] {
        return caretItem() && canBeWatched(*caretItem());
    });

    const auto addOption = [&](Command command, std::function<void()> change, std::function<bool()> isSet) {
        const auto apply = [this, change] {
            change();
            RefreshGroups();
        };
        commands.on(this, command, apply).enabledIf([this] { return isCaretSortable(); }).checkedIf(isSet);
    };
    const auto addOrder = [&](Command command, Options::SortMode mode) {
        addOption(command, [mode] { options().sortMode = mode; }, [mode] { return options().sortMode == mode; });
    };
    const auto addSwitch = [&](Command command, bool Options::* flag) {
        addOption(command, [flag] { options().*flag ^= true; }, [flag] { return options().*flag; });
    };
    addOrder(Command::projectItemsByName, Options::byName);
    addOrder(Command::projectItemsByFile, Options::byFileName);
    addOrder(Command::projectItemsByMemory, Options::byMemoryUsage);
    addSwitch(Command::projectItemsReversed, &Options::sortDescending);
    addSwitch(Command::displayFileNames, &Options::showFileNames);
    addSwitch(Command::displayMemoryUsage, &Options::showMemoryUsage);
}

void CBrowserViewTree::Build() {
    QTreeWidgetItem& root = *addGroup(*invisibleRootItem(), {}, CodeImage::project);
    const auto addGroups = [this](QTreeWidgetItem& parent, ItemGroup first, ItemGroup last) {
        for (size_t group = size_t(first); group <= size_t(last); ++group) {
            const auto& [caption, image, description, jumps] = groupInfos[group];
            const char* advice = jumps ? " Double click on an item to jump to its definition in the source code." : "";
            groups_[group] = addGroup(parent, caption, image);
            groups_[group]->setData(0, descriptionRole, QString(description) + advice);
        }
    };
    addGroups(root, ItemGroup::events, ItemGroup::events);
    project_ = addGroup(root, "Project", CodeImage::folder);
    addGroups(*project_, ItemGroup::procedures, ItemGroup::constants);
    libraries_ = addGroup(root, {}, CodeImage::folder);
    addGroups(*libraries_, ItemGroup::libraryProcedures, ItemGroup::libraryConstants);
    addGroups(*addGroup(root, "Platform", CodeImage::folder), ItemGroup::objects, ItemGroup::platformConstants);
    UpdateProjectCaptions();
    root.setExpanded(true);
    Fill();
}

void CBrowserViewTree::Clear() {
    hideCallTree();
    project_ = nullptr;
    clear();
    items_ = {};
}

void CBrowserViewTree::UpdateProjectCaptions() {
    if (!project_) return;
    topLevelItem(0)->setText(0, projectCaption());
    libraries_->setText(0, librariesCaption());
}

// Whoever asks for a fill from inside the wait gets it afterwards.
void CBrowserViewTree::Fill() {
    isFillDue_ = true;
    if (isFilling_) return;
    const QScopedValueRollback filling(isFilling_, true);
    while (project_ && std::exchange(isFillDue_, false))
        if (const Ref<IKvSuperModule> linked = linkedProject()) {
            const ProjectItems old =
                std::exchange(items_, ProjectItems(globalItemsOf(*linked), projectFolders(), builtModule()));
            RefreshGroups(); // until it is done, rows point at the old items
        }
}

void CBrowserViewTree::RefreshGroups() {
    if (!project_) return;
    hideCallTree();
    for (size_t group = 0; group < itemGroupCount; ++group)
        showItems(*groups_[group], items_[ItemGroup(group)]);
    markGroups();
    viewport()->update();
}

void CBrowserViewTree::markGroups() {
    bool isProjectMarked = false;
    for (size_t group = 0; group <= size_t(ItemGroup::constants); ++group) {
        const bool isMarked = items_.isMarked(ItemGroup(group));
        groups_[group]->setIcon(0, codeIcon(groupInfos[group].image, isMarked));
        isProjectMarked |= isMarked && groups_[group]->parent() == project_;
    }
    const char* const note = "Some items in your project are unused.\nExpand to see which items are not used.";
    project_->setIcon(0, codeIcon(CodeImage::folder, isProjectMarked));
    project_->setData(0, descriptionRole, isProjectMarked ? note : "");
}

// Two of the rows above it stay in sight.
void CBrowserViewTree::select(const ProjectItem& item) {
    QTreeWidgetItem* row = rowOf(item, *groups_[size_t(item.group)]);
    const int index = row->parent()->indexOfChild(row);
    scrollToItem(row->parent()->child(std::max(index - 2, 0)), index ? PositionAtTop : EnsureVisible);
    setCurrentItem(row);
}

const ProjectItem* CBrowserViewTree::caretItem() const { return itemOf(currentItem()); }

bool CBrowserViewTree::isCaretSortable() const {
    if (caretItem()) return !isOfPlatform(caretItem()->group);
    const auto group = std::ranges::find(groups_, currentItem());
    return currentItem() && (currentItem() == project_ || !isOfPlatform(ItemGroup(group - groups_.begin())));
}

void CBrowserViewTree::activate(QTreeWidgetItem& row) {
    if (row.parent() == topLevelItem(0))
        row.setExpanded(!row.isExpanded());
    else if (itemOf(&row))
        GoToDefinition(row);
}

// What was typed last may have moved it, or handle the event.
void CBrowserViewTree::GoToDefinition(QTreeWidgetItem& row) {
    const QPersistentModelIndex wanted(indexFromItem(&row));
    Fill();
    const ProjectItem* item = wanted.isValid() ? itemOf(itemFromIndex(wanted)) : nullptr;
    if (item && lacksHandler(*item)) {
        const Ref<IKvSrcItem> event = item->item; // the tree may be filled while the user is asked
        if (createEventHandler(*event)) Fill();
    } else if (item && hasSource(*item)) {
        showPlace(*primaryPlaceOf(*item->item));
    }
}

Menu CBrowserViewTree::menuFor(QTreeWidgetItem*) {
    using enum Command;
    if (!currentItem()) return {};
    Menu menu{projectItemsByName, projectItemsByFile, projectItemsByMemory, {}, projectItemsReversed, {},
              displayFileNames,   displayMemoryUsage};
    if (const ProjectItem* item = caretItem())
        menu.insert(menu.begin(),
                    {{goToProjectItem, lacksHandler(*item) ? "Create Event Handler" : nullptr}, watchProjectItem, {}});
    if (currentItem() == topLevelItem(0)) menu.insert(menu.end(), {{}, projectSettings});
    return menu;
}

bool CBrowserViewTree::showTip(QTreeWidgetItem& row, bool isOverIcon, const QRect& anchor) {
    CHoverTip& tip = GetMainHoverTip();
    const ProjectItem* item = itemOf(&row);
    if (const QString note = row.data(0, descriptionRole).toString(); !note.isEmpty() && (isOverIcon || !item)) {
        tip.ShowText(plainTextAsHtml(fromQt(note)), anchor);
        return true;
    }
    if (!item) return false;
    const std::string name = GetQualifiedName(*item->item);
    const auto place = primaryPlaceOf(*item->item);
    if (IsStoppedState(app().session.state()))
        tip.EvaluateExpression(name, place, app().LanguageForWatches(), anchor);
    else
        tip.ShowForSourceItem(name, place, app().documents.GetActiveLanguage(), anchor);
    return true;
}

// It covers the row below the procedure; when that is out of sight, the procedure itself.
void CBrowserViewTree::openCallTree(QTreeWidgetItem& row) {
    hideCallTree();
    const QRect text = textRect(row);
    const bool hasRoomBelow = text.bottom() + text.height() < viewport()->height();
    const QPoint corner = viewport()->mapToGlobal(hasRoomBelow ? text.bottomLeft() : text.topLeft());
    const auto close = [self = QPointer(this), index = QPersistentModelIndex(indexFromItem(&row))] {
        if (!self) return;
        self->hasCallTree_ = false;
        self->collapse(index);
    };
    const Ref<IKvSrcItem> procedure = itemOf(&row)->item;
    hasCallTree_ = GetCallTree().Show(corner, *procedure, close);
    if (!hasCallTree_) close();
}

void CBrowserViewTree::hideCallTree() {
    if (hasCallTree_) GetCallTree().Hide();
}

// Its own size counts, not the viewport's: opening the procedure may have brought a scroll bar.
bool CBrowserViewTree::event(QEvent* event) {
    if (event->type() == QEvent::Resize) hideCallTree();
    return PaneTree::event(event);
}

void CBrowserViewTree::scrollContentsBy(int across, int down) {
    PaneTree::scrollContentsBy(across, down);
    hideCallTree();
}

}
