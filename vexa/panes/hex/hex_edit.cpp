#include "vexa/panes/hex/hex_edit.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "common/look/typed_text.h"
#include "system/bytes.h"
#include "vexa/editor/component/clipboard.h"
#include "vexa/panes/hex/hex_text.h"
#include "vexa/shell/command_router.h"

#include <QApplication>
#include <QClipboard>
#include <QDialog>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>

namespace vexa {

namespace {

using Move = HexBuffer::Move;

constexpr int margin = 4;
constexpr QColor charactersBackground{221, 231, 255}, caretBackground{196, 212, 255};
const QString fromCharacters = "application/x-vexa-characters"; // what was copied there is never read as digits

}

CHexEditCtrl::CHexEditCtrl() {
    setFont(look::fixedFont());
    const QFontMetricsF metrics(font());
    cell_ = {metrics.horizontalAdvance('|'), std::ceil(metrics.height())};
    viewport()->setCursor(Qt::IBeamCursor);
    setAttribute(Qt::WA_InputMethodEnabled);
    buffer_.changed = [this] { changed(); };
    blinking_.callOnTimeout([this] {
        isCaretLit_ = !isCaretLit_;
        viewport()->update(cellAt(caretColumn(), buffer_.caret().position / buffer_.bytesPerRow)
                               .toAlignedRect()
                               .adjusted(-1, 0, 1, 0));
    });
}

QSize CHexEditCtrl::sizeHint() const {
    return QSize(int(cell_.width() * 38), int(cell_.height() * 4)) + QSize(2 * margin, 2);
}

void CHexEditCtrl::SetData(Bytes bytes) {
    with([&](HexBuffer& buffer) { buffer.SetData(std::move(bytes)); });
}

void CHexEditCtrl::ClearMarks() {
    buffer_.ClearMarks();
    viewport()->update();
}

void CHexEditCtrl::SetBytesPerRow(int count) {
    fitsWidth_ = count == 0;
    if (count) buffer_.bytesPerRow = count;
    updateScrollBars();
}

void CHexEditCtrl::SetShowOffsets(bool shows) {
    showsOffsets_ = shows;
    updateScrollBars();
}

int CHexEditCtrl::caretColumn() const {
    const auto [position, spot] = buffer_.caret();
    const int inRow = int(position % buffer_.bytesPerRow);
    return buffer_.caret().isAmongDigits() ? digitsColumn() + 3 * inRow + spot
                                           : charactersColumn() + inRow + spot - HexBuffer::onCharacter;
}

int CHexEditCtrl::visibleRows() const { return std::max(1, int(viewport()->height() / cell_.height())); }
int CHexEditCtrl::visibleColumns() const {
    return std::max(1, int((viewport()->width() - 2 * margin) / cell_.width()));
}

QRectF CHexEditCtrl::cellAt(int column, int64_t row, int width) const {
    return {margin + (column - horizontalScrollBar()->value()) * cell_.width(),
            double(row - verticalScrollBar()->value()) * cell_.height(), width * cell_.width(), cell_.height()};
}

HexBuffer::Place CHexEditCtrl::hitTest(QPointF point) const {
    const int64_t rowStart =
        (verticalScrollBar()->value() + int64_t(std::floor(point.y() / cell_.height()))) * buffer_.bytesPerRow;
    const int column = horizontalScrollBar()->value() + int((point.x() - margin) / cell_.width());
    if (column < charactersColumn() - 1) {
        const int inArea = std::max(0, column - digitsColumn());
        return {rowStart + inArea / 3, HexBuffer::Spot(inArea % 3)};
    }
    const int inRow = std::max(0, column - charactersColumn());
    if (inRow >= buffer_.bytesPerRow) return {rowStart + buffer_.bytesPerRow - 1, HexBuffer::afterCharacter};
    return {rowStart + inRow, HexBuffer::onCharacter};
}

void CHexEditCtrl::updateScrollBars() {
    if (fitsWidth_)
        for (int& count = buffer_.bytesPerRow = 32; count > 2 && visibleColumns() < 4 * count + 1 + digitsColumn();)
            count /= 2;
    const int64_t rows = (buffer_.size() + buffer_.bytesPerRow - 1) / buffer_.bytesPerRow;
    verticalScrollBar()->setRange(0, int(std::max<int64_t>(0, rows - visibleRows())));
    verticalScrollBar()->setPageStep(visibleRows());
    horizontalScrollBar()->setRange(0, std::max(0, charactersColumn() + buffer_.bytesPerRow - visibleColumns()));
    horizontalScrollBar()->setPageStep(visibleColumns());
    viewport()->update();
}

void CHexEditCtrl::followCaret() {
    const auto reveal = [](QScrollBar& bar, int wanted) {
        bar.setValue(std::clamp(bar.value(), wanted - bar.pageStep() + 1, wanted));
    };
    updateScrollBars();
    reveal(*verticalScrollBar(), int(buffer_.caret().position / buffer_.bytesPerRow));
    if (const HexBuffer::Place caret = buffer_.caret(); caret.isAmongDigits())
        for (const int digit : {1, 0})
            reveal(*horizontalScrollBar(), caretColumn() - caret.spot + digit);
    reveal(*horizontalScrollBar(), caretColumn());
    lightCaret();
}

void CHexEditCtrl::lightCaret() {
    isCaretLit_ = hasFocus();
    if (hasFocus() && QApplication::cursorFlashTime()) blinking_.start(QApplication::cursorFlashTime() / 2);
    caretMoved();
}

void CHexEditCtrl::resizeEvent(QResizeEvent*) { updateScrollBars(); }

void CHexEditCtrl::paintEvent(QPaintEvent* event) {
    QPainter painter(viewport());
    const int perRow = buffer_.bytesPerRow;
    painter.fillRect(QRectF(cellAt(charactersColumn(), 0).left(), 0, perRow * cell_.width(), viewport()->height()),
                     charactersBackground);
    const auto rowAt = [&](int y) { return verticalScrollBar()->value() + int64_t(y / cell_.height()); };
    for (int64_t row = rowAt(event->rect().top()); row <= rowAt(event->rect().bottom()); ++row) {
        const int64_t start = row * perRow;
        if (row && start >= buffer_.size()) break;
        painter.setPen(look::colours::text);
        if (showsOffsets_) painter.drawText(cellAt(0, row, 9), toQt(text::format("%08X", start)));
        for (int64_t position = start; position < std::min(start + perRow, buffer_.size()); ++position)
            paintByte(painter, position);
    }
    if (!isCaretLit_) return;
    QRectF caret = cellAt(caretColumn(), buffer_.caret().position / perRow);
    if (!buffer_.isOverwriting) caret.setWidth(2);
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    painter.fillRect(caret, Qt::white);
}

void CHexEditCtrl::paintByte(QPainter& painter, int64_t position) const {
    const int64_t row = position / buffer_.bytesPerRow;
    const int inRow = int(position % buffer_.bytesPerRow), column = digitsColumn() + 3 * inRow;
    const QRectF digits = cellAt(column, row, 2), character = cellAt(charactersColumn() + inRow, row);

    const HexBuffer::Selection& selection = buffer_.selection();
    const bool isSelected = position >= selection.start && position < selection.end;
    const bool hasCaret = !buffer_.hasSelection() && position == buffer_.caret().position;
    if (isSelected || hasCaret)
        for (const QRectF& cell : {digits, character})
            painter.fillRect(cell, isSelected ? look::colours::accent : caretBackground);
    if (isSelected ? position + 1 < selection.end || selection.hasBlankBehind
                   : position + 1 == selection.start && selection.hasBlankBefore)
        painter.fillRect(cellAt(column + 2, row), look::colours::accent);

    const uint8_t value = buffer_.bytes()[size_t(position)];
    const std::string both = hexText({&value, 1});
    painter.setPen(isSelected ? Qt::white : buffer_.isMarked(position) ? Qt::red : look::colours::text);
    painter.drawText(digits, Qt::TextDontClip, toQt(buffer_.isHalf(position) ? both.substr(1, 1) : both));
    painter.drawText(character, Qt::TextDontClip, QChar(value >= 0x20 && value <= 0x7E ? value : '.'));
}

bool CHexEditCtrl::edit(const std::function<void()>& change) {
    const QPointer alive(this); // the document may be closed behind a question
    if (!std::function(mayEdit)() || !alive || isReadOnly_) return false;
    change();
    followCaret();
    return true;
}

void CHexEditCtrl::SelectAll() { with(std::mem_fn(&HexBuffer::SelectAll)); }

void CHexEditCtrl::PopUndo() {
    if (buffer_.canUndo()) edit([this] { buffer_.PopUndo(); });
}

void CHexEditCtrl::Redo() {
    if (buffer_.canRedo()) edit([this] { buffer_.Redo(); });
}

bool CHexEditCtrl::ReplaceSelection(std::span<const uint8_t> bytes) {
    return edit([&] { buffer_.ReplaceSelection(bytes); });
}

void CHexEditCtrl::Copy() const {
    if (!buffer_.hasSelection()) return;
    const std::string_view bytes = textOf(buffer_.selectedBytes());
    auto* data = new QMimeData;
    if (buffer_.caret().isAmongDigits()) {
        data->setText(toQt(hexText(buffer_.selectedBytes())));
    } else {
        data->setData(exactBytes, QByteArray(bytes.data(), qsizetype(bytes.size())));
        data->setData(fromCharacters, {});
        data->setText(QString::fromUtf8(data->data(exactBytes)));
    }
    QApplication::clipboard()->setMimeData(data);
}

void CHexEditCtrl::Cut() {
    if (!buffer_.hasSelection()) return;
    edit([this] {
        Copy();
        buffer_.ReplaceSelection({});
    });
}

bool CHexEditCtrl::canPaste() {
    const QMimeData* data = QApplication::clipboard()->mimeData();
    return data && data->hasText();
}

void CHexEditCtrl::Paste() {
    if (!canPaste()) return;
    const QMimeData& data = *QApplication::clipboard()->mimeData();
    const std::string text = data.hasFormat(exactBytes) ? data.data(exactBytes).toStdString() : fromQt(data.text());
    const bool isDigits = buffer_.caret().isAmongDigits() && !data.hasFormat(fromCharacters);
    ReplaceSelection(isDigits ? bytesOfHexText(text) : Bytes(text.begin(), text.end()));
}

// In a dialog they don't come as commands of the main window.
bool CHexEditCtrl::handleCommandKey(const QKeyEvent& key) {
    const QKeyCombination pressed(key.modifiers() & ~Qt::KeypadModifier, Qt::Key(key.key()));
    const auto is = [&](Command command) { return CommandRouter::keysOf(command).contains(pressed); };
    if (is(Command::copy)) return Copy(), true;
    for (const auto& [command, call] : {std::pair{Command::cut, &CHexEditCtrl::Cut},
                                        {Command::paste, &CHexEditCtrl::Paste},
                                        {Command::undo, &CHexEditCtrl::PopUndo},
                                        {Command::redo, &CHexEditCtrl::Redo},
                                        {Command::selectAll, &CHexEditCtrl::SelectAll}})
        if (is(command)) return (this->*call)(), true;
    return false;
}

bool CHexEditCtrl::handleMovingKey(const QKeyEvent& key) {
    using Key = HexBuffer::Key;
    const Move move = key.modifiers() & Qt::ShiftModifier ? Move::extending : Move::plain;
    const bool hasControl = key.modifiers() & Qt::ControlModifier;
    const auto [position, spot] = buffer_.caret();
    const auto moveRows = [&, position = position, spot = spot](int64_t rows) {
        buffer_.SetCaret({position + rows * buffer_.bytesPerRow, spot}, move);
    };
    const int64_t toTop = verticalScrollBar()->value() - position / buffer_.bytesPerRow;
    switch (key.key()) {
    case Qt::Key_Left: buffer_.moveCaret(Key::left, move); break;
    case Qt::Key_Right: buffer_.moveCaret(Key::right, move); break;
    case Qt::Key_Home: buffer_.moveCaret(hasControl ? Key::start : Key::rowStart, move); break;
    case Qt::Key_End: buffer_.moveCaret(hasControl ? Key::end : Key::rowEnd, move); break;
    case Qt::Key_Up: moveRows(-1); break;
    case Qt::Key_Down: moveRows(1); break;
    case Qt::Key_PageUp: moveRows(hasControl ? toTop : -visibleRows()); break;
    case Qt::Key_PageDown: moveRows(hasControl ? toTop + visibleRows() - 1 : visibleRows()); break;
    case Qt::Key_Insert:
        buffer_.isOverwriting = !buffer_.isOverwriting;
        buffer_.SetCaret(buffer_.caret(), Move::keepingSelection);
        break;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        // In the main window it is the key of the tabs.
        if (hasControl)
            return qobject_cast<QDialog*>(window()) && QWidget::focusNextPrevChild(key.key() == Qt::Key_Tab);
        buffer_.switchArea();
        break;
    default: return false;
    }
    followCaret();
    return true;
}

// With Ctrl the page keys are Go Back and Go Forward elsewhere.
bool CHexEditCtrl::event(QEvent* event) {
    const int key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key != Qt::Key_PageUp && key != Qt::Key_PageDown) return QAbstractScrollArea::event(event);
    event->accept();
    return true;
}

void CHexEditCtrl::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    const QString text = event->text();
    if (event->modifiers() == (Qt::AltModifier | Qt::KeypadModifier) && key >= Qt::Key_0 && key <= Qt::Key_9)
        typedCode_ = (typedCode_.value_or(0) * 10 + key - Qt::Key_0) % 256;
    else if (handleCommandKey(*event) || handleMovingKey(*event))
        return;
    else if (key == Qt::Key_Delete || key == Qt::Key_Backspace)
        edit([&] { key == Qt::Key_Delete ? buffer_.deleteForward() : buffer_.deleteBackward(); });
    else if (isPrintable(text) && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
        type(text);
    else
        event->ignore();
}

void CHexEditCtrl::keyReleaseEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Alt && typedCode_)
        edit([code = *std::exchange(typedCode_, {}), this] { buffer_.typeCharacter(Bytes{uint8_t(code)}); });
}

void CHexEditCtrl::inputMethodEvent(QInputMethodEvent* event) {
    if (!event->commitString().isEmpty()) type(event->commitString());
}

void CHexEditCtrl::type(const QString& text) {
    if (buffer_.caret().isAmongDigits()) {
        if (const int digit = hexDigitValue(text[0].unicode()); digit >= 0) edit([&] { buffer_.typeDigit(digit); });
        return;
    }
    edit([&] { buffer_.typeCharacter(bytesOf(fromQt(text))); });
}

void CHexEditCtrl::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    buffer_.SetCaret(hitTest(event->position()),
                     event->modifiers() & Qt::ShiftModifier ? Move::extending : Move::plain);
    followCaret();
}

// A drag stays in the area where it began.
void CHexEditCtrl::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    HexBuffer::Place place = hitTest(event->position());
    if (place.position < 0)
        place = {0, buffer_.caret().isAmongDigits() ? HexBuffer::firstDigit : HexBuffer::onCharacter};
    const int64_t rowStart = place.position - place.position % buffer_.bytesPerRow;
    if (place.isAmongDigits() && !buffer_.caret().isAmongDigits()) place = {rowStart, HexBuffer::onCharacter};
    if (!place.isAmongDigits() && buffer_.caret().isAmongDigits())
        place = {rowStart + buffer_.bytesPerRow - 1, HexBuffer::afterDigits};
    buffer_.SetCaret(place, Move::extending);
    followCaret();
}

void CHexEditCtrl::wheelEvent(QWheelEvent* event) {
    constexpr int perRow = QWheelEvent::DefaultDeltasPerStep / 2;
    wheelRest_ += event->angleDelta().y();
    verticalScrollBar()->setValue(verticalScrollBar()->value() - wheelRest_ / perRow);
    wheelRest_ %= perRow;
}

void CHexEditCtrl::focusInEvent(QFocusEvent* event) {
    QAbstractScrollArea::focusInEvent(event);
    viewport()->update();
    lightCaret();
}

void CHexEditCtrl::focusOutEvent(QFocusEvent* event) {
    QAbstractScrollArea::focusOutEvent(event);
    blinking_.stop();
    isCaretLit_ = false;
    buffer_.completeHalfByte();
    viewport()->update();
}

}
