#pragma once

#include "vexa/debugger/variables/variable_view.h"
#include "vexa/debugger/variables/watch_rows.h"
#include "vexa/shell/services.h"

namespace vexa {

class CWatchView : public VariableView, public WatchList {
public:
    CWatchView();
    ~CWatchView() override;

    void AddToWatch(const std::string& expression, bool ask) override;
    std::string expressions() override { return watches().expressions(); }

protected:
    void Refresh() override;
    void activateCell(const QModelIndex& cell) override;
    void orderChanged() override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    WatchRows& watches() const { return static_cast<WatchRows&>(rows()); }
    void addCommands();
    bool isExpressionSelected() const;
    void editSelected();
    void RemoveSelected();
    void selectRow(int row);

    QTimer postedRefresh_;
};

}
