#pragma once
// The pane "Files": the project's files and those of its library, by their kinds. The commands that change them are the
// project's; they find here what is selected.

#include "vexa/core/notification.h"
#include "vexa/panes/files/file_groups.h"
#include "vexa/panes/trees/multi_tree.h"
#include "vexa/shell/services.h"

#include <unordered_map>

namespace vexa {

class CFileView : public CMultiTree, public ProjectTree {
public:
    CFileView();
    ~CFileView() override;

    void SelectProjectItem(IPlixItem& item) override;
    std::vector<Ref<IPlixItem>> selectedItems() override;
    Ref<IPlixItem> caretItem() override;
    std::string selectedKind() override;
    void editCaretLabel() override;

protected:
    void activate(QTreeWidgetItem& row) override;
    Menu menuFor(QTreeWidgetItem* row) override;
    bool showTip(QTreeWidgetItem& row, bool isOverIcon, const QRect& anchor) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    class FileRow;
    using Groups = std::array<QTreeWidgetItem*, fileGroupCount>;

    void Build();
    void Clear();
    void UpdateProjectCaptions();
    QTreeWidgetItem& AddProjectItem(IPlixItem& item); // at the end of the group that it gives
    void removeProjectItem(IPlixItem& item);
    void RefreshIncludeMarks();
    FileRow* FindProjectItem(IPlixItem& item) const;

    QTreeWidgetItem* libraries_ = nullptr; // null without a project
    Groups ownGroups_{}, libraryGroups_{};
    std::unordered_map<IPlixItem*, FileRow*> rows_;
    Listening listening_;
};

}
