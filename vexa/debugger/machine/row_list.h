#pragma once
// The debugger's flat lists. Their rows are asked for only when they show.

#include "vexa/core/running/state.h"

#include <QTreeView>

namespace vexa {

class RowList : public QTreeView {
public:
    using State = vexa::State; // Qt has one of its own here

    int currentRow() const; // the selected one, or -1
    void selectRow(int row);

protected:
    // The hint shows while there are no rows.
    RowList(const QStringList& columns, const QString& hint);

    void setRowCount(int count); // forgets the selection
    void rowsChanged();
    // The widths that the user gives the columns, in advanced mode.
    void rememberColumns(const std::string& name);

    virtual QString textOf(int row, int column) const = 0;
    virtual QIcon iconOf(int /*row*/) const { return {}; }
    virtual QColor backgroundOf(int /*row*/) const { return {}; }
    virtual void activate(int row) = 0; // by a double click or Enter

    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    class Rows;
    Rows* rows_;
    const QString hint_;
};

namespace marks {
constexpr QColor stop{255, 255, 0}, callerFrame{153, 204, 255};
QIcon breakpoint();
QIcon executionPoint();
QIcon none(); // as wide as the others
}

}
