#include "vexa/panes/browsers/file_browser.h"

#include "common/look/qt_text.h"
#include "system/properties.h"
#include "vexa/panes/trees/keyed_rows.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/corner_buttons.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/widgets/file_icons.h"

#include <unordered_map>

namespace vexa {

static FileItemOrder& order() { return app().one<FileItemOrder>(); }

// A page counts as none.
static IPlixItem* activeSource() {
    const CVexaDocument* document = app().documents.GetActiveDocument();
    const LanguageDefinition* language = document ? document->language() : nullptr;
    return language && language->kind == codeLanguageOf(language->kind) ? &document->item() : nullptr;
}

CActiveBrowserView& fileBrowserView() {
    return *static_cast<CActiveBrowserView*>(app().frame().pane(Command::fileBrowserPane).content());
}

CActiveBrowserView::CActiveBrowserView() {
    setHelpTopic(this, HelpTopic::fileBrowser);
    addCornerButtons(this, PreferencesPage::fileBrowser);
    addCommands();
    showFile({});
    root_->setExpanded(true);

    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* row) { // "*" expands the others, too
        if (row == root_) app().attempt([this] { Populate(); });
    });
    app().documents.activated.listen(listening_, [this](CVexaDocument*) { Refresh(); });
    app().viewsDue.listen(listening_, [this] { Refresh(); });
    app().browser.moduleParsed.listen(listening_, [this](IKvBrowserFile& file) {
        if (&file == awaited_.get()) app().attempt([this] { Populate(); });
    });
}

void CActiveBrowserView::addCommands() {
    CommandRouter& commands = app().commands;
    commands.on(this, Command::goToFileItem, [this] { activate(*currentItem()); }).enabledIf([this] {
        return caretItem() != nullptr;
    });
    commands.on(this, Command::watchFileItem, [this] { app().watchList->AddToWatch(caretItem()->name, false); })
        .enabledIf([this] {
            return caretItem() && (caretItem()->kind == EKvSrcItem_Variable || caretItem()->kind == EKvSrcItem_Const);
        });

    const auto addOrder = [&](Command command, FileItemOrder::Mode mode) {
        const auto choose = [this, mode] {
            order().mode = mode;
            SortChildren();
        };
        commands.on(this, command, choose).checkedIf([mode] { return order().mode == mode; });
    };
    addOrder(Command::fileItemsInOrder, FileItemOrder::natural);
    addOrder(Command::fileItemsByName, FileItemOrder::byName);
    const auto reverse = [this] {
        order().isDescending ^= true;
        SortChildren();
    };
    commands.on(this, Command::fileItemsReversed, reverse).checkedIf([] { return order().isDescending; });
}

void CActiveBrowserView::Refresh() {
    IPlixItem* source = activeSource();
    if (const std::string path = source ? fullPathOf(*source) : ""; path != path_) showFile(path);
    Populate();
}

void CActiveBrowserView::showFile(const std::string& path) {
    path_ = path;
    const std::string name(path::fileNameOf(path));
    qDeleteAll(root_->takeChildren());
    items_.clear();
    root_->setText(0, name.empty() ? "No Source File" : toQt(name));
    root_->setIcon(0, fileIcon(name.empty() ? ".txt" : name));
    root_->setChildIndicatorPolicy(name.empty() ? QTreeWidgetItem::DontShowIndicatorWhenChildless
                                                : QTreeWidgetItem::ShowIndicator);
}

void CActiveBrowserView::Populate() {
    IPlixItem* source = root_->isExpanded() ? activeSource() : nullptr;
    awaited_ = source ? browserFileOf(*source) : nullptr;
    if (!awaited_ || !com::get(*awaited_, &IKvBrowserFile::get_IsModuleReady)) return;
    const Ref<IKvModule> module = com::get(*std::exchange(awaited_, nullptr), &IKvBrowserFile::get_Module);
    items_ = module ? itemsOfFile(*module) : std::vector<FileItem>();
    SortChildren();
}

void CActiveBrowserView::SortChildren() {
    std::ranges::stable_sort(items_, std::bind_front(&FileItemOrder::CompareRecords, order()));
    std::vector<std::string> keys; // a file may declare one name several times
    std::unordered_map<std::string_view, int> counts;
    for (const FileItem& item : items_)
        keys.push_back(item.displayName + ' ' + std::to_string(counts[item.displayName]++));
    KeyedRow::arrange<KeyedRow>(*root_, {keys.begin(), keys.end()});

    const QSignalBlocker oneUpdate(model());
    for (int index = 0; const FileItem& item : items_) {
        QTreeWidgetItem& row = *root_->child(index++);
        row.setText(0, toQt(item.displayName));
        row.setIcon(0, codeIcon(item.image));
    }
    viewport()->update();
}

const FileItem* CActiveBrowserView::caretItem() const {
    const QModelIndex caret = currentIndex();
    return caret.parent().isValid() && size_t(caret.row()) < items_.size() ? &items_[size_t(caret.row())] : nullptr;
}

// What was typed last may have moved it.
void CActiveBrowserView::activate(QTreeWidgetItem& row) {
    if (&row == root_) return row.setExpanded(!row.isExpanded());
    const QPersistentModelIndex wanted(indexFromItem(&row));
    if (const auto file = activeSource() ? browserFileOf(*activeSource()) : nullptr)
        com::get(*file, &IKvBrowserFile::get_Module);
    Populate();
    if (!wanted.isValid()) return;
    const SourcePlace place = items_.at(size_t(wanted.row())).place;
    showPlace(place);
}

Menu CActiveBrowserView::menuFor(QTreeWidgetItem*) {
    using enum Command;
    return {goToFileItem, watchFileItem, {}, fileItemsInOrder, fileItemsByName, {}, fileItemsReversed};
}

}
