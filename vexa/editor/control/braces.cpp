#include "vexa/editor/control/braces.h"

#include "system/text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/view_settings.h"

namespace vexa {

using Editor = CSourceEditCtrlBase;

static bool isOneOf(char character, std::string_view set) { return set.find(character) != set.npos; }
static bool isSpace(char character) { return isOneOf(character, " \t\r\n\v\f"); }
static bool isLetter(char character) { return std::isalpha(uint8_t(character)) || uint8_t(character) >= 0x80; }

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

void Braces::watchBlock(TextRange block, char habit) {
    const int closer = block.end - 1;
    if (editor_.GetCharAt(block.end) == ';') pairs_.push_back({block.start, block.end++});
    pairs_.push_back({block.start, closer});
    markCloser();
    newBlock_ = {block, habit, editor_.version(), editor_.GetCurrentPos()};
}

bool Braces::typeOver(char character) {
    forgetPairsLeft();
    const std::optional<Pair> pair = innermostPair();
    if (!pair || editor_.hasSelection()) return false;
    const int caret = editor_.GetCurrentPos(), closer = pair->closer;
    if (const NewBlock made = std::exchange(newBlock_, {});
        character == made.habit && made.version == editor_.version() && made.caret == caret) {
        if (character == '{') editor_.DeleteRange(made.block); // and it is made anew
        return character != '{';
    }
    if (editor_.GetCharAt(closer) != character) return false;
    if (character == '}' && endsBlock(*pair, caret)) {
        const int line = editor_.GetCurrentLine(), last = editor_.LineFromPosition(closer);
        const TextRange emptyLines{editor_.GetLineEndPosition(line - 1), editor_.GetLineEndPosition(last - 1)};
        editor_.DeleteRange(editor_.isBlank(line) ? emptyLines : TextRange{caret, closer});
    } else if (caret != closer || literalAround(caret).isEscaping) {
        return false;
    }
    const int typed = innermostPair()->closer;
    std::erase_if(pairs_, [&](Pair ours) { return ours.closer == typed && isEmptyBlock(ours); });
    editor_.MoveCaret(typed + 1);
    forgetPairsLeft();
    return true;
}

bool Braces::isEmptyBlock(Pair pair) const {
    return editor_.GetCharAt(pair.opener) == '{' &&
           std::ranges::all_of(editor_.GetText({pair.opener + 1, pair.closer}), isSpace);
}

// Its "}" stands below, with only white space between. An inner block may lack its own: that of an "if" which was put
// before some of the lines. The one that we have typed behind its "{" doesn't count, unless it was typed over.
bool Braces::endsBlock(Pair pair, int caret) const {
    const auto [opener, closer] = pair;
    if (!std::ranges::all_of(editor_.GetText({caret, closer}), isSpace) || literalAround(caret).quote ||
        (editor_.isInComment(caret - 1) && editor_.GetText({caret - 2, caret}) != "*/"))
        return false;
    const TextKind kind = editor_.kindOfCharacterAt(closer);
    const std::string body = editor_.GetText({opener + 1, caret});
    int open = 0;
    for (size_t at = body.find_first_of("{}"); at != body.npos; at = body.find_first_of("{}", at + 1)) {
        const int position = opener + 1 + int(at);
        const auto isLeftEmpty = [&](Pair ours) { return ours.closer == position && isEmptyBlock(ours); };
        if (editor_.kindOfCharacterAt(position) != kind || literalAround(position).quote ||
            std::ranges::any_of(pairs_, isLeftEmpty))
            continue;
        open += body[at] == '{' ? 1 : -1;
    }
    return open <= 0;
}

bool Braces::deleteEmptyPair() {
    forgetPairsLeft();
    const int caret = editor_.GetCurrentPos();
    const std::optional<Pair> pair = innermostPair();
    if (!pair || editor_.hasSelection() || pair->opener != caret - 1 || pair->closer != caret) return false;
    editor_.DeleteRange({caret - 1, caret + 1});
    return true;
}

void Braces::complete(char character) {
    if (character == '>') return leaveBlocksOpen();
    if (!isOneOf(character, "\"([{") || !GetSourceViewSettings().BraceCompletion) return;
    if (editor_.send(Editor::SCI_GETOVERTYPE)) return; // which moves nothing
    const int position = editor_.GetCurrentPos() - 1;
    if (editor_.GetCharAt(position) != character || editor_.isInComment(position) || literalAround(position).quote)
        return;
    if (character == '"') return completeQuote(position);

    const char next = editor_.GetCharAt(position + 1);
    const bool isAnew = character == '{' && next == '}'; // for the old one's partner
    const bool isFree = position + 1 == editor_.GetLength() || isSpace(next) || (isOneOf(next, ")]}") && !isAnew);
    if (character == '{') {
        const std::string rest = editor_.GetText({position + 1, editor_.GetLineEndPosition(editor_.GetCurrentLine())});
        if (isFree && !text::trim(rest).starts_with("?>")) completeBlock(position);
    } else if (isFree) {
        close(position, character == '(' ? ")" : "]");
    }
}

// Literals end with their line. Those of a page's markup and scripts go on behind the code between them; there '(' is
// one, but "don't" opens none.
auto Braces::literalAround(int position) const -> OpenLiteral {
    const bool isC = editor_.language() && codeLanguageOf(editor_.language()->kind) == EKvLang_C;
    const auto isAroundCode = [](TextKind kind) { return kind == TextKind::markup || kind == TextKind::script; };
    const bool endsAroundCode = isAroundCode(editor_.kindOfCharacterAt(position));
    const int start = editor_.PositionFromLine(editor_.LineFromPosition(position));
    const std::string text = editor_.GetText({start, position});
    OpenLiteral inCode, aroundCode;
    char previous = ' ';
    for (int at = start; at < position; ++at) {
        const TextKind kind = editor_.kindOfCharacterAt(at);
        if (kind == TextKind::lineComment || kind == TextKind::blockComment) continue;
        const char character = text[size_t(at - start)];
        const char* quotes = isC ? "\"'" : "\"`";
        if (isAroundCode(kind)) quotes = isLetter(previous) ? "\"" : "\"'`";
        const bool hasEscapes = kind == TextKind::script || (kind == TextKind::code && isC);

        OpenLiteral& literal = isAroundCode(kind) ? aroundCode : inCode;
        if (literal.isEscaping)
            literal.isEscaping = false;
        else if (!literal.quote && isOneOf(character, quotes))
            literal.quote = character;
        else if (character == literal.quote)
            literal.quote = 0;
        else
            literal.isEscaping = hasEscapes && literal.quote && character == '\\';
        previous = character;
    }
    return endsAroundCode ? aroundCode : inCode;
}

// "<? if (a) { ?>": such a block ends in a later piece of the page's code.
void Braces::leaveBlocksOpen() {
    const int caret = editor_.GetCurrentPos();
    if (!editor_.isPage() || editor_.GetText({caret - 2, caret}) != "?>") return;
    while (const std::optional<Pair> pair = innermostPair()) {
        const auto [opener, closer] = *pair;
        if (editor_.kindOfCharacterAt(opener) != TextKind::code || editor_.GetCharAt(closer) != '}' ||
            !std::ranges::all_of(editor_.GetText({caret, closer}), isSpace))
            return;
        editor_.DeleteRange({caret, closer + 1});
    }
}

void Braces::completeQuote(int position) {
    const char next = editor_.GetCharAt(position + 1);
    if (isSpace(next) || next == ')') close(position, "\"");
}

// Alone on its line it becomes three lines, unless a row of values begins.
void Braces::completeBlock(int position) {
    const int line = editor_.GetCurrentLine();
    const TextRange whole = editor_.rangeOfLine(line);
    int before = whole.start - 1;
    while (before >= 0 && (isSpace(editor_.GetCharAt(before)) || editor_.isInComment(before)))
        --before;
    if (editor_.isEmbedded() || isOneOf(editor_.GetCharAt(before), "{[,") ||
        editor_.GetLineIndentPosition(line) != position ||
        !std::ranges::all_of(editor_.GetText({position + 1, whole.end}), isSpace))
        return close(position, "}");
    const std::string newLine = std::string(editor_.lineEnd()) + editor_.GetText({whole.start, position});
    const std::string rest = newLine + "\t" + newLine + "}";
    editor_.InsertText(position + 1, rest);
    editor_.MoveCaret(editor_.GetLineEndPosition(line + 1));
    watchBlock({position, position + 1 + int(rest.size())}, '\n');
}

void Braces::close(int position, const std::string& closing) {
    editor_.InsertText(position + 1, closing);
    pairs_.push_back({position, position + int(closing.size())});
    markCloser();
}

auto Braces::innermostPair() const -> std::optional<Pair> {
    const int caret = editor_.GetCurrentPos();
    const auto isAround = [caret](Pair pair) { return pair.opener < caret && caret <= pair.closer; };
    const auto found = std::find_if(pairs_.rbegin(), pairs_.rend(), isAround);
    return found == pairs_.rend() ? std::nullopt : std::optional(*found);
}

// Who comes back into a block still finds its end there. In a page "?>" would take it away.
void Braces::forgetPairsLeft() {
    const int caret = editor_.GetCurrentPos();
    const auto isBlock = [this](Pair pair) {
        return editor_.GetCharAt(pair.opener) == '{' &&
               (editor_.LineFromPosition(pair.opener) != editor_.LineFromPosition(pair.closer) || isEmptyBlock(pair));
    };
    std::erase_if(pairs_, [&](Pair pair) {
        return (caret <= pair.opener || caret > pair.closer) && (editor_.isPage() || !isBlock(pair));
    });
    const std::optional<Pair> pair = innermostPair();
    if (pair ? !editor_.HasIndicator(indicator::closer, pair->closer) : isCloserMarked_) markCloser();
}

void Braces::markCloser() {
    editor_.IndicatorClear(indicator::closer);
    const std::optional<Pair> pair = innermostPair();
    isCloserMarked_ = pair.has_value();
    if (pair) editor_.IndicatorFillRange(indicator::closer, {pair->closer, pair->closer + 1});
}

void Braces::highlight() {
    constexpr int none = -1;
    const auto isBrace = [this](int position) { return isOneOf(editor_.GetCharAt(position), "()[]{}"); };
    const int caret = editor_.GetCurrentPos();
    const int brace = isBrace(caret - 1) ? caret - 1 : isBrace(caret) ? caret : none;
    if (brace == none || editor_.isInComment(caret) || editor_.isInComment(brace)) {
        editor_.send(Editor::SCI_BRACEHIGHLIGHT, none, none);
    } else if (const long partner = editor_.send(Editor::SCI_BRACEMATCH, brace); partner == none) {
        editor_.send(Editor::SCI_BRACEBADLIGHT, brace);
    } else {
        editor_.send(Editor::SCI_BRACEHIGHLIGHT, brace, partner);
    }
}

}
