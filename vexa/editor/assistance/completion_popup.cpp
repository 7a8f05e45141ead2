#include "vexa/editor/assistance/completion_popup.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace vexa {

constexpr int mostRows = 10;

class CVexaAutoCompleteCtrl::Rows : public QAbstractListModel {
public:
    using QAbstractListModel::beginResetModel;
    using QAbstractListModel::endResetModel;
    using QAbstractListModel::QAbstractListModel;

    int rowCount(const QModelIndex& = {}) const override { return list.size(); }
    QVariant data(const QModelIndex& index, int role) const override {
        if (role == Qt::DisplayRole) return toQt(list[index.row()].name);
        return role == Qt::DecorationRole ? codeIcon(list[index.row()].image) : QVariant();
    }

    CompletionList list;
};

class CVexaAutoCompleteCtrl::RowPainter : public QStyledItemDelegate {
public:
    explicit RowPainter(Rows* rows) : QStyledItemDelegate(rows), list_(rows->list) {}

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(12, 0);
    }
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        if (list_.endsLeadingGroup(index.row()))
            painter->fillRect(QRect(option.rect.bottomLeft(), option.rect.bottomRight()), QColor(0x808080));
    }

private:
    const CompletionList& list_;
};

CVexaAutoCompleteCtrl::CVexaAutoCompleteCtrl(QWidget* owner, const LanguageDefinition& language, Choose choose)
    : QListView(owner), language_(language), choose_(std::move(choose)), rows_(new Rows(this)), description_(owner) {
    setWindowFlags(Qt::ToolTip | Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAccessibleName("Completions");
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setUniformItemSizes(true);
    setIconSize({16, 16});
    setModel(rows_);
    setItemDelegate(new RowPainter(rows_));
    connect(this, &QListView::doubleClicked, [this] { app().attempt([this] { chooseSelected(); }); });
}

void CVexaAutoCompleteCtrl::open(CompletionList list, std::string_view prefix, const QRect& word, bool isAskedFor) {
    word_ = word;
    isAskedFor_ = isAskedFor;
    rows_->beginResetModel();
    rows_->list = std::move(list);
    rows_->endResetModel();
    narrowTo(prefix);
    show();
}

void CVexaAutoCompleteCtrl::filter(std::string_view prefix) {
    if (prefix != prefix_) narrowTo(prefix);
}

void CVexaAutoCompleteCtrl::narrowTo(std::string_view prefix) {
    description_.Hide();
    prefix_ = prefix;
    rows_->beginResetModel();
    const std::optional<int> row = rows_->list.filter(prefix);
    rows_->endResetModel();
    fit();
    scrollToTop();
    if (row) setCurrentIndex(rows_->index(*row));
}

void CVexaAutoCompleteCtrl::dismiss() {
    description_.Hide();
    hide();
    rows_->beginResetModel();
    rows_->list = CompletionList();
    rows_->endResetModel();
}

// The names stand below the word, with their pictures before it.
void CVexaAutoCompleteCtrl::fit() {
    const int count = rows_->rowCount();
    const bool scrolls = count > mostRows;
    setVerticalScrollBarPolicy(scrolls ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    const QSize row = sizeHintForIndex(rows_->index(widestRow()));
    const QSize size(row.width() + (scrolls ? verticalScrollBar()->sizeHint().width() : 0) + 2 * frameWidth(),
                     row.height() * std::min(count, mostRows) + 2 * frameWidth());
    const int pictureWidth = iconSize().width() + 10;
    setFixedSize(size);
    move(placeBeside(word_.translated(-pictureWidth, 0), size, screenAround(word_.bottomLeft())));
}

// By adding up the widths of letters: laying out thousands of names takes too long.
int CVexaAutoCompleteCtrl::widestRow() const {
    std::array<qreal, 256> widths{};
    const QFontMetricsF metrics(font());
    for (char16_t letter = u' '; letter < widths.size(); ++letter)
        widths[letter] = metrics.horizontalAdvance(QChar(letter < 0x7F ? letter : u'n'));
    std::pair<qreal, int> widest{};
    for (int row = 0; row < rows_->rowCount(); ++row) {
        qreal width = 0;
        for (const char letter : rows_->list[row].name)
            width += widths[uint8_t(letter)];
        widest = std::max(widest, {width, row});
    }
    return widest.second;
}

bool CVexaAutoCompleteCtrl::PreTranslateKey(const QKeyEvent& event) {
    if (event.modifiers() & Qt::ControlModifier) return false;
    switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: {
        const bool endsLine = isTypedOut() && !isAskedFor_;
        return chooseSelected() && !endsLine;
    }
    case Qt::Key_Up: return moveSelection(-1);
    case Qt::Key_Down: return moveSelection(1);
    case Qt::Key_PageUp: return moveSelection(1 - mostRows);
    case Qt::Key_PageDown: return moveSelection(mostRows - 1);
    case Qt::Key_Space:
    case Qt::Key_Semicolon:
        if (!chooseSelected()) dismiss();
    }
    return false;
}

bool CVexaAutoCompleteCtrl::isTypedOut() const {
    return selectionModel()->hasSelection() &&
           isSameWord(language_.kind, prefix_, rows_->list[currentIndex().row()].name);
}

// Where the typed word leaves nothing to choose, the key moves the caret, unless the user has asked for the list.
bool CVexaAutoCompleteCtrl::moveSelection(int rows) {
    const bool isSelected = selectionModel()->hasSelection();
    const bool isSettled = isSelected ? rows_->rowCount() == 1 && isTypedOut() : !prefix_.empty();
    if (isSettled && !isAskedFor_) return false;
    const int from = isSelected ? currentIndex().row() : -1;
    setCurrentIndex(rows_->index(std::clamp(from + rows, 0, rows_->rowCount() - 1)));
    return true;
}

bool CVexaAutoCompleteCtrl::chooseSelected() {
    if (!selectionModel()->hasSelection()) return false;
    choose_(CompletionEntry(rows_->list[currentIndex().row()])); // a copy: choosing empties the list
    return true;
}

void CVexaAutoCompleteCtrl::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    QListView::selectionChanged(selected, deselected);
    description_.Hide();
    if (selected.isEmpty()) return;
    if (const Ref<IKvSrcItem>& item = rows_->list[selected.first().top()].item)
        app().attempt([&] {
            // Never over the line that is being typed.
            const QRect taken = geometry().united({x(), word_.y(), 1, word_.height()});
            description_.ShowText(declarationTip(*item, language_), taken.adjusted(0, -10, 0, 10));
        });
}

}
