#pragma once
// The pane "Browser - File": what the active source declares. It never waits for a parse, and is filled only while its
// root is open.

#include "interfaces/sybra.h"
#include "vexa/core/notification.h"
#include "vexa/panes/browsers/file_items.h"
#include "vexa/panes/trees/pane_tree.h"

namespace vexa {

class CActiveBrowserView : public PaneTree {
public:
    CActiveBrowserView();

    void SortChildren(); // after a change of the order

protected:
    void activate(QTreeWidgetItem& row) override;
    Menu menuFor(QTreeWidgetItem* row) override;

private:
    void addCommands();
    void Refresh();
    void showFile(const std::string& path);
    void Populate();
    const FileItem* caretItem() const;

    QTreeWidgetItem* const root_ = new QTreeWidgetItem(this);
    std::string path_;            // empty when no source is active
    std::vector<FileItem> items_; // one for each row below the root
    Ref<IKvBrowserFile> awaited_;
    Listening listening_;
};

CActiveBrowserView& fileBrowserView();

}
