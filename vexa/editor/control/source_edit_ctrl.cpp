#include "vexa/editor/control/source_edit_ctrl.h"

#include "system/properties.h"
#include "vexa/editor/assistance/snippets.h"
#include "vexa/editor/call_tree/call_tree.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/text/indentation.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QKeyEvent>
#include <QScrollBar>

namespace vexa {

static bool isSwitchedOn(const CodeAssistSettings& settings, EKvCodeAssist kind) {
    return kind == EKvCodeAssist_QuickInfo     ? settings.QuickInfo
           : kind == EKvCodeAssist_ArgumentTip ? settings.ArgumentHint
                                               : settings.AutoComplete;
}

CSourceEditCtrl::CSourceEditCtrl(const LanguageDefinition& language, IPlixItem* item)
    : CSourceEditCtrlBase(&language, item ? Place::view : Place::embedded), item_(item),
      settings_(assistanceFor(language)) {
    connectParts();
    if (!isEmbedded()) addCommands();

    connect(this, &QsciScintillaBase::SCN_UPDATEUI, this, [this] { app().attempt([this] { noteUpdate(); }); });
    edited.listen(listening_, [this](int) {
        tips_.cancelQuickInfo();
        link_.clear();
    });
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()})
        connect(bar, &QScrollBar::actionTriggered, this, &CSourceEditCtrl::dismissAll);
    app().frame().moved.listen(listening_, [this] { dismissAll(); });
    app().session.machineChanged.listen(listening_, [this] { tips_.cancelQuickInfo(); }); // its value is old
}

void CSourceEditCtrl::connectParts() {
    questions_.onQuickInfo = [this](IKvQuickInfo* answer, LONG flags) { ShowQuickInfo(answer, flags); };
    questions_.onArgumentTip = [this](IKvArgumentTip* answer, LONG flags) {
        tips_.ShowArgumentTip(completion_.isOpen() ? nullptr : answer, flags & ask::byCommand);
    };
    questions_.onCompletion = [this](IKvAutoComplete* answer, LONG flags) {
        completion_.ShowAutoComplete(answer, flags);
        if (completion_.isOpen()) tips_.cancelAll();
    };
    completion_.onCallOpened = [this] { RequestCodeAssist(EKvCodeAssist_ArgumentTip); };
}

// The caret's way here is no reason to cancel this question.
void CSourceEditCtrl::RequestCodeAssist(EKvCodeAssist kind, LONG flags) {
    if (!isSwitchedOn(settings_, kind)) return;
    if (kind == EKvCodeAssist_AutoComplete)
        completion_.expectAnswer(flags);
    else
        seen_ = now();
    questions_.send(kind, GetCurrentPos(), flags);
}

void CSourceEditCtrl::ShowQuickInfo(IKvQuickInfo* answer, LONG flags) {
    if (GetCallTree().isVisible()) return;
    if (answer && isControlHeld_ && !(flags & ask::byCommand))
        link_.set(com::get(*answer, &IKvQuickInfo::get_SrcItem).get(), questions_.rangeOf(*answer));
    if (!(flags & ask::forLink) && !completion_.isOpen()) tips_.ShowQuickInfo(answer, flags & ask::byCommand);
}

void CSourceEditCtrl::dismissAll() {
    questions_.cancel(EKvCodeAssist_AutoComplete);
    completion_.close();
    tips_.cancelAll();
    link_.clear();
}

// An argument tip follows the typing, and goes when only the caret moves.
void CSourceEditCtrl::noteUpdate() {
    completion_.followCaret();
    const Seen before = std::exchange(seen_, now());
    if (before.version == seen_.version && before != seen_)
        tips_.cancelAll();
    else if (before != seen_ && tips_.showsArguments())
        RequestCodeAssist(EKvCodeAssist_ArgumentTip);
}

bool CSourceEditCtrl::PreTranslateKey(QKeyEvent& event) {
    completion_.followCaret(); // which may have moved since the last paint
    if (completion_.isOpen() && completion_.popup().PreTranslateKey(event)) return true;
    switch (event.key()) {
    case Qt::Key_Escape: {
        const bool wasCompleting = completion_.isOpen();
        dismissAll();
        return wasCompleting;
    }
    case Qt::Key_Return:
    case Qt::Key_Enter: return !(event.modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier)) && InsertSnippet();
    case Qt::Key_Control:
        isControlHeld_ = true;
        if (!event.isAutoRepeat()) askForLink();
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: dismissAll();
    }
    return false;
}

void CSourceEditCtrl::OnCharAdded(char character) {
    if (std::string_view("(, \t\".<=>").find(character) != std::string_view::npos && !isInComment(GetCurrentPos() - 1))
        RequestCodeAssist(EKvCodeAssist_AutoComplete, ask::alwaysList);
    if (character == '(' || character == ',' || character == ')') RequestCodeAssist(EKvCodeAssist_ArgumentTip);
}

bool CSourceEditCtrl::InsertSnippet() {
    const int start = GetCurrentPos(), line = GetCurrentLine();
    if (!settings_.Snippets || hasSelection() || start <= GetLineIndentPosition(line)) return false;
    const Seen asked = now();
    const Ref<IKvSnippet> answer = questions_.snippetAt(start);
    if (now() != asked) return InsertSnippet(); // a completion came during the wait
    if (!answer) return false;
    const std::string pattern = com::get(*answer, &IKvSnippet::get_Snippet);
    if (isInComment(start - 1) && !mayFollowComment(pattern)) return false;
    int rest = start;
    while (GetCharAt(rest) == ' ' || GetCharAt(rest) == '\t')
        ++rest;
    const char* below = rest < GetLineEndPosition(line) ? "\n" : ""; // the block, where the rest of the line goes
    const Snippet snippet =
        expandSnippet(pattern + below, lineEnd(), indentationOf(GetLineIndentation(line), GetTabWidth()));
    const bool isInserted = edit([&] {
        ReplaceRange({start, rest}, snippet.text);
        MoveCaret(start + int(snippet.text.size())); // brings the block's end into view
        MoveCaret(start + snippet.caret);
    });
    if (const size_t opener = snippet.text.find('{'); isInserted && opener != snippet.text.npos)
        braces_.watchBlock({start + int(opener), start + int(snippet.text.rfind('}')) + 1}, '{');
    else if (isInserted)
        braces_.watchEnding({start + snippet.caret, start + int(snippet.text.find_last_not_of(" \t\r\n")) + 1});
    // Who types on before the list comes doesn't want the word ended for them.
    if (isInserted && snippet.opensCompletion) RequestCodeAssist(EKvCodeAssist_AutoComplete, ask::alwaysList);
    return true;
}

// Behind "If a Then 'note" the block begins on the next line. But nothing is written into a comment.
bool CSourceEditCtrl::mayFollowComment(std::string_view snippet) {
    const int caret = GetCurrentPos();
    const bool hasEnded = kindOfCharacterAt(caret - 1) == TextKind::lineComment
                              ? caret == GetLineEndPosition(GetCurrentLine())
                              : GetText({caret - 2, caret}) == "*/";
    return hasEnded && snippet.starts_with('\n');
}

// Since the mouse last moved, the text below it may have been scrolled or changed.
void CSourceEditCtrl::askForLink() {
    const int position = mouse_ ? PositionFromPointClose(*mouse_) : -1;
    if (position >= 0 && settings_.QuickInfo && !isEmbedded())
        questions_.send(EKvCodeAssist_QuickInfo, position, ask::forLink);
}

void CSourceEditCtrl::keyReleaseEvent(QKeyEvent* event) {
    CSourceEditCtrlBase::keyReleaseEvent(event);
    if (event->key() != Qt::Key_Control) return;
    isControlHeld_ = false;
    link_.clear();
}

void CSourceEditCtrl::mouseMoveEvent(QMouseEvent* event) {
    CSourceEditCtrlBase::mouseMoveEvent(event);
    isControlHeld_ = event->modifiers() & Qt::ControlModifier;
    if (!isControlHeld_) link_.clear();
    mouse_ = event->position().toPoint();
    const int position = PositionFromPointClose(*mouse_);
    if (event->buttons()) // who selects wants no tips
        link_.keepOnlyAt(position);
    else
        app().attempt([&] { hover(position); });
}

void CSourceEditCtrl::hover(int position) {
    if (std::exchange(hovered_, position) == position) return;
    link_.keepOnlyAt(position);
    if (completion_.isOpen() || tips_.outlastsMouse()) return;
    tips_.cancelQuickInfo();
    if (position >= 0 && settings_.QuickInfo) questions_.send(EKvCodeAssist_QuickInfo, position, 0);
}

void CSourceEditCtrl::mouseReleaseEvent(QMouseEvent* event) {
    link_.keepOnlyAt(PositionFromPointClose(event->position().toPoint()));
    CSourceEditCtrlBase::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton) app().attempt([this] { link_.follow(); });
}

void CSourceEditCtrl::wheelEvent(QWheelEvent* event) {
    if (completion_.isOpen()) {
        completion_.popup().scrollBy(*event);
        return event->accept();
    }
    dismissAll();
    CSourceEditCtrlBase::wheelEvent(event);
}

void CSourceEditCtrl::focusOutEvent(QFocusEvent* event) {
    CSourceEditCtrlBase::focusOutEvent(event);
    isControlHeld_ = false;
    dismissAll();
}

bool CSourceEditCtrl::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::Leave) {
        mouse_.reset();
        hover(-1);
    }
    if (event->type() == QEvent::Resize || event->type() == QEvent::Hide) dismissAll();
    return CSourceEditCtrlBase::viewportEvent(event);
}

}
