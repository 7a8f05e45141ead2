#include "vexa/debugger/machine/row_list.h"

#include "common/look/look.h"
#include "vexa/shell/application.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>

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

RowList::RowList(const QStringList& columns, const QString& hint) : rows_(new Rows(*this, columns)), hint_(hint) {
    setModel(rows_);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    header()->setSectionsMovable(false);
    connect(this, &QTreeView::doubleClicked,
            [this](const QModelIndex& cell) { app().attempt([&] { activate(cell.row()); }); });
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, [] { app().commands.update(); });
}

int RowList::currentRow() const { return selectionModel()->isSelected(currentIndex()) ? currentIndex().row() : -1; }

void RowList::selectRow(int row) {
    selectionModel()->setCurrentIndex(rows_->index(row, 0),
                                      QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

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

void RowList::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return QTreeView::keyPressEvent(event);
    if (currentRow() >= 0) app().attempt([this] { activate(currentRow()); });
}

void RowList::paintEvent(QPaintEvent* event) {
    QTreeView::paintEvent(event);
    if (rows_->rowCount()) return;
    QPainter painter(viewport());
    painter.setFont(QGuiApplication::font());
    painter.setPen(look::colours::disabledText);
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, hint_);
}

// The selection doesn't hide where the program stands.
void RowList::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    QStyleOptionViewItem shown = option;
    if (const QColor mark = backgroundOf(index.row()); mark == marks::stop || mark == marks::callerFrame)
        shown.palette.setColor(QPalette::Highlight, mark.darker(110));
    QTreeView::drawRow(painter, shown, index);
}

// Never destroyed: pictures can't outlive the application.
QIcon marks::breakpoint() {
    static const QIcon& icon = *new QIcon(look::icon("media-record", look::colours::bad));
    return icon;
}

QIcon marks::executionPoint() {
    static const QIcon& icon = *new QIcon(look::icon("media-playback-start", look::colours::waiting));
    return icon;
}

QIcon marks::none() {
    static const QIcon& icon = *new QIcon(look::icon("media-record", Qt::transparent));
    return icon;
}

}
