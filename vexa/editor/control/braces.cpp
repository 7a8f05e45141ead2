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
        for (Pair& ending : endings_) // only what stands behind the new text
            if (change.isInsertion && start <= ending.closer) ending.opener = std::max(ending.opener, start);
        for (std::vector<Pair>* pairs : {&pairs_, &endings_}) {
            std::erase_if(*pairs, [&](Pair pair) { return isDeleted(pair.opener) || isDeleted(pair.closer); });
            for (Pair& pair : *pairs)
                for (int* position : {&pair.opener, &pair.closer})
                    if (*position >= start) *position += change.isInsertion ? end - start : start - end;
        }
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

auto Braces::caretNow() const -> Caret { return {editor_.GetCurrentPos(), editor_.version()}; }

void Braces::watchBlock(TextRange block, char habit) {
    const int closer = block.end - 1;
    if (editor_.GetCharAt(block.end) == ';') pairs_.push_back({block.start, block.end++});
    pairs_.push_back({block.start, closer});
    markCloser();
    newBlock_ = {block, habit, caretNow()};
}

bool Braces::typeOver(char character) {
    forgetPairsLeft();
    const int caret = editor_.GetCurrentPos();
    endBlockBefore(caret);
    const std::optional<Pair> pair = innermostPair();
    if (!pair || editor_.hasSelection()) return false;
    if (const NewBlock made = std::exchange(newBlock_, {}); character == made.habit && made.caret == caretNow()) {
        if (character == '{') editor_.DeleteRange(made.block); // and it is made anew
        return character != '{';
    }
    const int closer = pair->closer;
    if (editor_.GetCharAt(closer) != character) return false;
    if (character == '}' ? !endsBlock(*pair, caret) : caret != closer || literalAround(caret).isEscaping) return false;
    const int line = editor_.GetCurrentLine(), last = editor_.LineFromPosition(closer);
    const TextRange emptyLines{editor_.GetLineEndPosition(line - 1), editor_.GetLineEndPosition(last - 1)};
    editor_.DeleteRange(editor_.isBlank(line) ? emptyLines : TextRange{caret, closer});
    editor_.MoveCaret(innermostPair()->closer + 1);
    ended_ = caretNow();
    forgetPairsLeft();
    return true;
}

// Whoever goes on from right behind a block, but by Undo, has ended it: a "}" that he types in it later is a new one.
void Braces::endBlockBefore(int position) {
    std::erase_if(pairs_, [position](Pair pair) { return pair.closer == position - 1; });
}

bool Braces::isEmptyBlock(Pair pair) const {
    return editor_.GetCharAt(pair.opener) == '{' &&
           std::ranges::all_of(editor_.GetText({pair.opener + 1, pair.closer}), isSpace);
}

// Its "}" stands here in the same line, or below with only white space between. An inner block may lack its own: that
// of an "if" which was put before some of the lines. There the one that we have typed behind its "{" doesn't count,
// unless it was typed over.
bool Braces::endsBlock(Pair pair, int caret) const {
    const auto [opener, closer] = pair;
    if (caret == closer && editor_.LineFromPosition(opener) == editor_.GetCurrentLine()) return true;
    if (!std::ranges::all_of(editor_.GetText({caret, closer}), isSpace) || literalAround(caret).quote ||
        (editor_.isInComment(caret - 1) && editor_.GetText({caret - 2, caret}) != "*/"))
        return false;
    const TextKind kind = editor_.kindOfCharacterAt(closer);
    const std::string body = editor_.GetText({opener + 1, caret});
    int open = 0;
    for (size_t at = body.find_first_of("{}"); at != body.npos; at = body.find_first_of("{}", at + 1)) {
        const int position = opener + 1 + int(at);
        const size_t next = body.find_first_not_of(" \t\r\n", at + 1);
        const bool isBeforeLines = next != body.npos && body[next] != '}';
        const auto isLeftEmpty = [&](Pair ours) { return ours.closer == position && isEmptyBlock(ours); };
        if (editor_.kindOfCharacterAt(position) != kind || literalAround(position).quote ||
            (isBeforeLines && std::ranges::any_of(pairs_, isLeftEmpty)))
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
    const std::string rest = editor_.GetText({position + 1, editor_.GetLineEndPosition(editor_.GetCurrentLine())});
    if (character == '"') return completeQuote(position, rest);

    const char next = editor_.GetCharAt(position + 1);
    const bool isAnew = character == '{' && next == '}'; // for the old one's partner
    const bool isFree = position + 1 == editor_.GetLength() || isSpace(next) || (isOneOf(next, ")]}") && !isAnew);
    if (character == '{') {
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

// "<? if (a) { ?>" and "<? If a Then ?>": such a block ends in a later piece of the page's code.
void Braces::leaveBlocksOpen() {
    const int caret = editor_.GetCurrentPos();
    if (!editor_.isPage() || editor_.GetText({caret - 2, caret}) != "?>") return;
    const std::string_view rest = editor_.textView().substr(size_t(caret));
    if (rest.find("?>") < rest.find("<?")) return; // a piece was split, whose second half ends them
    const auto comesNext = [&](int position) {
        return std::ranges::all_of(editor_.GetText({caret, position}), isSpace);
    };
    while (!endings_.empty() && comesNext(endings_.back().opener))
        editor_.DeleteRange({caret, endings_.back().closer + 1});
    while (const std::optional<Pair> pair = innermostPair()) {
        const auto [opener, closer] = *pair;
        if (editor_.kindOfCharacterAt(opener) != TextKind::code || editor_.GetCharAt(closer) != '}' ||
            !comesNext(closer))
            return;
        editor_.DeleteRange({caret, closer + 1});
    }
}

// Unless it begins the rest of a text that was split.
void Braces::completeQuote(int position, std::string_view rest) {
    const char next = editor_.GetCharAt(position + 1);
    if ((isSpace(next) || next == ')') && std::ranges::count(rest, '"') % 2 == 0) close(position, "\"");
}

// Alone on its line it becomes three lines, unless a row of values begins, or a macro goes on.
void Braces::completeBlock(int position) {
    const int line = editor_.GetCurrentLine();
    const TextRange whole = editor_.rangeOfLine(line);
    if (editor_.isEmbedded() || isOneOf(editor_.GetCharAt(editor_.codeBefore(whole.start)), "{[,\\") ||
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
    if (ended_.version == editor_.version() && ended_.position != caret) endBlockBefore(ended_.position);
    const auto isBlock = [this](Pair pair) {
        return editor_.GetCharAt(pair.opener) == '{' &&
               (editor_.LineFromPosition(pair.opener) != editor_.LineFromPosition(pair.closer) || isEmptyBlock(pair));
    };
    std::erase_if(pairs_, [&](Pair pair) {
        return (caret <= pair.opener || caret > pair.closer) && (editor_.isPage() || !isBlock(pair));
    });
    std::erase_if(endings_, [caret](Pair ending) { return caret > ending.closer; });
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
