// BASIC. Nothing outlives a line.

#include "colra/cursor.h"
#include "colra/lexers.h"

namespace colra {

namespace basic_style {
namespace {

constexpr CharSet nameStarts = letters | beyondAscii | "_#[";
constexpr CharSet nameChars = dottedWordChars | beyondAscii;
constexpr CharSet numberChars = hexDigits | ".+-";
constexpr CharSet symbols{"!%&()*+,-./:;<=>?]^{|}~\\"};
constexpr CharSet stringChars = ~CharSet("\"\\");
constexpr CharSet characterSuffix{"cC"};
constexpr size_t keywordLists = 8, listWithMarks = 2;

class BasicPainter {
public:
    BasicPainter(Cursor& cursor, const LexKvBase::WordLists& lists) : in_(cursor), lists_(lists) {}

    void paintLine() {
        while (in_.inLine())
            paintToken();
    }

private:
    void paintToken() {
        const char c = in_.peek();
        if (nameStarts(c)) return paintName();
        if (c == '"') return paintString();
        if (in_.seesNumber()) return paintNumber(1, decimal);
        if (c == '&' && in_.seesInAnyCase("&h")) return paintNumber(2, hexadecimal);
        if (c == '&' && in_.seesInAnyCase("&b")) return paintNumber(2, binary);
        if (c == '\'') {
            in_.skipLine();
            return in_.paint(comment);
        }
        in_.step();
        in_.paint(symbols(c) ? symbol : plain);
    }

    // 1.5e-3, &hFF, &b101
    void paintNumber(int prefixLength, char style) {
        in_.step(prefixLength);
        in_.skip(numberChars);
        in_.paint(style);
    }

    // sys.timer, #if, include "file.kbh"
    void paintName() {
        in_.step();
        in_.skip(nameChars);
        const Word word = in_.loweredToken();
        const char style = classify(word);
        in_.paint(style);
        if (style == keyword && word.text.starts_with("include") && in_.peekBehind(blanks) == '"') paintFileName();
    }

    char classify(const Word& word) const {
        for (size_t n = 0; n < keywordLists; ++n)
            if (n == listWithMarks ? lists_[n].InListMarkedOrNot(word) : lists_[n].InList(word))
                return char(keyword + n);
        return identifier;
    }

    void paintFileName() {
        in_.skip(blanks);
        in_.paint(plain);
        in_.step();
        while (in_.skipPast("\""))
            if (endsString()) return in_.paint(fileName);
        in_.paint(string);
    }

    // "say ""hi""\r\n", "A"c
    void paintString() {
        in_.step();
        while (in_.skip(stringChars), in_.inLine()) {
            if (in_.accept("\"")) {
                if (endsString()) break;
            } else if (const int length = escapeLength()) {
                in_.paint(string);
                in_.step(length);
                in_.paint(escape);
            } else {
                in_.step();
            }
        }
        in_.paint(string);
    }

    // Behind a quote, which a second one makes a part of the text.
    bool endsString() {
        if (in_.accept("\"")) return false;
        in_.accept(characterSuffix);
        return true;
    }

    // At a backslash: \n, \x41
    int escapeLength() const {
        if (in_.peek(-1) == '\\') return 0;
        if (escapeLetters(in_.peek(1))) return 2;
        return in_.seesInAnyCase("\\x") && hexDigits(in_.peek(2)) && hexDigits(in_.peek(3)) ? 4 : 0;
    }

    Cursor& in_;
    const LexKvBase::WordLists& lists_;
};

}
}

void LexKvBasic::Lex(int startPos, int length, int, IDocument* document) {
    reportingFailure(*document, [&] {
        Cursor cursor(*document, startPos, length);
        basic_style::BasicPainter painter(cursor, lists_);
        while (cursor.nextLine())
            painter.paintLine();
        cursor.finish();
    });
}

}
