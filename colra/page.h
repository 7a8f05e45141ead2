#pragma once
// Colours and folds a page with BASIC. The state is the style of the text that goes on, and so that of a line's end;
// whatever else outlives a line is the Context. Each paint... method takes one token, or changes the state, and stops
// wherever a marker such as "<?" could stand: markers are looked for between any two calls.

#include "colra/cursor.h"
#include "colra/lexers.h"

namespace colra {

enum class Script : unsigned { none, javaScript, vbScript, basic, xml };

// A line's state: how things stand at its end.
struct Context {
    enum TagKind : unsigned { known, unknown, script };

    bool inClientScript : 1 = false;
    bool inServerBlock : 1 = false;
    bool tagIsOpen : 1 = false;
    bool tagCloses : 1 = false;
    Script serverLanguage : 4 = Script::javaScript;
    Script clientLanguage : 4 = Script::javaScript;
    unsigned beforeBlock : 8 = 0;      // the state that the innermost "<?" or "<%" interrupted
    unsigned beforeOuterBlock : 7 = 0; // that of a "<%" around a "<?"
    TagKind tagKind : 2 = known;
    bool tagFolds : 1 = false;
    bool inSgmlBlock : 1 = false;
    bool regexMayFollow : 1 = false;
};

struct PageOptions {
    Script serverLanguage;
    bool folds, foldsBlocks, marksWhiteLines, tagsHaveCase;
};

class Page {
public:
    Page(IDocument& document, int start, int length, const LexKvBase::WordLists& lists, const PageOptions& options);
    void paint(int initStyle);

private:
    enum List : size_t { sgmlWords, htmlWords, jsWords, vbWords, firstBasicWords, lastBasicWords = 11 };

    // page.cpp: lines, markers and folding
    void paintLine();
    void paintInState();
    bool paintMarker();
    void openBasicBlock();
    void openServerBlock();
    void closeBlock(char markerStyle);
    void paintServerDirective();
    bool seesBlockMarker() const { return in_.sees("<?") || in_.sees(context_.inServerBlock ? "%>" : "<%"); }
    bool seesScriptEnd() const;
    void endLine(int startLevel);
    void raiseLevel();
    void lowerLevel();

    void enter(char state) { in_.paint(state_ = state); }
    void leave(char next) { in_.paint(state_), state_ = next; }
    void skipText();
    void paintOn() { skipText(), in_.paint(state_); }
    void paintUntil(std::string_view end, char next) { in_.accept(end) ? leave(next) : paintOn(); }
    void paintToLineEnd(char next);
    Script languageNamedByToken(Script otherwise);

    // page_markup.cpp
    void paintText();
    void paintEntity();
    void openTag();
    void paintInTag();
    void paintAttribute();
    void paintQuotedValue(std::string_view quote);
    void paintUnquotedValue();
    void noteScriptLanguage();
    void closeTag();
    void openDeclaration();
    void paintSection(std::string_view end);
    void paintInDeclaration();
    void paintFirstParameter();
    void paintUnknownDeclaration();
    void paintInSgmlBlock();
    bool paintSgmlEntity();
    char outsideDeclarations() const;

    // page_scripts.cpp
    void startScript(Script language);
    void paintScriptStart(char next);
    void paintJavaScript();
    void paintJavaScriptString(std::string_view quote);
    void paintRegex();
    void paintVbScript();
    void paintVbString();
    void paintBasic();
    void paintBasicNumber();
    void paintBasicWord();

    IDocument& document_;
    Cursor in_;
    const LexKvBase::WordLists& lists_;
    const PageOptions options_;
    Context context_;
    char state_ = html_style::plain;
    int level_ = fold::base;
};

}
