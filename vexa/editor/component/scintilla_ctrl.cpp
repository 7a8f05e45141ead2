#include "vexa/editor/component/scintilla_ctrl.h"

#include "common/look/look.h"
#include "vexa/editor/component/accessible_text.h"
#include "vexa/editor/text/words.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QKeyEvent>
#include <QTextLayout>
#include <algorithm>
#include <cstring>
#include <dlfcn.h>

// Stands before Qt's own for the editing component, which takes where the caret is behind a text for the text's width.
// Behind Hebrew and Arabic that is at the left, and what follows was drawn over them. Before a tab it is at the right.
void QTextLayout::beginLayout() {
    using Original = void (*)(QTextLayout*);
    static const auto original = reinterpret_cast<Original>(dlsym(RTLD_NEXT, "_ZN11QTextLayout11beginLayoutEv"));
    const QString letters = text();
    const bool hasLeftward = std::ranges::any_of(
        letters, [](QChar letter) { return letter.direction() == QChar::DirR || letter.direction() == QChar::DirAL; });
    Dl_info caller;
    if (hasLeftward && dladdr(__builtin_return_address(0), &caller) && strstr(caller.dli_fname, "libqscintilla2")) {
        QTextOption rightward;
        rightward.setTextDirection(Qt::LeftToRight);
        setTextOption(rightward);
        setText(letters + '\t');
    }
    original(this);
}

namespace vexa {

// The Insert key switches all editors.
static bool isOvertyping = false;

CScintillaCtrl::CScintillaCtrl(QWidget* parent) : QsciScintillaBase(parent) {
    setFrameShape(NoFrame);
    send(SCI_SETCODEPAGE, SC_CP_UTF8);
    send(SCI_SETMODEVENTMASK, 0);
    send(SCI_SETBUFFEREDDRAW, false); // Qt has a buffer of its own
    send(SCI_SETLAYOUTCACHE, SC_CACHE_PAGE);
    send(SCI_SETSCROLLWIDTH, 1);
    send(SCI_SETSCROLLWIDTHTRACKING, true);
    send(SCI_USEPOPUP, false);
    send(SCI_SETSELFORE, false);
    send(SCI_SETSELBACK, true, look::colours::selection);
    for (int margin = 0; margin < ask(SCI_GETMARGINS); ++margin)
        send(SCI_SETMARGINWIDTHN, margin, 0);
    QAccessible::installFactory(answerReaders); // the last one is asked first, before the component's own
    // The component tells readers where the caret goes only while its own answers are in use.
    connect(this, &QsciScintillaBase::SCN_UPDATEUI, this, [this, last = -1]() mutable {
        if (!QAccessible::isActive() || GetCurrentPos() == last) return;
        last = GetCurrentPos();
        QAccessibleTextCursorEvent moved(this, int(send(SCI_COUNTCHARACTERS, 0, last)));
        QAccessible::updateAccessibility(&moved);
    });
}

std::string_view CScintillaCtrl::textView() const {
    return {reinterpret_cast<const char*>(send(SCI_GETCHARACTERPOINTER)), size_t(GetLength())};
}

std::string CScintillaCtrl::GetText(TextRange range) const {
    range = {std::max(range.start, 0), std::min(range.end, GetLength())};
    if (range.length() <= 0) return {};
    return {reinterpret_cast<const char*>(send(SCI_GETRANGEPOINTER, range.start, range.length())),
            size_t(range.length())};
}

void CScintillaCtrl::SetText(std::string_view text) {
    ReplaceRange({0, GetLength()}, text);
    MoveCaret(0);
    fitScrollWidth();
}

void CScintillaCtrl::ReplaceRange(TextRange range, std::string_view text) {
    const Writable forNow(*this);
    send(SCI_SETTARGETRANGE, range.start, range.end);
    send(SCI_REPLACETARGET, long(text.size()), text.empty() ? "" : text.data());
}

int CScintillaCtrl::PositionFromLine(int line) const {
    return ask(SCI_POSITIONFROMLINE, std::clamp(line, 0, GetLineCount()));
}

void CScintillaCtrl::SetSel(int anchor, int caret) {
    const auto betweenCharacters = [this](int position) {
        return position > 0 ? ask(SCI_POSITIONAFTER, ask(SCI_POSITIONBEFORE, std::min(position, GetLength()))) : 0;
    };
    send(SCI_SETSEL, betweenCharacters(anchor), betweenCharacters(caret));
    send(SCI_CHOOSECARETX); // Up and Down start from here
}

// A column without width selects nothing.
bool CScintillaCtrl::SelectionSpansLines() const {
    return hasSelection() && LineFromPosition(GetAnchor()) != GetCurrentLine();
}

std::string CScintillaCtrl::WordAtCaret() const {
    const std::string line = GetLine(GetCurrentLine());
    const TextRange word = wordAround(line, GetCaretColumn());
    return line.substr(size_t(word.start), size_t(word.length()));
}

std::string CScintillaCtrl::selectionOrWord() const {
    if (hasSelection() && !SelectionSpansLines()) return GetSelText();
    const std::string dotted = DottedWordAt(GetLine(GetCurrentLine()), GetCaretColumn()), word = WordAtCaret();
    return dotted.find(word) != dotted.npos ? dotted : word;
}

void CScintillaCtrl::scrollToLine(int firstLine) {
    send(SCI_SETXOFFSET, 0);
    const bool isThere = firstLine < GetLineCount(); // or the text has become shorter
    if (isThere) send(SCI_SETFIRSTVISIBLELINE, std::max(firstLine, 0));
}

// By counting columns, which is exact where all characters are equally wide. The component widens it for any other line
// that it paints.
void CScintillaCtrl::fitScrollWidth() {
    const long tab = std::max(GetTabWidth(), 1);
    long longest = 0, column = 0;
    for (const char byte : textView()) {
        if (byte == '\n' || byte == '\r')
            column = 0;
        else if (byte == '\t')
            column += tab - column % tab;
        else if ((byte & 0xC0) != 0x80)
            ++column;
        longest = std::max(longest, column);
    }
    const std::string hundred(100, '0');
    const long width = (longest + 1) * send(SCI_TEXTWIDTH, STYLE_DEFAULT, hundred.c_str()) / 100;
    send(SCI_SETSCROLLWIDTH, std::clamp<long>(width, 1, INT_MAX / 2));
}

void CScintillaCtrl::AllowZoom(bool isAllowed) {
    isZoomAllowed_ = isAllowed;
    send(SCI_SETZOOM, 0);
}

QPoint CScintillaCtrl::PointFromPosition(int position) const {
    return {int(send(SCI_POINTXFROMPOSITION, 0, position)), int(send(SCI_POINTYFROMPOSITION, 0, position))};
}

int CScintillaCtrl::PositionFromPointClose(QPoint point) const {
    return int(send(SCI_POSITIONFROMPOINTCLOSE, point.x(), point.y()));
}

void CScintillaCtrl::SetStyling(TextRange range, int style) {
    send(SCI_STARTSTYLING, range.start);
    send(SCI_SETSTYLING, range.length(), style);
}

void CScintillaCtrl::setStyleFont(int style, const QFont& font) {
    send(SCI_STYLESETFONT, style, font.family().toUtf8().constData());
    send(SCI_STYLESETSIZE, style, QFontInfo(font).pointSize());
}

// Lines that were joined have the markers of both.
void CScintillaCtrl::MarkerDelete(int line, int marker) {
    while (HasMarker(line, marker))
        send(SCI_MARKERDELETE, line, marker);
}

std::vector<int> CScintillaCtrl::markedLines(int marker) const {
    std::vector<int> lines;
    for (long line = 0; (line = send(SCI_MARKERNEXT, line, 1L << marker)) >= 0; ++line)
        lines.push_back(int(line));
    return lines;
}

void CScintillaCtrl::DefineMarkerImage(int marker, const QImage& image) {
    send(SCI_RGBAIMAGESETWIDTH, image.width());
    send(SCI_RGBAIMAGESETHEIGHT, image.height());
    send(SCI_RGBAIMAGESETSCALE, qRound(image.devicePixelRatio() * 100));
    SendScintilla(SCI_MARKERDEFINERGBAIMAGE, static_cast<unsigned long>(marker), image);
}

void CScintillaCtrl::IndicatorFillRange(int indicator, TextRange range) {
    send(SCI_SETINDICATORCURRENT, indicator);
    send(SCI_INDICATORFILLRANGE, range.start, std::min(range.end, GetLength()) - range.start);
}

void CScintillaCtrl::IndicatorClear(int indicator) {
    send(SCI_SETINDICATORCURRENT, indicator);
    send(SCI_INDICATORCLEARRANGE, 0, GetLength());
}

void CScintillaCtrl::focusInEvent(QFocusEvent* event) {
    send(SCI_SETOVERTYPE, isOvertyping);
    QsciScintillaBase::focusInEvent(event);
}

void CScintillaCtrl::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    if (event->modifiers() & Qt::ControlModifier && (key == Qt::Key_Plus || key == Qt::Key_Minus)) {
        if (isZoomAllowed_) send(key == Qt::Key_Plus ? SCI_ZOOMIN : SCI_ZOOMOUT);
        return;
    }
    // The component takes a character beyond U+FFFF only from an input method.
    if (!event->text().isEmpty() && event->text().front().isSurrogate()) {
        QInputMethodEvent composed;
        composed.setCommitString(event->text());
        return QsciScintillaBase::inputMethodEvent(&composed);
    }
    QsciScintillaBase::keyPressEvent(event);
    if (key != Qt::Key_Insert) return;
    isOvertyping = send(SCI_GETOVERTYPE);
    app().frame().status().setOverwrite(isOvertyping);
}

void CScintillaCtrl::wheelEvent(QWheelEvent* event) {
    if (!(event->modifiers() & Qt::ControlModifier)) return QsciScintillaBase::wheelEvent(event);
    event->accept();
    if (!isZoomAllowed_) return;
    constexpr int notch = QWheelEvent::DefaultDeltasPerStep;
    for (wheelAngle_ += event->angleDelta().y(); std::abs(wheelAngle_) >= notch;) {
        send(wheelAngle_ > 0 ? SCI_ZOOMIN : SCI_ZOOMOUT);
        wheelAngle_ += wheelAngle_ > 0 ? -notch : notch;
    }
}

void CScintillaCtrl::contextMenuEvent(QContextMenuEvent* event) { event->ignore(); }

}
