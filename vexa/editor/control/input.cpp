// Keys, input methods and clicks. Whatever would change the text asks first, and once.

#include "common/look/typed_text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/shell/application.h"

#include <QInputMethod>
#include <QKeyEvent>

namespace vexa {

static Command commandOf(const QKeyEvent& event) {
    return CommandRouter::commandOf(QKeyCombination(event.modifiers() & ~Qt::KeypadModifier, Qt::Key(event.key())));
}

static bool isEnter(const QKeyEvent& event) { return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter; }

static bool hasCommandModifier(const QKeyEvent& event) {
    return event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

static bool changesText(const QKeyEvent& event) {
    const bool withControl = event.modifiers() & Qt::ControlModifier;
    switch (event.key()) {
    case Qt::Key_Backspace:
    case Qt::Key_Delete: return true;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
    case Qt::Key_Return:
    case Qt::Key_Enter: return !hasCommandModifier(event);
    case Qt::Key_D: // the component's own: duplicate, delete the line, change case
    case Qt::Key_L:
    case Qt::Key_U:
        if (withControl) return true;
    }
    return isPrintable(event.text()) && !hasCommandModifier(event);
}

// Esc is also the key of Stop.
bool CSourceEditCtrlBase::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape &&
        (hasSomethingToClose() || matchMarks_->hasMarks() || !app().commands.isEnabled(Command::stop))) {
        event->accept();
        return true;
    }
    return CScintillaCtrl::event(event);
}

void CSourceEditCtrlBase::keyPressEvent(QKeyEvent* event) {
    // On some keyboards AltGr, already held for the "{" behind it, makes a blank that looks right and doesn't compile.
    QKeyEvent blank(event->type(), Qt::Key_Space, {}, " ");
    if (isSource() && event->text() == QChar(QChar::Nbsp)) event = &blank;
    const bool findsNext = isEnter(*event) && isAtMatch(); // unless a list takes the key
    const bool isEdit = !findsNext && commandOf(*event) == Command::none && changesText(*event);
    if (isEdit && !CanEdit()) return;
    bool isTaken = true;
    app().attempt([&] { isTaken = PreTranslateKey(*event) || takeCommandKey(*event); });
    if (isTaken) return finishEdit();
    if (findsNext) return app().searchBar->findNext(!(event->modifiers() & Qt::ShiftModifier));

    const auto press = [&] { CScintillaCtrl::keyPressEvent(event); };
    const bool isCharacter = isEdit && !hasCommandModifier(*event);
    if (isEmbedded() && (isEnter(*event) || event->key() == Qt::Key_Escape)) {
        event->ignore(); // the dialog's
    } else if (isCharacter && isEnter(*event)) {
        type('\n', [this] { breakLine(); });
    } else if (isCharacter && event->key() == Qt::Key_Tab) {
        type('\t', press);
    } else if (isCharacter && isPrintable(event->text())) {
        type(event->text().toUtf8().back(), press);
    } else if (isCharacter && event->key() == Qt::Key_Backspace && braces_.deleteEmptyPair()) {
        finishEdit();
    } else {
        if (event->key() == Qt::Key_Escape) {
            HighlightMatches({});
            forgetHit();
        }
        // The component would type the "1" of Ctrl+1.
        QKeyEvent withoutText(event->type(), event->key(), event->modifiers());
        CScintillaCtrl::keyPressEvent(&withoutText);
        event->setAccepted(withoutText.isAccepted());
        braces_.forgetPairsLeft();
        finishEdit();
    }
}

// The component has meanings of its own for the keys of our commands: Ctrl+L cuts a line. In a dialog, where no
// commands are routed, those of the clipboard and of Undo work all the same.
bool CSourceEditCtrlBase::takeCommandKey(const QKeyEvent& event) {
    const Command command = commandOf(event);
    if (command == Command::none || event.key() == Qt::Key_Escape) return false;
    switch (isEmbedded() ? command : Command::none) {
    case Command::cut: Cut(); break;
    case Command::copy: Copy(); break;
    case Command::paste: Paste(); break;
    case Command::undo: Undo(); break;
    case Command::redo: Redo(); break;
    case Command::selectAll: SelectAll(); break;
    default: break;
    }
    return true;
}

// Braces are completed at once: the component's own notice comes with the next paint, once for several fast keys.
// A rectangle takes each character in all its rows, without the help that would change only one of them.
void CSourceEditCtrlBase::type(char character, const std::function<void()>& insert) {
    if (send(SCI_GETSELECTIONS) > 1 && character != '\n' && character != '\t') {
        send(SCI_SETADDITIONALSELECTIONTYPING, true);
        insert();
        send(SCI_SETADDITIONALSELECTIONTYPING, false);
        return finishEdit();
    }
    if (!braces_.typeOver(character)) {
        insert();
        braces_.complete(character);
    }
    finishEdit();
    app().attempt([&] { OnCharAdded(character); });
}

// Whether what stands below may be the block of the code that ends here. In C, and in scripts, a "{" may still come
// below "if (a)". A comment behind the code may go on below, at its own column, which is deeper than a block.
bool CSourceEditCtrlBase::mayOpenBlock(int position, int below) {
    const char last = GetCharAt(position);
    const bool isBasic =
        kindOfCharacterAt(position) == TextKind::code && codeLanguageOf(language_->kind) == EKvLang_Basic;
    if (last != '{' && last != ':' && !isBasic) return false;
    const int indentation = GetLineIndentation(below);
    if (indentation <= GetLineIndentation(LineFromPosition(position)) + GetTabWidth()) return true;
    int comment = position + 1;
    while (GetCharAt(comment) == ' ' || GetCharAt(comment) == '\t')
        ++comment;
    return !isInComment(comment) || !isInComment(GetLineIndentPosition(below)) ||
           send(SCI_GETCOLUMN, comment) != indentation;
}

// Enter before a line's text only moves the line down, with its marks. Within "{}" it makes a block.
void CSourceEditCtrlBase::breakLine() {
    const UndoGroup oneStep(*this);
    const int caret = GetCurrentPos(), start = PositionFromLine(GetCurrentLine());
    if (!hasSelection() && caret > start && caret == GetLineIndentPosition(GetCurrentLine()) &&
        !isBlank(GetCurrentLine())) {
        const std::string emptyLine = GetText({start, caret}) + std::string(lineEnd());
        InsertText(start, emptyLine);
        return MoveCaret(caret + int(emptyLine.size()));
    }
    const int opener = !hasSelection() && GetCharAt(caret) == '}' ? codeBefore(caret) : -1;
    const bool isInBraces = opener >= start && GetCharAt(opener) == '{';
    if (isInBraces)
        InsertText(caret, std::string(lineEnd()) + GetText({start, GetLineIndentPosition(GetCurrentLine())}));
    send(SCI_NEWLINE);
    const int line = GetCurrentLine();
    if (rangeOfLine(line - 1).length() == 0) return;
    int indentation = GetLineIndentation(line - 1) + (isInBraces ? GetTabWidth() : 0);
    if (isBlank(line) && !isBlank(line + 1) && mayOpenBlock(codeBefore(PositionFromLine(line)), line + 1))
        indentation = std::max(indentation, GetLineIndentation(line + 1));
    send(SCI_SETLINEINDENTATION, line, indentation);
    MoveCaret(GetLineIndentPosition(line));
}

void CSourceEditCtrlBase::endComposing() {
    // While the project is built or runs, this would ask whether to end that.
    if (composed_.isEmpty() || (!isEmbedded() && !isAtRest(app().session.state()))) return;
    const QString ended = std::exchange(composed_, {});
    QGuiApplication::inputMethod()->commit(); // ibus
    QGuiApplication::inputMethod()->reset();  // fcitx5 only commits here
    ended_ = ended;
}

void CSourceEditCtrlBase::inputMethodEvent(QInputMethodEvent* event) {
    if (isSource() && event->commitString() == QChar(QChar::Nbsp)) event->setCommitString(" ");
    const QByteArray committed = event->commitString().toUtf8();
    const bool isComposing = !event->preeditString().isEmpty();
    if (isComposing || !committed.isEmpty()) {
        const bool isRepeated = std::exchange(ended_, {}) == event->commitString();
        if (isRepeated && !isComposing) return; // ibus commits Korean once more
    }
    if ((isComposing || !committed.isEmpty() || event->replacementLength()) && !CanEdit()) return;
    composed_ = event->preeditString();
    // Takes away what was being composed, so that a closer is found at the caret.
    if (!committed.isEmpty() && !isComposing) {
        QInputMethodEvent nothing;
        CScintillaCtrl::inputMethodEvent(&nothing);
        return type(committed.size() == 1 ? committed.back() : '\0', [&] { CScintillaCtrl::inputMethodEvent(event); });
    }
    CScintillaCtrl::inputMethodEvent(event);
    finishEdit();
}

// With Ctrl, the component would select all the text from the last plain click to here.
void CSourceEditCtrlBase::mouseDoubleClickEvent(QMouseEvent* event) {
    isSelecting_ |= event->button() == Qt::LeftButton;
    if (event->button() == Qt::LeftButton && event->modifiers() == Qt::ControlModifier) {
        QMouseEvent plain(QEvent::MouseButtonPress, event->position(), event->globalPosition(), Qt::LeftButton, {}, {});
        CScintillaCtrl::mousePressEvent(&plain);
        CScintillaCtrl::mouseReleaseEvent(&plain);
    }
    CScintillaCtrl::mouseDoubleClickEvent(event);
}

}
