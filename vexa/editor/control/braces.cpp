#include "vexa/editor/control/braces.h"

#include "interfaces/colra.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/view_settings.h"

namespace vexa {

using Editor = CSourceEditCtrlBase;

static bool isOneOf(char character, std::string_view set) { return set.find(character) != set.npos; }
static bool isSpace(char character) { return isOneOf(character, " \t\r\n\v\f"); }

void Braces::watchEditor() {
    editor_.changing.listen(listening_, [this](const Editor::Change& change) {
        const auto [start, end] = change.range;
        const auto isDeleted = [&](int position) { return !change.isInsertion && position >= start && position < end; };
        std::erase_if(pairs_, [&](Pair pair) { return isDeleted(pair.opener) || isDeleted(pair.closer); });
        for (Pair& pair : pairs_)
            for (int* position : {&pair.opener, &pair.closer})
                if (*position >= start) *position += change.isInsertion ? end - start : start - end;
    });
    // The search for a partner can be long, so the key is painted first.
    highlightTimer_.setSingleShot(true);
    highlightTimer_.callOnTimeout([this] {
        forgetPairsLeft();
        highlight();
    });
    QObject::connect(&editor_, &Editor::SCN_UPDATEUI, &highlightTimer_, [this](int what) {
        if (what & (Editor::SC_UPDATE_CONTENT | Editor::SC_UPDATE_SELECTION)) highlightTimer_.start(0);
    });
}

bool Braces::typeOver(char character) {
    forgetPairsLeft();
    const int caret = editor_.GetCurrentPos();
    if (pairs_.empty() || pairs_.back().closer != caret || editor_.GetCharAt(caret) != character ||
        editor_.hasSelection())
        return false;
    editor_.MoveCaret(caret + 1);
    forgetPairsLeft();
    return true;
}

void Braces::complete(char character) {
    if (!isOneOf(character, "\"([{") || !GetSourceViewSettings().BraceCompletion) return;
    const int position = editor_.GetCurrentPos() - 1;
    if (editor_.GetCharAt(position) != character || isInComment(position)) return;
    if (character == '"') return completeQuote(position);

    const char next = editor_.GetCharAt(position + 1);
    const bool isFree = position + 1 == editor_.GetLength() || isSpace(next);
    if (character == '{') {
        if (isFree) completeBlock(position);
    } else if (isFree || isOneOf(next, ")]}")) {
        close(position, character == '(' ? ")" : "]");
    }
}

void Braces::completeQuote(int position) {
    const std::string before = editor_.GetText({editor_.PositionFromLine(editor_.GetCurrentLine()), position});
    const bool endsString = std::ranges::count(before, '"') % 2;
    const char next = editor_.GetCharAt(position + 1);
    if (!endsString && (isSpace(next) || next == ')')) close(position, "\"");
}

// Alone on its line it becomes three lines.
void Braces::completeBlock(int position) {
    const int line = editor_.GetCurrentLine();
    const TextRange whole = editor_.rangeOfLine(line);
    if (editor_.isEmbedded() || editor_.GetLineIndentPosition(line) != position ||
        !std::ranges::all_of(editor_.GetText({position + 1, whole.end}), isSpace))
        return close(position, "}");
    const std::string newLine = std::string(editor_.lineEnd()) + editor_.GetText({whole.start, position});
    close(position, newLine + "\t" + newLine + "}");
    editor_.MoveCaret(editor_.GetLineEndPosition(line + 1));
}

void Braces::close(int position, const std::string& closing) {
    editor_.InsertText(position + 1, closing);
    pairs_.push_back({position, position + int(closing.size())});
    markCloser();
}

void Braces::forgetPairsLeft() {
    const int caret = editor_.GetCurrentPos();
    const auto isLeft = [caret](Pair pair) { return caret <= pair.opener || caret > pair.closer; };
    if (std::erase_if(pairs_, isLeft) || (isCloserMarked_ && pairs_.empty())) markCloser();
}

void Braces::markCloser() {
    editor_.IndicatorClear(indicator::closer);
    isCloserMarked_ = !pairs_.empty();
    if (isCloserMarked_)
        editor_.IndicatorFillRange(indicator::closer, {pairs_.back().closer, pairs_.back().closer + 1});
}

void Braces::highlight() {
    constexpr int none = -1;
    const auto isBrace = [this](int position) { return isOneOf(editor_.GetCharAt(position), "()[]{}"); };
    const int caret = editor_.GetCurrentPos();
    const int brace = isBrace(caret - 1) ? caret - 1 : isBrace(caret) ? caret : none;
    if (brace == none || isInComment(caret) || isInComment(brace)) {
        editor_.send(Editor::SCI_BRACEHIGHLIGHT, none, none);
    } else if (const long partner = editor_.send(Editor::SCI_BRACEMATCH, brace); partner == none) {
        editor_.send(Editor::SCI_BRACEBADLIGHT, brace);
    } else {
        editor_.send(Editor::SCI_BRACEHIGHLIGHT, brace, partner);
    }
}

bool Braces::isInComment(int position) const {
    editor_.styleUpTo(position + 1);
    const int style = editor_.GetStyleAt(position);
    return style == colra::c_style::lineComment || style == colra::c_style::blockComment ||
           style == colra::basic_style::comment || style == colra::html_style::basicComment;
}

}
