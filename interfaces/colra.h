#pragma once
// The lexer plug-in: what it exports, what it asks of a document, and the styles that it gives. Positions count bytes
// and lines count from 0. A line ends with "\n", "\r\n" or "\r".

struct IDocument {
    virtual void SetErrorStatus(int status) = 0;
    virtual int Length() const = 0;
    virtual void GetCharRange(char* buffer, int position, int length) const = 0;
    virtual int StyleAt(int position) const = 0;
    virtual int LineFromPosition(int position) const = 0;
    virtual int LineStart(int line) const = 0;
    virtual int GetLevel(int line) const = 0;
    virtual void SetLevel(int line, int level) = 0;
    virtual int GetLineState(int line) const = 0;
    virtual void SetLineState(int line, int state) = 0;
    virtual void StartStyling(int position) = 0;
    virtual void SetStyles(int length, const char* styles) = 0;

protected:
    ~IDocument() = default;
};

// PropertySet and WordListSet give the position from which the text must be coloured again, or -1. A range starts at
// the start of a line, and initStyle is the style of the byte before it.
struct ILexer {
    virtual int Version() const = 0;
    virtual void Release() = 0;
    virtual const char* PropertyNames() = 0;
    virtual int PropertyType(const char* name) = 0;
    virtual const char* DescribeProperty(const char* name) = 0;
    virtual int PropertySet(const char* key, const char* value) = 0;
    virtual const char* DescribeWordListSets() = 0;
    virtual int WordListSet(int n, const char* text) = 0;
    virtual void Lex(int startPos, int length, int initStyle, IDocument* document) = 0;
    virtual void Fold(int startPos, int length, int initStyle, IDocument* document) = 0;
    virtual void* PrivateCall(int operation, void* pointer) = 0;

protected:
    ~ILexer() = default;
};

using LexerFactory = ILexer* (*)();

// The names are "kavor_basic", "kavor_html", "kavor_c" and "kavor_htmlc".
extern "C" {
int GetLexerCount();
void GetLexerName(unsigned index, char* name, int length);
LexerFactory GetLexerFactory(unsigned index);
}

namespace colra {

constexpr int errorStatusFailure = 1;

namespace fold {
constexpr int base = 0x400, numberMask = 0xFFF, whiteFlag = 0x1000, headerFlag = 0x2000;
}

namespace basic_style {
enum : char {
    plain = 0,
    comment = 39,
    decimal,
    binary,
    hexadecimal,
    string,
    fileName,
    escape,
    symbol,
    identifier,
    keyword = 50, // to 57: lists 0 to 7
};
}

// Also for pages with C.
namespace c_style {
enum : char {
    plain = 0,
    lineComment,
    blockComment,
    string,
    stringEscape,
    character,
    characterEscape,
    hexadecimal,
    decimal,
    identifier,
    keyword0,
    directive,
    fileName,
    htmlText,
    htmlTag,
    htmlName, // list 1
    htmlString,
    htmlComment,
    keyword3,
    keyword2,
    keyword4, // to 24: lists 4 to 8
};
}

// Pages with BASIC.
namespace html_style {
enum : char {
    plain = 0,
    knownTag = 39, // list 1
    unknownTag,    // also a broken entity
    knownAttribute,
    unknownAttribute,
    number,
    doubleQuoted,
    singleQuoted,
    inTag,
    comment,
    entity,
    emptyTagEnd,
    xmlEnd = 51,
    scriptTag,
    serverMarker,
    serverDirective,
    cdata,
    unquoted = 57,
    serverComment,

    sgmlPlain = 59,
    sgmlCommand, // list 0
    sgmlParameter,
    sgmlDoubleQuoted,
    sgmlSingleQuoted,
    sgmlError,
    sgmlSpecial,
    sgmlEntity,
    sgmlComment,
    sgmlParameterComment,
    sgmlBlock,

    jsStart = 70,
    jsPlain,
    jsBlockComment,
    jsLineComment,
    jsDocComment,
    jsNumber,
    jsIdentifier,
    jsKeyword, // list 2
    jsDoubleQuoted,
    jsSingleQuoted,
    jsSymbol,
    jsOpenString,
    jsRegex,

    vbStart = 84,
    vbPlain,
    vbComment,
    vbNumber,
    vbKeyword, // list 3
    vbString,
    vbOpenString,
    vbSymbol,

    basicMarker = 94,
    basicPlain, // also the identifiers of VBScript
    basicComment,
    basicNumber,
    basicString = 100,
    basicSymbol,
    basicKeyword = 105, // to 112: lists 4 to 11
};
}

}
