#include "vexa/shell/bars/tool_bar_edit.h"

#include "vexa/shell/application.h"

#include <QKeyEvent>
#include <QPainter>

namespace vexa {

CVexaToolBarEditCtrl::CVexaToolBarEditCtrl(const QString& cueText) {
    setPlaceholderText(cueText);
    setAccessibleName(cueText);
    CommandRouter& commands = app().commands;
    commands.on(this, Command::undo, [this] { undo(); }).enabledIf([this] { return isUndoAvailable(); });
    commands.on(this, Command::redo, [this] { redo(); }).enabledIf([this] { return isRedoAvailable(); });
    commands.on(this, Command::selectAll, [this] { selectAll(); });
    commands.on(this, Command::cut, [this] { cut(); }).enabledIf([this] { return hasSelectedText(); });
    commands.on(this, Command::copy, [this] { copy(); }).enabledIf([this] { return hasSelectedText(); });
    commands.on(this, Command::paste, [this] { paste(); });
}

// Esc would stop a debug session.
bool CVexaToolBarEditCtrl::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
        return QLineEdit::event(event);
    event->accept();
    return true;
}

void CVexaToolBarEditCtrl::focusInEvent(QFocusEvent* event) {
    selectsAtRelease_ = event->reason() == Qt::MouseFocusReason;
    QLineEdit::focusInEvent(event);
}

void CVexaToolBarEditCtrl::mouseReleaseEvent(QMouseEvent* event) {
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(selectsAtRelease_, false) && !hasSelectedText()) selectAll();
}

void CVexaToolBarEditCtrl::paintEvent(QPaintEvent* event) {
    QLineEdit::paintEvent(event);
    if (!hasFocus()) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(255, 212, 111), 2));
    painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), 3, 3);
}

}
