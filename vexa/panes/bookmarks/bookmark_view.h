#pragma once
// The pane "Bookmarks": those of all files, in the order in which they were set.

#include "interfaces/plix.h"
#include "vexa/core/notification.h"
#include "vexa/panes/trees/pane_tree.h"

namespace vexa {

class CBookmarkView : public PaneTree {
public:
    CBookmarkView();

protected:
    void activate(QTreeWidgetItem& row) override;
    Menu menuFor(QTreeWidgetItem* row) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Bookmark {
        Ref<IPlixBookmark> identity;
        Ref<IPlixTextItem> file;
        int line;
    };

    void Rebuild(IPlixItem* leaving = nullptr);
    void showBookmarks(std::vector<Bookmark> bookmarks);
    int selectedRow() const { return indexOfTopLevelItem(currentItem()); }
    void GoToAdjacentBookmark(int delta);
    void removeSelected();
    void removeAll();

    std::vector<Bookmark> bookmarks_; // one for each row
    Listening listening_;
};

}
