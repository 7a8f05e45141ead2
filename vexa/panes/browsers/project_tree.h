#pragma once
// The tree of "Browser - Project", with its commands.

#include "vexa/panes/browsers/project_items.h"
#include "vexa/panes/trees/pane_tree.h"

namespace vexa {

class CBrowserViewTree : public PaneTree {
public:
    CBrowserViewTree();

    void Build(); // the groups, for a project that was opened
    void Clear();
    void UpdateProjectCaptions();
    void Fill();          // waits for the code browser; nothing happens before `Build`
    void RefreshGroups(); // after a change of the display options

    const ProjectItems& items() const { return items_; }
    void select(const ProjectItem& item);

protected:
    void activate(QTreeWidgetItem& row) override;
    Menu menuFor(QTreeWidgetItem* row) override;
    bool showTip(QTreeWidgetItem& row, bool isOverIcon, const QRect& anchor) override;
    bool event(QEvent* event) override;
    void scrollContentsBy(int across, int down) override;

private:
    void addCommands();
    void markGroups();
    const ProjectItem* caretItem() const;
    bool isCaretSortable() const;
    void GoToDefinition(QTreeWidgetItem& row);
    void openCallTree(QTreeWidgetItem& row);
    void hideCallTree();

    ProjectItems items_; // into which the rows point
    QTreeWidgetItem *project_ = nullptr, *libraries_ = nullptr;
    std::array<QTreeWidgetItem*, itemGroupCount> groups_{};
    bool isFilling_ = false, isFillDue_ = false, hasCallTree_ = false;
};

}
