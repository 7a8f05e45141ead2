#include "vexa/assistant/chat/chat_text_edit.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"

#include <QMimeData>

namespace vexa {

CChatTextEdit::CChatTextEdit(std::function<bool(const QString&)> answer) : answer_(std::move(answer)) {
    setAccessibleName("Message");
    setPlaceholderText("Ask a question, or try 2+2");
    setTabChangesFocus(true);
    setFixedHeight(3 * fontMetrics().lineSpacing() + 14);
    // In so low and narrow a box a bar can make the text fit that it was needed for, and would come and go for ever.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setAcceptDrops(false); // the pane takes them
    history_.Load();

    CommandRouter& commands = app().commands;
    const auto hasSelection = [this] { return textCursor().hasSelection(); };
    commands.on(this, Command::undo, [this] { undo(); }).enabledIf([this] { return document()->isUndoAvailable(); });
    commands.on(this, Command::redo, [this] { redo(); }).enabledIf([this] { return document()->isRedoAvailable(); });
    commands.on(this, Command::selectAll, [this] { selectAll(); });
    commands.on(this, Command::cut, [this] { cut(); }).enabledIf(hasSelection);
    commands.on(this, Command::copy, [this] { copy(); }).enabledIf(hasSelection);
    commands.on(this, Command::paste, [this] { paste(); });
}

CChatTextEdit::~CChatTextEdit() { history_.Save(); }

void CChatTextEdit::send() {
    app().attempt([this] {
        const QString line = toPlainText().trimmed();
        if (!answer_(line)) return;
        history_.Add(fromQt(line));
        clear();
        setFocus();
    });
}

// Esc would stop a debug session.
bool CChatTextEdit::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
        return QPlainTextEdit::event(event);
    event->accept();
    return true;
}

void CChatTextEdit::keyPressEvent(QKeyEvent* event) {
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool hasControl = event->modifiers() & Qt::ControlModifier;
    if (isEnter && !(event->modifiers() & Qt::ShiftModifier)) {
        send();
    } else if (event->key() == Qt::Key_Up && !hasControl) {
        if (const auto line = history_.Older()) showLine(*line);
    } else if (event->key() == Qt::Key_Down && !hasControl) {
        showLine(history_.Newer().value_or(""));
    } else {
        QPlainTextEdit::keyPressEvent(event);
    }
}

// Qt 6.4 ends the program when it pastes an empty clipboard.
void CChatTextEdit::insertFromMimeData(const QMimeData* data) {
    if (data->hasText()) QPlainTextEdit::insertFromMimeData(data);
}

void CChatTextEdit::showLine(const std::string& line) {
    setPlainText(toQt(line));
    moveCursor(QTextCursor::End);
}

}
