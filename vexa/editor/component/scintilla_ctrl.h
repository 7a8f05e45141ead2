#pragma once
// The editing component, as every pane of text uses it. Text is UTF-8 and may hold any byte. Positions and columns
// count bytes; they and lines count from 0.

#include "vexa/editor/text/text_range.h"

#include <Qsci/qsciscintillabase.h>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

class CScintillaCtrl : public QsciScintillaBase {
public:
    explicit CScintillaCtrl(QWidget* parent = nullptr); // without margins; it reports no changes of its text

    // For settings that are made once, and have no method below. Takes numbers, pointers and colours.
    template <class First = int, class Second = int>
    long send(unsigned message, const First& first = {}, const Second& second = {}) const {
        return SendScintilla(message, static_cast<unsigned long>(parameter(first)), parameter(second));
    }

    int GetLength() const { return ask(SCI_GETLENGTH); }
    bool IsEmpty() const { return GetLength() == 0; }
    char GetCharAt(int position) const { return char(ask(SCI_GETCHARAT, position)); } // 0 outside the text
    std::string_view textView() const;                                                // until the text changes
    std::string GetText() const { return std::string(textView()); }
    std::string GetText(TextRange range) const;
    std::string GetLine(int line) const { return GetText(rangeOfLine(line)); } // without its line end
    std::string GetSelText() const { return GetText(selection()); }

    // These four change a read-only text too, which stays read-only.
    void SetText(std::string_view text);
    void ReplaceRange(TextRange range, std::string_view text);
    void InsertText(int position, std::string_view text) { ReplaceRange({position, position}, text); }
    void DeleteRange(TextRange range) { ReplaceRange(range, {}); }

    bool GetReadOnly() const { return ask(SCI_GETREADONLY); }
    void SetReadOnly(bool isReadOnly) { send(SCI_SETREADONLY, isReadOnly); }

    int GetLineCount() const { return ask(SCI_GETLINECOUNT); }
    int LineFromPosition(int position) const { return ask(SCI_LINEFROMPOSITION, position); }
    int PositionFromLine(int line) const; // the text's length behind the last line
    int GetLineEndPosition(int line) const { return ask(SCI_GETLINEENDPOSITION, line); }
    TextRange rangeOfLine(int line) const { return {PositionFromLine(line), GetLineEndPosition(line)}; }
    int GetLineIndentation(int line) const { return ask(SCI_GETLINEINDENTATION, line); } // in blanks
    int GetLineIndentPosition(int line) const { return ask(SCI_GETLINEINDENTPOSITION, line); }
    bool isBlank(int line) const { return GetLineIndentPosition(line) == GetLineEndPosition(line); }
    int GetTabWidth() const { return ask(SCI_GETTABWIDTH); }

    // Once keys have deleted in a column, SCI_GETCURRENTPOS is where the caret was before.
    int GetCurrentPos() const { return ask(SCI_GETSELECTIONNCARET, ask(SCI_GETMAINSELECTION)); }
    int GetAnchor() const { return ask(SCI_GETANCHOR); }
    int GetCurrentLine() const { return LineFromPosition(GetCurrentPos()); }
    int GetCaretColumn() const { return GetCurrentPos() - PositionFromLine(GetCurrentLine()); }
    TextRange selection() const { return {ask(SCI_GETSELECTIONSTART), ask(SCI_GETSELECTIONEND)}; }
    bool hasSelection() const { return !ask(SCI_GETSELECTIONEMPTY); }
    bool SelectionSpansLines() const;
    std::string WordAtCaret() const;
    std::string selectionOrWord() const; // "ser.baudrate" is one word; a selection of several lines counts as none
    // These four scroll the caret into view.
    void SetSel(int anchor, int caret);
    void SetSel(TextRange range) { SetSel(range.start, range.end); }
    void MoveCaret(int position) { SetSel(position, position); }
    void GotoLine(int line) { send(SCI_GOTOLINE, line); }
    void SelectAll() { send(SCI_SELECTALL); }
    void Copy() { send(SCI_COPY); }

    int GetFirstVisibleLine() const { return ask(SCI_GETFIRSTVISIBLELINE); }
    int LinesOnScreen() const { return ask(SCI_LINESONSCREEN); }
    void scrollToLine(int firstLine); // and to the left edge
    void CentreLine(int line) { scrollToLine(line - LinesOnScreen() / 2); }
    void fitScrollWidth(); // to the longest line; SetText does it
    void AllowZoom(bool isAllowed);

    // Points are those of the viewport.
    int TextHeight() const { return ask(SCI_TEXTHEIGHT); }
    QPoint PointFromPosition(int position) const;
    int PositionFromPointClose(QPoint point) const; // -1 beside the text

    int GetStyleAt(int position) const { return ask(SCI_GETSTYLEAT, position); }
    void SetStyling(TextRange range, int style);
    void setStyleFont(int style, const QFont& font);

    bool HasMarker(int line, int marker) const { return send(SCI_MARKERGET, line) & 1L << marker; }
    void MarkerAdd(int line, int marker) { send(SCI_MARKERADD, line, marker); }
    void MarkerDelete(int line, int marker);
    void MarkerDeleteAll(int marker) { send(SCI_MARKERDELETEALL, marker); }
    std::vector<int> markedLines(int marker) const;
    void DefineMarkerImage(int marker, const QImage& image);

    void IndicatorFillRange(int indicator, TextRange range);
    void IndicatorClear(int indicator); // everywhere
    bool HasIndicator(int indicator, int position) const { return send(SCI_INDICATORVALUEAT, indicator, position); }

protected:
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override; // leaves it to the parent

private:
    static long parameter(long number) { return number; }
    static long parameter(const void* pointer) { return reinterpret_cast<long>(pointer); }
    static long parameter(const QColor& colour) { return colour.red() | colour.green() << 8 | colour.blue() << 16; }
    int ask(unsigned message, int argument = 0) const { return int(send(message, argument)); }

    bool isZoomAllowed_ = true;
    int wheelAngle_ = 0; // that has not made a step of the zoom yet
};

// While it lives, even a read-only editor takes changes.
class Writable {
public:
    explicit Writable(CScintillaCtrl& editor) : editor_(editor) { editor_.SetReadOnly(false); }
    ~Writable() { editor_.SetReadOnly(wasReadOnly_); }
    Writable(const Writable&) = delete;
    Writable& operator=(const Writable&) = delete;

private:
    CScintillaCtrl& editor_;
    const bool wasReadOnly_ = editor_.GetReadOnly();
};

// What happens while it lives is one step for Undo.
class UndoGroup {
public:
    explicit UndoGroup(CScintillaCtrl& editor) : editor_(editor) { editor_.send(CScintillaCtrl::SCI_BEGINUNDOACTION); }
    ~UndoGroup() { editor_.send(CScintillaCtrl::SCI_ENDUNDOACTION); }
    UndoGroup(const UndoGroup&) = delete;
    UndoGroup& operator=(const UndoGroup&) = delete;

private:
    CScintillaCtrl& editor_;
};

}
