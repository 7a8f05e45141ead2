#include "colra/page.h"

#include <algorithm>
#include <bit>

namespace colra {

using namespace html_style;

namespace {

bool isBasic(char state) { return state >= basicPlain; }

bool hidesBasicStart(char state) {
    switch (state) {
    case basicString:
    case basicComment:
    case jsBlockComment:
    case jsLineComment:
    case jsDocComment:
    case vbComment:
    case serverDirective: return true;
    default: return false;
    }
}

}

void LexKvHtml::Lex(int startPos, int length, int initStyle, IDocument* document) {
    reportingFailure(*document, [&] {
        const bool servesVbScript = property("asp.default.language", 1) == int(Script::vbScript);
        const PageOptions options{.serverLanguage = servesVbScript ? Script::vbScript : Script::javaScript,
                                  .folds = property("fold", 0) && property("fold.html", 0),
                                  .foldsBlocks = property("fold.html.preprocessor", 1) != 0,
                                  .marksWhiteLines = property("fold.compact", 1) != 0,
                                  .tagsHaveCase = property("html.tags.case.sensitive", 0) != 0};
        Page(*document, startPos, length, lists_, options).paint(initStyle);
    });
}

Page::Page(IDocument& document, int start, int length, const LexKvBase::WordLists& lists, const PageOptions& options)
    : document_(document), in_(document, start, length), lists_(lists), options_(options) {}

void Page::paint(int initStyle) {
    if (!in_.nextLine()) return;
    if (in_.line() == 0) {
        context_.serverLanguage = options_.serverLanguage;
    } else {
        context_ = std::bit_cast<Context>(document_.GetLineState(in_.line() - 1));
        state_ = char(initStyle);
    }
    if (options_.folds) level_ = std::max(document_.GetLevel(in_.line()) & fold::numberMask, fold::base);

    do
        paintLine();
    while (in_.nextLine());
    in_.finish();

    // The next range starts from its first line's level.
    if (const int next = in_.line() + 1; options_.folds && in_.lineIsComplete())
        document_.SetLevel(next, level_ | (document_.GetLevel(next) & ~fold::numberMask));
}

void Page::paintLine() {
    static constexpr CharSet markerStarts{"<?%"};
    const int startLevel = level_;
    while (in_.inLine())
        if (!markerStarts(in_.peek()) || !paintMarker()) paintInState();
    endLine(startLevel);
}

void Page::paintInState() {
    switch (state_) {
    case plain: return paintText();
    case entity: return paintEntity();
    case inTag: return paintInTag();
    case doubleQuoted: return paintQuotedValue("\"");
    case singleQuoted: return paintQuotedValue("'");
    case unquoted: return paintUnquotedValue();
    case comment: return paintSection("-->");
    case cdata: return paintSection("]]>");
    case serverDirective: return paintServerDirective();
    case serverComment: return paintOn();

    case sgmlPlain: return paintInDeclaration();
    case sgmlParameter: return paintFirstParameter();
    case sgmlError: return paintUnknownDeclaration();
    case sgmlBlock: return paintInSgmlBlock();
    case sgmlDoubleQuoted: return paintUntil("\"", sgmlPlain);
    case sgmlSingleQuoted: return paintUntil("'", sgmlPlain);
    case sgmlComment: return paintUntil("--", sgmlPlain);
    case sgmlParameterComment: return paintUntil("--", sgmlParameter);

    case jsStart: return paintScriptStart(jsPlain);
    case jsPlain: return paintJavaScript();
    case jsBlockComment:
    case jsDocComment: return paintUntil("*/", jsPlain);
    case jsLineComment: return paintToLineEnd(jsPlain);
    case jsDoubleQuoted: return paintJavaScriptString("\"");
    case jsSingleQuoted: return paintJavaScriptString("'");
    case jsRegex: return paintRegex();

    case vbStart: return paintScriptStart(vbPlain);
    case vbPlain: return paintVbScript();
    case vbComment: return paintToLineEnd(vbPlain);
    case vbString: return paintVbString();

    case basicPlain:
    case basicSymbol: return paintBasic();
    case basicComment: return paintToLineEnd(basicPlain);
    case basicString: return paintUntil("\"", basicPlain);

    default: state_ = plain; // such as behind an entity that a line end broke
    }
}

bool Page::paintMarker() {
    if (in_.sees("<?") && !hidesBasicStart(state_)) {
        openBasicBlock();
    } else if (isBasic(state_)) {
        if (state_ == basicString || !in_.accept("?>")) return false;
        closeBlock(basicMarker);
    } else if (context_.inServerBlock) {
        if (!in_.accept("%>")) return false;
        context_.inServerBlock = false;
        closeBlock(serverMarker);
    } else if (in_.sees("<%")) {
        openServerBlock();
    } else if (context_.inClientScript && seesScriptEnd()) {
        context_.inClientScript = false;
        state_ = plain;
        if (in_.accept("?>")) in_.paint(xmlEnd);
    } else {
        return false;
    }
    return true;
}

// <? total = total + 1 ?>
void Page::openBasicBlock() {
    in_.step(2);
    in_.paint(basicMarker);
    if (!isBasic(state_)) {
        context_.beforeOuterBlock = context_.beforeBlock;
        context_.beforeBlock = unsigned(state_);
        if (options_.foldsBlocks) raiseLevel();
    }
    state_ = basicPlain;
}

// <% script %>, <%@ directive %>, <%-- comment --%>
void Page::openServerBlock() {
    context_.inServerBlock = true;
    context_.beforeBlock = unsigned(state_);
    if (options_.foldsBlocks) raiseLevel();
    if (in_.accept("<%@")) return enter(serverDirective);

    in_.step(2);
    if (in_.accept("--"))
        state_ = serverComment;
    else
        startScript(context_.serverLanguage);
    in_.paint(serverMarker);
}

void Page::closeBlock(char markerStyle) {
    in_.paint(markerStyle);
    state_ = char(context_.beforeBlock);
    context_.beforeBlock = context_.beforeOuterBlock;
    context_.beforeOuterBlock = plain;
    if (options_.foldsBlocks) lowerLevel();
}

// Language="VBScript"
void Page::paintServerDirective() {
    skipText();
    const Script language = languageNamedByToken(Script::none);
    if (language == Script::javaScript || language == Script::vbScript) context_.serverLanguage = language;
    in_.paint(serverDirective);
}

bool Page::seesScriptEnd() const {
    switch (state_) {
    case plain: return in_.sees("</") || (context_.clientLanguage == Script::xml && in_.sees("?>"));
    case jsStart:
    case jsPlain:
    case vbStart:
    case vbPlain:
    case vbComment: return in_.sees("</");
    case jsLineComment:
    case jsRegex: return in_.seesInAnyCase("</script");
    default: return false;
    }
}

void Page::endLine(int startLevel) {
    document_.SetLineState(in_.line(), std::bit_cast<int>(context_));
    if (!options_.folds) return;
    const bool isWhite =
        options_.marksWhiteLines && std::ranges::all_of(in_.lineText(), [](char c) { return whiteSpace(c); });
    document_.SetLevel(in_.line(),
                       startLevel | (isWhite ? fold::whiteFlag : 0) | (level_ > startLevel ? fold::headerFlag : 0));
}

void Page::raiseLevel() { level_ = std::min(level_ + 1, fold::numberMask); }

void Page::lowerLevel() { level_ = std::max(level_ - 1, fold::base); }

// One byte, and all that follow it and can't begin a marker or end a state.
void Page::skipText() {
    static constexpr CharSet harmless = ~(lineEnds | "<>?%&\"'\\/*-]");
    in_.step();
    in_.skip(harmless);
}

void Page::paintToLineEnd(char next) { lineEnds(in_.peek()) ? leave(next) : paintOn(); }

// src, "text/vbscript", JScript
Script Page::languageNamedByToken(Script otherwise) {
    const std::string_view text = in_.loweredToken();
    const auto holds = [&](std::string_view part) { return text.find(part) != text.npos; };
    if (holds("src")) return Script::none;
    if (holds("vbs")) return Script::vbScript;
    if (holds("javas") || holds("jscr")) return Script::javaScript;
    const size_t start = text.find_first_not_of(" \t");
    return start != text.npos && text.substr(start).starts_with("xml") ? Script::xml : otherwise;
}

}
