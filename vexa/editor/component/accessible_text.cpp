#include "vexa/editor/component/accessible_text.h"

#include "vexa/editor/component/scintilla_ctrl.h"

#include <QAccessibleWidget>

namespace vexa {

namespace {

// Offsets count characters, as the desktop does, and positions bytes. About the word at the end of a text Qt's own
// answer never ends.
class AccessibleText : public QAccessibleWidget,
                       public QAccessibleTextInterface,
                       public QAccessibleEditableTextInterface {
public:
    explicit AccessibleText(CScintillaCtrl& editor)
        : QAccessibleWidget(&editor, QAccessible::EditableText), editor_(editor) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
        if (type == QAccessible::EditableTextInterface) return static_cast<QAccessibleEditableTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.multiLine = state.selectableText = true;
        state.readOnly = editor_.GetReadOnly();
        state.editable = !state.readOnly;
        return state;
    }

    QString text(int start, int end) const override { return read({position(start), position(end)}); }
    QString textAtOffset(int at, QAccessible::TextBoundaryType type, int* start, int* end) const override {
        return tell(around(position(at), type), start, end);
    }
    QString textBeforeOffset(int at, QAccessible::TextBoundaryType type, int* start, int* end) const override {
        const int last = around(position(at), type).start;
        return tell(last ? around(ask(QsciScintillaBase::SCI_POSITIONBEFORE, last), type) : TextRange{}, start, end);
    }
    QString textAfterOffset(int at, QAccessible::TextBoundaryType type, int* start, int* end) const override {
        const int next = around(position(at), type).end;
        return tell(next < editor_.GetLength() ? around(next, type) : TextRange{next, next}, start, end);
    }
    int characterCount() const override { return offset(editor_.GetLength()); }
    int cursorPosition() const override { return offset(editor_.GetCurrentPos()); }
    void setCursorPosition(int caret) override { editor_.MoveCaret(position(caret)); }
    int selectionCount() const override { return editor_.hasSelection(); }
    void selection(int, int* start, int* end) const override { tell(editor_.selection(), start, end); }
    void setSelection(int, int start, int end) override { editor_.SetSel(position(start), position(end)); }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { editor_.MoveCaret(editor_.GetCurrentPos()); }
    void scrollToSubstring(int start, int end) override {
        editor_.send(QsciScintillaBase::SCI_SCROLLRANGE, position(end), position(start));
    }
    QString attributes(int at, int* start, int* end) const override {
        const int here = position(at), style = editor_.GetStyleAt(here);
        TextRange alike{here, here};
        while (alike.start > 0 && editor_.GetStyleAt(alike.start - 1) == style)
            --alike.start;
        while (alike.end < editor_.GetLength() && editor_.GetStyleAt(alike.end) == style)
            ++alike.end;
        tell(alike, start, end);
        const auto colour = [&](unsigned message) {
            const int value = ask(message, style);
            return QString("rgb(%1,%2,%3)").arg(value & 0xFF).arg(value >> 8 & 0xFF).arg(value >> 16 & 0xFF);
        };
        return QString("color:%1;background-color:%2;font-size:%3pt;font-weight:%4")
            .arg(colour(QsciScintillaBase::SCI_STYLEGETFORE), colour(QsciScintillaBase::SCI_STYLEGETBACK))
            .arg(ask(QsciScintillaBase::SCI_STYLEGETSIZE, style))
            .arg(ask(QsciScintillaBase::SCI_STYLEGETBOLD, style) ? "bold" : "normal");
    }

    QRect characterRect(int character) const override {
        const int start = position(character);
        const QPoint corner = editor_.PointFromPosition(start);
        const int width = editor_.PointFromPosition(positionAfter(start)).x() - corner.x();
        return {editor_.viewport()->mapToGlobal(corner), QSize(std::max(width, 1), editor_.TextHeight())};
    }
    int offsetAtPoint(const QPoint& point) const override {
        const int position = editor_.PositionFromPointClose(editor_.viewport()->mapFromGlobal(point));
        return position < 0 ? -1 : offset(position);
    }

    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void insertText(int at, const QString& text) override {
        editor_.send(QsciScintillaBase::SCI_INSERTTEXT, position(at), text.toUtf8().constData());
    }
    void replaceText(int start, int end, const QString& text) override {
        setSelection(0, start, end);
        editor_.send(QsciScintillaBase::SCI_REPLACESEL, 0, text.toUtf8().constData());
    }

private:
    int ask(unsigned message, int argument) const { return int(editor_.send(message, argument)); }
    int positionAfter(int position) const { return ask(QsciScintillaBase::SCI_POSITIONAFTER, position); }
    TextRange around(int position, QAccessible::TextBoundaryType type) const {
        const int next = positionAfter(position), line = editor_.LineFromPosition(position);
        if (type == QAccessible::NoBoundary) return {0, editor_.GetLength()};
        if (type == QAccessible::CharBoundary) return {position, next};
        if (type != QAccessible::WordBoundary)
            return {editor_.PositionFromLine(line), editor_.PositionFromLine(line + 1)};
        return {ask(QsciScintillaBase::SCI_WORDSTARTPOSITION, next),
                ask(QsciScintillaBase::SCI_WORDENDPOSITION, position)};
    }
    QString tell(TextRange range, int* start, int* end) const {
        *start = offset(range.start);
        *end = offset(range.end);
        return read(range);
    }
    QString read(TextRange range) const { return QString::fromStdString(editor_.GetText(range)); }
    int offset(int position) const { return int(editor_.send(QsciScintillaBase::SCI_COUNTCHARACTERS, 0, position)); }
    // -1 and what is behind the text stand for its end.
    int position(int offset) const {
        const int found = int(editor_.send(QsciScintillaBase::SCI_POSITIONRELATIVE, 0, offset));
        return found == 0 && offset != 0 ? editor_.GetLength() : found;
    }

    CScintillaCtrl& editor_;
};

}

QAccessibleInterface* answerReaders(const QString& className, QObject* object) {
    auto* editor = className == "QsciScintillaBase" ? dynamic_cast<CScintillaCtrl*>(object) : nullptr;
    return editor ? new AccessibleText(*editor) : nullptr;
}

}
