#include "vexa/panes/files/file_view.h"

#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "common/model/lists.h"
#include "system/calls.h"
#include "system/files.h"
#include "vexa/editor/items/images.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/panes/browsers/linked_project.h"
#include "vexa/panes/trees/project_captions.h"
#include "vexa/project/commands/items.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/widgets/file_icons.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QUrl>

namespace vexa {

// Why a row is marked; empty when it is not.
static constexpr int noteRole = Qt::AccessibleDescriptionRole;

static void setMark(QTreeWidgetItem& row, const QIcon& icon, const QString& note) {
    if (row.data(0, noteRole).toString() == note) return;
    row.setIcon(0, note.isEmpty() ? icon : withMark(icon));
    row.setData(0, noteRole, note);
}

static QTreeWidgetItem* addFolder(QTreeWidgetItem& parent, const QString& caption) {
    auto* folder = new QTreeWidgetItem(&parent, {caption});
    folder->setIcon(0, codeIcon(CodeImage::folder));
    return folder;
}

static void tellUnopened(IPlixItem& item) {
    app().user.tell(text::format("Unable to open document:\n%s", fullPathOf(item)), User::Sign::error);
}

class CFileView::FileRow : public QTreeWidgetItem {
public:
    explicit FileRow(IPlixItem& item) : item(&item), name(fileNameOf(item)) {
        setFlags(flags() | Qt::ItemIsEditable);
        setIcon(0, fileIcon(name));
        UpdateItemText();
    }

    void UpdateItemText() {
        setText(0, toQt(fileLabel(*item)));
        setData(0, Qt::ForegroundRole, isLocked(*item) ? QBrush(QColor(0x80, 0x80, 0x80)) : QVariant());
    }

    // What the user edits is the bare name. A new one takes this row away, which must not happen under its editor.
    QVariant data(int column, int role) const override {
        return role == Qt::EditRole ? toQt(name) : QTreeWidgetItem::data(column, role);
    }
    void setData(int column, int role, const QVariant& value) override {
        if (role != Qt::EditRole) return QTreeWidgetItem::setData(column, role, value);
        QTreeWidget* tree = treeWidget();
        QTimer::singleShot(0, tree, [tree, item = item, newName = fromQt(value.toString().trimmed())] {
            const bool hadFocus = tree->hasFocus();
            app().attempt([&] {
                if (app().project && app().project->FindItem(fullPathOf(*item)) == item) RenameItem(*item, newName);
            });
            if (hadFocus) app().frame().focus(*tree); // an open file has been opened anew, and has taken it
        });
    }

    bool operator<(const QTreeWidgetItem& other) const override {
        return text::compareNames(name, static_cast<const FileRow&>(other).name) < 0;
    }

    static Ref<IPlixItem> itemOf(const QTreeWidgetItem* row) {
        const auto* file = dynamic_cast<const FileRow*>(row);
        return file ? file->item : nullptr;
    }

    const Ref<IPlixItem> item;
    const std::string name;
};

CFileView::CFileView() : CMultiTree("No project is open") {
    setHelpTopic(this, HelpTopic::files);
    app().projectTree = this;
    const auto openOutside = [this] {
        const std::string path = files::resolve(fullPathOf(*caretItem()));
        if (!files::isFile(path) || !look::openOutside(QUrl::fromLocalFile(toQt(path)))) tellUnopened(*caretItem());
    };
    app().commands.on(this, Command::openWithEditor, openOutside).enabledIf([this] { return bool(caretItem()); });
    app().commands.on(this, Command::selectAll, [this] { selectAll(); });

    ProjectEvents& project = app().projectEvents;
    project.opened.listen(listening_, [this] { Build(); });
    project.closing.listen(listening_, [this] { Clear(); });
    project.settingsChanged.listen(listening_, [this] { UpdateProjectCaptions(); });
    project.itemAdded.listen(listening_, [this](IPlixItem& item) {
        if (libraries_) AddProjectItem(item).sortChildren(0, Qt::AscendingOrder);
    });
    project.itemChanged.listen(listening_, [this](IPlixItem& item) {
        if (FileRow* row = FindProjectItem(item)) row->UpdateItemText();
    });
    project.itemRemoving.listen(listening_, [this](IPlixItem& item) { removeProjectItem(item); });
    app().viewsDue.listen(listening_, [this] {
        if (!isParseDue()) RefreshIncludeMarks();
    });
}

CFileView::~CFileView() { app().projectTree = nullptr; }

void CFileView::Build() {
    auto* root = new QTreeWidgetItem(this);
    root->setIcon(0, fileIcon(".kpr"));
    for (size_t group = 0; group < fileGroupCount; ++group)
        ownGroups_[group] = addFolder(*root, fileGroups[group].caption);
    libraries_ = addFolder(*root, {});
    for (size_t group = 0; group < fileGroupCount; ++group)
        libraryGroups_[group] = addFolder(*libraries_, fileGroups[group].caption);
    UpdateProjectCaptions();

    for (const Ref<IPlixItem>& item : app().project->items())
        AddProjectItem(*item);
    for (const Groups& groups : {ownGroups_, libraryGroups_})
        for (QTreeWidgetItem* group : groups)
            group->sortChildren(0, Qt::AscendingOrder);
    root->setExpanded(true);
    setAcceptDrops(true);
    RefreshIncludeMarks();
}

void CFileView::Clear() {
    setAcceptDrops(false);
    libraries_ = nullptr;
    rows_.clear();
    clear();
}

void CFileView::UpdateProjectCaptions() {
    if (!libraries_) return;
    topLevelItem(0)->setText(0, projectCaption());
    libraries_->setText(0, librariesCaption());
}

QTreeWidgetItem& CFileView::AddProjectItem(IPlixItem& item) {
    QTreeWidgetItem& group = *(isLibraryItem(item) ? libraryGroups_ : ownGroups_)[groupOfType(typeOf(item))];
    group.addChild(rows_[&item] = new FileRow(item));
    return group;
}

void CFileView::removeProjectItem(IPlixItem& item) {
    if (const auto row = rows_.extract(&item)) delete row.mapped();
}

CFileView::FileRow* CFileView::FindProjectItem(IPlixItem& item) const {
    return rows_.contains(&item) ? rows_.at(&item) : nullptr;
}

void CFileView::RefreshIncludeMarks() {
    const Ref<IKvSuperModule> linked = libraries_ ? linkedProject() : nullptr;
    if (!linked) return;
    std::vector<Ref<IKvFileNameList>> includes;
    for (const Ref<IKvModule>& module : itemsOf(com::get(*linked, &IKvSuperModule::get_ModuleList)))
        includes.push_back(com::get(*com::get(*module, &IKvModule::get_FileMgr), &IKvFileMgr::get_IncFileNameList));

    QTreeWidgetItem& headers = *ownGroups_[headerGroup];
    bool areAllIncluded = true;
    for (int index = 0; index < headers.childCount(); ++index) {
        auto& row = *static_cast<FileRow*>(headers.child(index));
        const Bstr path(fullPathOf(*row.item));
        const bool isIncluded = std::ranges::any_of(includes, [&](const Ref<IKvFileNameList>& list) {
            return list && com::call(*list, &IKvFileNameList::Find, path);
        });
        setMark(row, fileIcon(row.name), isIncluded ? "" : "This file is not included anywhere");
        areAllIncluded &= isIncluded;
    }
    const char* const note = "Some header files are not included anywhere.\nExpand to see which files are affected.";
    setMark(headers, codeIcon(CodeImage::folder), areAllIncluded ? "" : note);
}

void CFileView::SelectProjectItem(IPlixItem& item) {
    FileRow* row = FindProjectItem(item);
    if (!row) return;
    scrollToItem(row); // which opens its group
    setCurrentItem(row, 0, QItemSelectionModel::ClearAndSelect);
}

std::vector<Ref<IPlixItem>> CFileView::selectedItems() {
    std::vector<Ref<IPlixItem>> items;
    if (app().frame().pane(Command::filesPane).IsVisible())
        for (const QTreeWidgetItem* row : GetSelectedList())
            if (const Ref<IPlixItem> item = FileRow::itemOf(row)) items.push_back(item);
    return items;
}

Ref<IPlixItem> CFileView::caretItem() { return FileRow::itemOf(currentItem()); }

std::string CFileView::selectedKind() {
    const QTreeWidgetItem* folder = caretItem() ? currentItem()->parent() : currentItem();
    for (size_t group = 0; folder && group < fileGroupCount; ++group)
        if ((folder == ownGroups_[group] || folder == libraryGroups_[group]) && !fileGroups[group].types.empty())
            return std::string(fileGroups[group].types.front());
    return {};
}

void CFileView::editCaretLabel() {
    if (!caretItem()) return;
    app().frame().pane(Command::filesPane).ShowPane(true, true);
    editItem(currentItem());
    if (auto* field = viewport()->findChild<QLineEdit*>()) // the extension mostly stays
        field->setSelection(0, int(toQt(path::split(fromQt(field->text())).name).size()));
}

void CFileView::activate(QTreeWidgetItem& row) {
    const Ref<IPlixItem> item = FileRow::itemOf(&row);
    if (!item) return row.setExpanded(!row.isExpanded());
    if (!app().documents.OpenItem(*item)) tellUnopened(*item);
}

Menu CFileView::menuFor(QTreeWidgetItem* row) {
    using enum Command;
    Menu menu{addNewFile, addExistingFile,   removeFile,     {}, lockFile, fileCondition, changeFileType,
              {},         openProjectFolder, projectSettings};
    if (const Ref<IPlixItem> item = FileRow::itemOf(row); item && isPicture(fileNameOf(*item)))
        menu.insert(menu.begin(), {openWithEditor, {}});
    return menu;
}

bool CFileView::showTip(QTreeWidgetItem& row, bool, const QRect& anchor) {
    const QString note = row.data(0, noteRole).toString();
    if (!note.isEmpty()) GetMainHoverTip().ShowText(plainTextAsHtml(fromQt(note)), anchor);
    return !note.isEmpty();
}

// Elsewhere F2 goes to the next bookmark, where the new name would be typed into the source.
bool CFileView::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride ||
        static_cast<QKeyEvent*>(event)->keyCombination() != QKeyCombination(Qt::Key_F2))
        return CMultiTree::event(event);
    event->accept();
    return true;
}

void CFileView::keyPressEvent(QKeyEvent* event) {
    if (state() == EditingState) return CMultiTree::keyPressEvent(event); // the field of the new name had no use for it
    switch (event->key()) {
    case Qt::Key_Insert: return void(app().commands.run(Command::addExistingFile, this));
    case Qt::Key_Delete: return void(app().commands.run(Command::removeFile, this));
    case Qt::Key_F2: return void(app().commands.run(Command::renameFile, this));
    default: return CMultiTree::keyPressEvent(event);
    }
}

static std::vector<std::string> pathsIn(const QDropEvent& event) {
    std::vector<std::string> paths;
    for (const QUrl& url : event.mimeData()->urls())
        if (url.isLocalFile()) paths.push_back(fromQt(url.toLocalFile()));
    return paths;
}

void CFileView::dragEnterEvent(QDragEnterEvent* event) { dragMoveEvent(event); }

// Never as a move, after which whoever offers the files would delete them.
void CFileView::dragMoveEvent(QDragMoveEvent* event) {
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(!pathsIn(*event).empty());
}

// The dialog comes afterwards, or the other program would wait for it.
void CFileView::dropEvent(QDropEvent* event) {
    const std::vector<std::string> paths = pathsIn(*event);
    if (paths.empty()) return;
    event->setDropAction(Qt::CopyAction);
    event->accept();
    setFocus();
    const auto add = [paths] {
        if (!app().project) return;
        IPlixFile& project = app().project->file();
        const DroppedFiles dropped =
            placeDroppedFiles(paths, folderOfLocation(project, "project"), folderOfLocation(project, "commonlib"));
        addDroppedFiles(dropped.location, dropped.names);
    };
    QTimer::singleShot(0, this, [add] { app().attempt(add); });
}

}
