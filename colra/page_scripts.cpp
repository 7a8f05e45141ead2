// The code in a page: JavaScript, VBScript and BASIC.

#include "colra/page.h"

namespace colra {

using namespace html_style;

namespace {

constexpr CharSet jsNameChars = wordChars | beyondAscii | "$";
constexpr CharSet scriptSymbols{"!%&()*+,-./:;<=>?[\\]^{|}~"};
constexpr CharSet beforeRegex{"(=,"};
constexpr CharSet basicWordStarts = letters | "_#";
constexpr CharSet basicNumberChars = hexDigits | ".xX";
constexpr CharSet basicSymbols{"*+-/<=>"}, signs{"+-"};
constexpr size_t longestBasicWord = 99;

}

void Page::startScript(Script language) {
    state_ = language == Script::javaScript ? jsStart : language == Script::vbScript ? vbStart : plain;
    context_.regexMayFollow = false;
}

void Page::paintScriptStart(char next) {
    in_.skip(whiteSpace);
    leave(in_.inLine() ? next : state_);
}

void Page::paintJavaScript() {
    const char c = in_.peek();
    if (whiteSpace(c)) {
        in_.skip(whiteSpace);
        return in_.paint(jsPlain);
    }
    if (in_.accept("//") || in_.accept("<!--") || in_.accept("-->")) return enter(jsLineComment);
    if (in_.accept("/*")) return enter(in_.peek() == '*' && in_.peek(1) != '/' ? jsDocComment : jsBlockComment);

    const bool startsRegex = c == '/' && context_.regexMayFollow;
    context_.regexMayFollow = beforeRegex(c);
    if (in_.seesNumber()) {
        in_.skip(dottedWordChars);
        return in_.paint(jsNumber);
    }
    if (jsNameChars(c)) {
        in_.skip(jsNameChars);
        return in_.paint(lists_[jsWords].InList(in_.token()) ? jsKeyword : jsIdentifier);
    }
    in_.step();
    if (startsRegex) return enter(jsRegex);
    if (c == '"' || c == '\'') {
        state_ = c == '"' ? jsDoubleQuoted : jsSingleQuoted;
        return paintJavaScriptString({&c, 1});
    }
    if (c == '{') raiseLevel();
    if (c == '}') lowerLevel();
    in_.paint(scriptSymbols(c) ? jsSymbol : jsPlain);
}

// "it's \"so\"". A backslash at the end of a line continues it.
void Page::paintJavaScriptString(std::string_view quote) {
    static constexpr CharSet escaped{"\\\"'"};
    while (in_.inLine() && !in_.accept(quote)) {
        if (lineEnds(in_.peek())) {
            in_.paint(jsOpenString);
            state_ = jsPlain;
            return;
        }
        if (seesBlockMarker()) return in_.paint(state_);
        if (!in_.accept("\\")) {
            skipText();
        } else if (!in_.accept(escaped) && lineEnds(in_.peek())) {
            in_.skipLine();
            return in_.paint(state_);
        }
    }
    leave(jsPlain);
}

// /a\/b/gi
void Page::paintRegex() {
    if (in_.accept("\\/") || in_.accept("\\\\")) return in_.paint(jsRegex);
    if (!in_.accept("/")) return paintToLineEnd(jsPlain);
    in_.skip(letters);
    leave(jsPlain);
}

void Page::paintVbScript() {
    if (in_.accept("'") || in_.accept("<!--")) return enter(vbComment);
    if (in_.accept("\"")) {
        state_ = vbString;
        return paintVbString();
    }
    if (in_.seesNumber()) {
        in_.skip(dottedWordChars);
        return in_.paint(vbNumber);
    }
    if (wordChars(in_.peek())) {
        in_.skip(wordChars);
        const Word word = in_.loweredToken();
        if (word.text == "rem") return enter(vbComment);
        return in_.paint(lists_[vbWords].InList(word) ? vbKeyword : basicPlain);
    }
    in_.step();
    in_.paint(scriptSymbols(in_.peek(-1)) ? vbSymbol : vbPlain);
}

void Page::paintVbString() {
    while (in_.inLine() && !in_.accept("\"")) {
        if (lineEnds(in_.peek())) {
            in_.paint(vbOpenString);
            state_ = vbPlain;
            return;
        }
        if (seesBlockMarker()) return in_.paint(vbString);
        skipText();
    }
    leave(vbPlain);
}

// What follows an operator without a blank, such as the bracket of "=(", keeps the operator's style.
void Page::paintBasic() {
    const char c = in_.peek();
    if (basicWordStarts(c)) return paintBasicWord();
    if (in_.seesNumber()) return paintBasicNumber();
    in_.step();
    if (c == '\'') return enter(basicComment);
    if (c == '"') return enter(basicString);
    enter(basicSymbols(c) ? char(basicSymbol) : whiteSpace(c) ? char(basicPlain) : state_);
}

// 0x1F, 1.5e-3
void Page::paintBasicNumber() {
    do
        in_.skip(basicNumberChars);
    while ((in_.peek(-1) == 'e' || in_.peek(-1) == 'E') && in_.accept(signs));
    in_.paint(basicNumber);
    state_ = basicPlain;
}

void Page::paintBasicWord() {
    in_.step();
    in_.skip(dottedWordChars);
    state_ = basicPlain;
    const Word word = in_.loweredToken(longestBasicWord);
    for (size_t n = firstBasicWords; n <= lastBasicWords; ++n)
        if (lists_[n].InList(word)) return in_.paint(char(basicKeyword + n - firstBasicWords));
    in_.paint(basicPlain);
}

}
