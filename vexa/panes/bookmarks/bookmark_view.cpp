#include "vexa/panes/bookmarks/bookmark_view.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "system/calls.h"
#include "vexa/editor/items/code_items.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QHeaderView>
#include <QKeyEvent>

namespace vexa {

CBookmarkView::CBookmarkView() : PaneTree("Ctrl+F2 sets a bookmark on the caret's line") {
    setHeaderLabel("Location");
    setHeaderHidden(false);
    header()->setSectionsMovable(false);
    setRootIsDecorated(false);
    setHelpTopic(this, HelpTopic::bookmarks);

    CommandRouter& commands = app().commands;
    const auto hasRow = [this] { return currentItem() != nullptr; };
    commands.on(Command::nextBookmark, [this] { GoToAdjacentBookmark(+1); }).enabledIf(hasRow);
    commands.on(Command::previousBookmark, [this] { GoToAdjacentBookmark(-1); }).enabledIf(hasRow);
    commands.on(this, Command::goToBookmark, [this] { activate(*currentItem()); }).enabledIf(hasRow);
    commands.on(this, Command::removeBookmark, [this] { removeSelected(); }).enabledIf(hasRow);
    commands.on(this, Command::removeAllBookmarks, [this] { removeAll(); }).enabledIf(hasRow);

    ProjectEvents& project = app().projectEvents;
    project.opened.listen(listening_, [this] { Rebuild(); });
    project.bookmarksChanged.listen(listening_, [this](IPlixItem*) { Rebuild(); });
    project.itemAdded.listen(listening_, [this](IPlixItem&) { Rebuild(); });
    project.itemRemoving.listen(listening_, [this](IPlixItem& item) { Rebuild(&item); });
    project.closed.listen(listening_, [this] { showBookmarks({}); });
}

void CBookmarkView::Rebuild(IPlixItem* leaving) {
    std::vector<Bookmark> bookmarks;
    for (auto bookmark = com::get(app().project->file(), &IPlixFile::get_FirstBookmark); bookmark;
         bookmark = com::get(*bookmark, &IPlixBookmark::get_Next)) {
        const Ref<IPlixTextItem> file = com::get(*bookmark, &IPlixBookmark::get_File);
        if (file && file.get() != leaving)
            bookmarks.push_back({bookmark, file, com::get(*bookmark, &IPlixBookmark::get_Line)});
    }
    showBookmarks(std::move(bookmarks));
}

// A new bookmark is selected. Else the selection stays with its bookmark, or when that has gone, at its place.
void CBookmarkView::showBookmarks(std::vector<Bookmark> bookmarks) {
    const std::vector<Bookmark> before = std::exchange(bookmarks_, std::move(bookmarks));
    const auto rowOf = [](const Bookmark& bookmark, const std::vector<Bookmark>& all) -> std::optional<int> {
        const auto found = std::ranges::find(all, bookmark.identity, &Bookmark::identity);
        return found == all.end() ? std::nullopt : std::optional(int(found - all.begin()));
    };
    const int count = int(bookmarks_.size());
    int selected = selectedRow();
    if (selected < 0 || (count && !rowOf(bookmarks_.back(), before)))
        selected = count - 1;
    else
        selected = rowOf(before[size_t(selected)], bookmarks_).value_or(std::min(selected, count - 1));

    while (topLevelItemCount() > count)
        delete topLevelItem(topLevelItemCount() - 1);
    const QIcon icon = topLevelItemCount() < count ? look::icon("bookmarks", look::colours::accent) : QIcon();
    while (topLevelItemCount() < count)
        (new QTreeWidgetItem(this))->setIcon(0, icon);
    for (int row = 0; const Bookmark& bookmark : bookmarks_)
        topLevelItem(row++)->setText(0, toQt(text::format("%S (%d)", fileNameOf(*bookmark.file), bookmark.line + 1)));
    setCurrentItem(topLevelItem(selected));
}

void CBookmarkView::activate(QTreeWidgetItem& row) {
    const Bookmark& bookmark = bookmarks_.at(size_t(indexOfTopLevelItem(&row)));
    showPlace({fullPathOf(*bookmark.file), bookmark.line});
}

void CBookmarkView::GoToAdjacentBookmark(int delta) {
    setCurrentItem(topLevelItem((selectedRow() + delta + topLevelItemCount()) % topLevelItemCount()));
    activate(*currentItem());
}

void CBookmarkView::removeSelected() {
    const Bookmark bookmark = bookmarks_.at(size_t(selectedRow()));
    com::call(*bookmark.file, &IPlixTextItem::SetBookmark, bookmark.line, VARIANT_FALSE);
    app().projectEvents.bookmarksChanged(bookmark.file.get());
}

void CBookmarkView::removeAll() {
    if (!app().user.ask("Are you sure you want to remove all bookmarks from your project?", User::Buttons::yesNo) ||
        !app().project)
        return;
    com::check(app().project->file().DeleteAllBookmarks());
    app().projectEvents.bookmarksChanged(nullptr);
}

Menu CBookmarkView::menuFor(QTreeWidgetItem*) {
    return {Command::goToBookmark, {}, Command::removeBookmark, Command::removeAllBookmarks};
}

void CBookmarkView::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Delete) return PaneTree::keyPressEvent(event);
    app().commands.run(Command::removeBookmark, this);
}

}
