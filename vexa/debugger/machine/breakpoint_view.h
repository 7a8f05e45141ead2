#pragma once

#include "interfaces/plix.h"
#include "vexa/core/notification.h"
#include "vexa/debugger/lists/row_list.h"
#include "vexa/editor/views/markers.h"

namespace vexa {

// The breakpoints of all files, by path and line.
class CBreakpointView : public RowList {
public:
    CBreakpointView();

protected:
    QString textOf(int row, int column) const override;
    QIcon iconOf(int) const override { return breakpointIcon(); }
    QColor backgroundOf(int row) const override;
    void activate(int row) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Row {
        std::string path;
        int line;
        Ref<IPlixItem> item;
    };

    void fill(IPlixItem* changed, IPlixItem* leaving = nullptr);
    void removeSelected();

    std::vector<Row> rows_;
    Listening listening_;
};

}
