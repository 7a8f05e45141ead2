#include "vexa/debugger/lists/row_list.h"

#include "vexa/shell/application.h"

#include <QAbstractTableModel>

namespace vexa {

class RowList::Rows : public QAbstractTableModel {
public:
    Rows(RowList& list, const QStringList& columns) : QAbstractTableModel(&list), list_(list), columns_(columns) {}

    void setCount(int count) {
        beginResetModel();
        count_ = count;
        endResetModel();
    }
    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : count_; }
    int columnCount(const QModelIndex& = {}) const override { return int(columns_.size()); }
    QVariant headerData(int column, Qt::Orientation, int role) const override {
        return role == Qt::DisplayRole ? columns_[column] : QVariant();
    }
    QVariant data(const QModelIndex& cell, int role) const override {
        if (!cell.isValid()) return {};
        if (role == Qt::DisplayRole) return list_.textOf(cell.row(), cell.column());
        if (const QIcon icon = role == Qt::DecorationRole && cell.column() == 0 ? list_.iconOf(cell.row()) : QIcon();
            !icon.isNull())
            return icon;
        const QColor background = role == Qt::BackgroundRole ? list_.backgroundOf(cell.row()) : QColor();
        return background.isValid() ? background : QVariant();
    }

private:
    const RowList& list_;
    const QStringList columns_;
    int count_ = 0;
};

RowList::RowList(const QStringList& columns, const QString& hint) : ListView(hint), rows_(new Rows(*this, columns)) {
    setModel(rows_);
    setRootIsDecorated(false);
}

void RowList::selectRow(int row) { select(rows_->index(row, 0)); }

void RowList::setRowCount(int count) { rows_->setCount(count); }

void RowList::rowsChanged() { viewport()->update(); }

void RowList::rememberColumns(const std::string& name) {
    if (!app().preferences.isAdvanced) return;
    app().addSettings([this, name](CSettingsHelper& preferences) {
        CSettingsHelper widths = preferences.section("Columns (Advanced)/" + name);
        for (int column = 0; column < rows_->columnCount(); ++column) {
            int width = columnWidth(column);
            widths(std::to_string(column), width);
            setColumnWidth(column, width);
        }
    });
}

void RowList::activateCell(const QModelIndex& cell) {
    if (cell.isValid()) activate(cell.row());
}

// The selection doesn't hide where the program stands.
void RowList::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    QStyleOptionViewItem shown = option;
    if (const QColor mark = backgroundOf(index.row()); mark == marks::stop || mark == marks::callerFrame)
        shown.palette.setColor(QPalette::Highlight, mark.darker(110));
    QTreeView::drawRow(painter, shown, index);
}

}
