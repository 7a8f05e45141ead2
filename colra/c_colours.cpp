// C, and the HTML around it in a page. The state is the style of the text that goes on, and so that of a line's end.

#include "colra/cursor.h"
#include "colra/lexers.h"

namespace colra {

namespace c_style {
namespace {

constexpr CharSet nameStarts = letters | "_";
constexpr CharSet plainChars = ~(dottedWordChars | "#/'\"?");
constexpr CharSet mantissaChars = digits | ".";
constexpr CharSet exponentLetters{"eE"}, signs{"+-"}, hexLetters{"xX"};
constexpr CharSet escapedChars = escapeLetters | "\"'\\";
constexpr CharSet blanksInLine = blanks | "\v\f";
constexpr CharSet fileNameStarts{"<\""}, fileNameEnds{">\""};
constexpr CharSet tagChars = ~(wordChars | "\">");

class CPainter {
public:
    CPainter(Cursor& cursor, const LexKvC::WordLists& lists, bool isHtml, char state)
        : in_(cursor), lists_(lists), isHtml_(isHtml), state_(state) {}

    void paintLine() {
        while (in_.inLine()) {
            switch (state_) {
            case blockComment: paintComment("*/", plain); break;
            case directive: paintDirective(); break;
            case htmlText: paintHtmlText(); break;
            case htmlTag: paintInTag(); break;
            case htmlComment: paintComment("-->", htmlText); break;
            default: paintCode();
            }
        }
    }

private:
    void paintCode() {
        if (nameStarts(in_.peek())) return paintName();
        if (in_.seesNumber()) return paintNumber();
        if (in_.peek() == '"') return paintQuoted(string, stringEscape);
        if (in_.peek() == '\'') return paintQuoted(character, characterEscape);
        if (in_.accept("#")) return enter(directive);
        if (in_.accept("/*")) return enter(blockComment);
        if (isHtml_ && in_.accept("?>")) return enter(htmlText);
        if (in_.sees("//")) return paintLineComment();
        in_.step();
        in_.skip(plainChars);
        in_.paint(plain);
    }

    // In a page it leaves the "?>" alone.
    void paintLineComment() {
        while (in_.inLine() && !in_.atLineBreak() && !(isHtml_ && in_.sees("?>")))
            in_.step();
        in_.paint(lineComment);
    }

    void enter(char state) { in_.paint(state_ = state); }

    void paintComment(std::string_view end, char next) {
        const bool ends = in_.skipPast(end);
        in_.paint(state_);
        if (ends) state_ = next;
    }

    // count, sys.timer
    void paintName() {
        in_.skip(dottedWordChars);
        in_.paint(classify(in_.token()));
    }

    char classify(const Word& word) const {
        if (lists_[0].InList(word)) return keyword0;
        if (lists_[2].InList(word)) return keyword2;
        if (lists_[3].InListMarkedOrNot(word)) return keyword3;
        for (size_t n = 4; n < lists_.size(); ++n)
            if (lists_[n].InList(word)) return char(keyword4 + n - 4);
        return identifier;
    }

    // 0x1F, 1.5e-3
    void paintNumber() {
        if (in_.accept("0x") || in_.accept("0X")) {
            in_.skip(hexDigits);
            return in_.paint(hexadecimal);
        }
        in_.skip(mantissaChars);
        for (bool hasSmallE = false; !hasSmallE && in_.accept(exponentLetters); in_.skip(mantissaChars)) {
            hasSmallE = in_.peek(-1) == 'e';
            in_.accept(signs);
        }
        in_.paint(decimal);
    }

    // "a\"b\n", '\x41'
    void paintQuoted(char style, char escapeStyle) {
        const char quote = in_.peek();
        in_.step();
        while (in_.inLine() && !in_.atLineBreak()) {
            if (in_.peek() == '\\') {
                in_.paint(style);
                paintEscape(escapeStyle);
                continue;
            }
            in_.step();
            if (in_.peek(-1) == quote) break;
        }
        in_.paint(style);
    }

    void paintEscape(char style) {
        in_.step();
        if (!in_.accept(escapedChars) && in_.accept(hexLetters) && in_.accept(hexDigits)) in_.accept(hexDigits);
        in_.paint(style);
    }

    // Behind the "#" of: # include <file.kh>
    void paintDirective() {
        in_.skip(whiteSpace);
        in_.paint(directive);
        if (!in_.inLine()) return;

        state_ = plain;
        in_.skip(letters);
        const std::string key = "#" + std::string(in_.token());
        if (!lists_[0].InList(Word(key))) return in_.paint(plain);
        const bool namesFile = key.starts_with("#include") && fileNameStarts(in_.peekBehind(blanksInLine));
        if (namesFile) in_.skip(blanksInLine);
        in_.paint(directive);
        if (namesFile) paintFileName();
    }

    void paintFileName() {
        do
            in_.step();
        while (in_.inLine() && !in_.atLineBreak() && !in_.accept(fileNameEnds));
        in_.paint(fileName);
    }

    // The "<" of a tag or of "<?" is still text.
    void paintHtmlText() {
        static constexpr CharSet textChars = ~CharSet("<");
        in_.skip(textChars);
        in_.paint(htmlText);
        if (!in_.inLine()) return;
        if (in_.accept("<!--")) return enter(htmlComment);
        in_.step();
        in_.paint(htmlText);
        state_ = in_.peek() == '?' ? plain : htmlTag;
    }

    // Behind the "<" of: <a href="index.html">
    void paintInTag() {
        in_.skip(tagChars);
        in_.paint(htmlTag);
        if (!in_.inLine()) return;
        if (wordChars(in_.peek())) {
            in_.skip(wordChars);
            return in_.paint(lists_[1].InList(in_.loweredToken()) ? htmlName : htmlTag);
        }
        if (in_.peek() == '"') paintQuoted(htmlString, stringEscape);
        state_ = htmlText;
    }

    Cursor& in_;
    const LexKvC::WordLists& lists_;
    const bool isHtml_;
    char state_;
};

}
}

void LexKvC::Lex(int startPos, int length, int initStyle, IDocument* document) {
    reportingFailure(*document, [&] {
        Cursor cursor(*document, startPos, length);
        c_style::CPainter painter(cursor, lists_, isHtml_,
                                  isHtml_ && startPos == 0 ? char(c_style::htmlText) : char(initStyle));
        while (cursor.nextLine())
            painter.paintLine();
        cursor.finish();
    });
}

}
