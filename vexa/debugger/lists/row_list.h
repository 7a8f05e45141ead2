#pragma once
// The debugger's flat lists. Their rows are asked for only when they show.

#include "vexa/debugger/lists/list_view.h"

namespace vexa {

class RowList : public ListView {
public:
    int currentRow() const { return selectedRow().row(); } // the selected one, or -1
    void selectRow(int row);

protected:
    RowList(const QStringList& columns, const QString& hint);

    void setRowCount(int count); // forgets the selection
    void rowsChanged();
    // The widths that the user gives the columns, in advanced mode.
    void rememberColumns(const std::string& name);

    virtual QString textOf(int row, int column) const = 0;
    virtual QIcon iconOf(int /*row*/) const { return {}; }
    virtual QColor backgroundOf(int /*row*/) const { return {}; }
    virtual void activate(int row) = 0; // by a double click or Enter

    void activateCell(const QModelIndex& cell) final;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    class Rows;
    Rows* rows_;
};

namespace marks {
constexpr QColor stop{255, 255, 0}, callerFrame{153, 204, 255};
}

}
