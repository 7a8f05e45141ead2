// The HTML of a page: text, tags and declarations.

#include "colra/page.h"

#include <algorithm>

namespace colra {

using namespace html_style;

namespace {

constexpr CharSet entityChars = wordChars | ".-:#";
constexpr CharSet nameChars = entityChars | beyondAscii | "!";
constexpr CharSet numberStarts = digits | ".-#";
constexpr CharSet sgmlNameChars = dottedWordChars | ":";
constexpr CharSet utf8Continuations = CharSet::range(0x80, 0xBF);
constexpr size_t longestTagName = 30;

bool hasContent(std::string_view tag) {
    static constexpr std::string_view empty[] = {"meta", "link", "img", "area", "br", "hr", "input"};
    return std::ranges::find(empty, tag) == std::end(empty);
}

char styleOf(Context::TagKind kind) {
    return kind == Context::script ? scriptTag : kind == Context::known ? knownTag : unknownTag;
}

}

void Page::paintText() {
    if (in_.sees("<!")) return openDeclaration();
    if (in_.peek() == '<') return openTag();
    if (!in_.accept("&")) return paintOn();
    state_ = entity;
    paintEntity();
}

// &lt; &#160;
void Page::paintEntity() {
    in_.skip(entityChars);
    if (!in_.inLine() || seesBlockMarker()) return in_.paint(entity);
    if (in_.accept(";")) return leave(plain);
    in_.step();
    in_.skip(utf8Continuations);
    in_.paint(unknownTag);
    state_ = plain;
}

// <div, </div
void Page::openTag() {
    in_.step();
    context_.tagIsOpen = true;
    context_.tagCloses = in_.accept("/");
    const size_t nameStart = in_.token().size(), limit = nameStart + longestTagName;
    in_.skip(nameChars);
    const auto name =
        (options_.tagsHaveCase ? in_.token().substr(0, limit) : in_.loweredToken(limit)).substr(nameStart);

    const bool isKnown = lists_[htmlWords].empty() || lists_[htmlWords].InList(name);
    context_.tagKind = !isKnown ? Context::unknown : name == "script" ? Context::script : Context::known;
    context_.tagFolds = hasContent(name);
    if (context_.tagKind == Context::script) context_.clientLanguage = Script::javaScript;
    in_.paint(name.starts_with('!') ? char(sgmlPlain) : styleOf(context_.tagKind));
    state_ = inTag;
}

// href="index.html" width=100 nowrap>
void Page::paintInTag() {
    if (nameChars(in_.peek())) return paintAttribute();
    if (in_.accept("\"")) return enter(doubleQuoted);
    if (in_.accept("'")) return enter(singleQuoted);
    if (in_.accept(">")) return closeTag();
    if (in_.accept("/>")) {
        context_.tagIsOpen = false;
        in_.paint(emptyTagEnd);
        state_ = plain;
        return;
    }
    const bool valueFollows = in_.peek() == '=' && in_.peek(1) != '"' && in_.peek(1) != '\'';
    in_.step();
    leave(valueFollows ? unquoted : inTag);
}

void Page::paintAttribute() {
    const bool isNumber = numberStarts(in_.peek());
    in_.skip(nameChars);
    noteScriptLanguage();
    in_.paint(isNumber ? number : lists_[htmlWords].InList(in_.loweredToken()) ? knownAttribute : unknownAttribute);
}

void Page::paintQuotedValue(std::string_view quote) {
    static constexpr CharSet valueChars = ~CharSet("<\"'");
    if (in_.accept(quote)) return leave(inTag);
    in_.step();
    in_.skip(valueChars);
    noteScriptLanguage();
    in_.paint(state_);
}

void Page::paintUnquotedValue() {
    const bool isNumber = numberStarts(in_.peek());
    while (in_.inLine() && !whiteSpace(in_.peek()) && !in_.sees(">") && !in_.sees("/>") && !seesBlockMarker())
        in_.step();
    noteScriptLanguage();
    in_.paint(isNumber ? number : unquoted);
    if (!seesBlockMarker()) state_ = inTag;
}

void Page::noteScriptLanguage() {
    if (context_.tagKind == Context::script) context_.clientLanguage = languageNamedByToken(context_.clientLanguage);
}

void Page::closeTag() {
    in_.paint(styleOf(context_.tagKind));
    context_.tagIsOpen = false;
    if (context_.tagFolds) context_.tagCloses ? lowerLevel() : raiseLevel();
    state_ = plain;
    if (context_.tagKind == Context::script && !context_.tagCloses) {
        context_.inClientScript = true;
        startScript(context_.clientLanguage);
    }
}

// <!-- comment -->, <![CDATA[ text ]]>, <!DOCTYPE
void Page::openDeclaration() {
    if (options_.foldsBlocks) raiseLevel();
    if (in_.accept("<!--")) return enter(comment);
    if (in_.accept("<![CDATA[")) return enter(cdata);
    in_.step(2);
    enter(sgmlPlain);
    in_.skip(sgmlNameChars);
    if (in_.token().empty()) return;
    if (!lists_[sgmlWords].InList(in_.token())) return enter(sgmlError);
    in_.paint(sgmlCommand);
    state_ = sgmlParameter;
}

void Page::paintSection(std::string_view end) {
    if (!in_.accept(end)) return paintOn();
    leave(outsideDeclarations());
    lowerLevel();
}

// The "html" of: <!DOCTYPE html PUBLIC
void Page::paintFirstParameter() {
    if (in_.accept("--")) return enter(sgmlParameterComment);
    if (in_.accept(whiteSpace)) return in_.paint(sgmlParameter);
    in_.skip(sgmlNameChars);
    leave(sgmlPlain);
}

// PUBLIC "name" #REQUIRED %entity; -- comment -- [ declarations ]>
void Page::paintInDeclaration() {
    if (in_.accept("\"")) return enter(sgmlDoubleQuoted);
    if (in_.accept("'")) return enter(sgmlSingleQuoted);
    if (in_.accept("--")) return enter(sgmlComment);
    if (paintSgmlEntity()) return;
    if (in_.accept("#")) {
        in_.skip(sgmlNameChars);
        in_.paint(sgmlSpecial);
    } else if (in_.accept("[")) {
        context_.inSgmlBlock = true;
        enter(sgmlBlock);
    } else if (in_.accept(">")) {
        leave(outsideDeclarations());
        if (options_.foldsBlocks) lowerLevel();
    } else {
        in_.step();
        in_.paint(sgmlPlain);
    }
}

void Page::paintUnknownDeclaration() { in_.sees(">") ? leave(sgmlPlain) : paintOn(); }

void Page::paintInSgmlBlock() {
    if (in_.sees("<!")) return openDeclaration();
    if (paintSgmlEntity()) return;
    if (!in_.accept("]")) return paintOn();
    context_.inSgmlBlock = false;
    leave(sgmlPlain);
}

bool Page::paintSgmlEntity() {
    if (in_.peek() != '%' || !letters(in_.peek(1))) return false;
    in_.step();
    in_.skip(entityChars);
    in_.accept(";");
    in_.paint(sgmlEntity);
    return true;
}

char Page::outsideDeclarations() const { return context_.inSgmlBlock ? sgmlBlock : plain; }

}
