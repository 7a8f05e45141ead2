#include "vexa/assistant/search/result_list.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/assistant/search/matching.h"
#include "vexa/core/commands.h"
#include "vexa/shell/widgets/file_icons.h"

#include <QPainter>
#include <QStaticText>

namespace vexa {
namespace {

// From the left: margin, picture, text, gap, note, arrow.
constexpr int margin = 10, pictureLeft = 18, pictureSize = 16, textLeft = 40, gap = 16, arrowWidth = 24;

int rowHeight(const QFontMetrics& metrics) { return std::max(metrics.height(), pictureSize) + 5; }

QString textOf(const ResultRow& row) { return toQt(plainTextOf(row.html)); }

QIcon iconOf(Command command) { return look::icon(infoOf(command).icon); }

QIcon pictureOf(const ResultRow& row) {
    if (row.hit) return row.hit->kind == SearchHit::file ? fileIcon(row.hit->name) : codeIcon(row.hit->image);
    switch (row.action->kind) {
    case SearchAction::goToLine: return iconOf(Command::goToLine);
    case SearchAction::findNext: return iconOf(Command::findNext);
    case SearchAction::findInAllFiles: return iconOf(Command::findInFiles);
    case SearchAction::askInChat: return iconOf(Command::chatPane);
    case SearchAction::goBack: return look::icon("go-previous");
    default: return {};
    }
}

void paintTitle(QPainter& painter, QRect area, const ResultRow& row) {
    const bool isMain = row.kind == ResultRow::title;
    QFont font = painter.font();
    font.setBold(isMain);
    painter.setFont(font);
    painter.setPen(isMain ? look::colours::captionText : look::colours::quietText);
    area.adjust(isMain ? margin : pictureLeft, 2, -margin, 0);
    QRect written;
    painter.drawText(area, Qt::AlignVCenter, textOf(row), &written);
    const int lineLeft = written.right() + margin;
    if (isMain) painter.fillRect(lineLeft, area.center().y() + 1, area.right() - lineLeft, 1, look::colours::faintLine);
}

void paintEntry(QPainter& painter, const QRect& area, const ResultRow& row, bool isCurrent) {
    const auto pictureAt = [&](int left) {
        return QRect(left, area.top() + (area.height() - pictureSize) / 2, pictureSize, pictureSize);
    };
    if (isCurrent) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(look::colours::selection.darker(115));
        painter.setBrush(look::colours::selection);
        painter.drawRoundedRect(QRectF(area).adjusted(4.5, 0.5, -4.5, -0.5), 3, 3);
        if (row.hit) look::icon("arrow-right").paint(&painter, pictureAt(area.right() - arrowWidth + 2));
    }
    pictureOf(row).paint(&painter, pictureAt(area.left() + pictureLeft));

    QRect room = area.adjusted(textLeft, (area.height() - painter.fontMetrics().height()) / 2, -arrowWidth, 0);
    const QString note = toQt(row.note);
    painter.setPen(look::colours::quietText);
    painter.drawText(room, Qt::AlignRight, note);
    room.setRight(room.right() - painter.fontMetrics().horizontalAdvance(note) - gap);

    const bool isPaging = row.action && row.action->text.empty();
    painter.setPen(isPaging ? look::colours::accent : look::colours::text);
    painter.setClipRect(room, Qt::IntersectClip);
    QStaticText text(toQt(row.html));
    text.setTextFormat(Qt::RichText);
    text.setTextWidth(QWIDGETSIZE_MAX / 2); // so that it never wraps
    painter.drawStaticText(room.topLeft(), text);
}

}

void ResultModel::setRows(std::vector<ResultRow> rows) {
    beginResetModel();
    rows_ = std::move(rows);
    endResetModel();
}

QVariant ResultModel::data(const QModelIndex& index, int role) const {
    const ResultRow& row = rows_[size_t(index.row())];
    if (role == Qt::DisplayRole) return textOf(row);
    return role == Qt::AccessibleDescriptionRole ? toQt(row.note) : QVariant();
}

Qt::ItemFlags ResultModel::flags(const QModelIndex& index) const {
    const bool isEntry = index.isValid() && rows_[size_t(index.row())].kind == ResultRow::entry;
    return isEntry ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::NoItemFlags;
}

QSize ResultDelegate::contentSize(const QFontMetrics& metrics) const {
    int widestText = 0, widestNote = 0;
    for (const ResultRow& row : model_.rows()) {
        widestText = std::max(widestText, metrics.horizontalAdvance(textOf(row)));
        widestNote = std::max(widestNote, metrics.horizontalAdvance(toQt(row.note)));
    }
    const int forBoldLetters = 2 * gap;
    return {textLeft + widestText + forBoldLetters + gap + widestNote + arrowWidth,
            model_.rowCount() * rowHeight(metrics)};
}

QSize ResultDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const {
    return {1, rowHeight(option.fontMetrics)}; // the list gives it its width
}

void ResultDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const ResultRow& row = model_.rows()[size_t(index.row())];
    painter->save();
    painter->setFont(option.font);
    if (row.kind == ResultRow::entry)
        paintEntry(*painter, option.rect, row, option.state & QStyle::State_Selected);
    else
        paintTitle(*painter, option.rect, row);
    painter->restore();
}

}
