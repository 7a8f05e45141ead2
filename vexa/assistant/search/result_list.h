#pragma once
// How the rows of the results look, and what screen readers read of them.

#include "vexa/assistant/search/result_page.h"

#include <QAbstractListModel>
#include <QStyledItemDelegate>

namespace vexa {

class ResultModel : public QAbstractListModel {
public:
    const std::vector<ResultRow>& rows() const { return rows_; }
    void setRows(std::vector<ResultRow> rows);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(rows_.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    std::vector<ResultRow> rows_;
};

class ResultDelegate : public QStyledItemDelegate {
public:
    explicit ResultDelegate(const ResultModel& model) : model_(model) {}

    QSize contentSize(const QFontMetrics& metrics) const; // of all rows
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    const ResultModel& model_;
};

}
