#pragma once
// The token that every front end passes around.

#include "common/orx/err/error.h"
#include "common/orx/sl/list.h"
#include "common/orx/sl/string.h"

#include <cstdint>
#include <string_view>

namespace kpp {

// One space of codes serves every language: 1 to 255 are single characters, and from 297 on each has its own.
inline namespace codes {
enum : int {
    tokenEnd = 0,
    tokenFailure = 257, // the scanner, a directive or a macro failed; nothing comes behind it
    tokenComment,
    tokenFiller, // is skipped even where comments are seen
    tokenIdentifier,
    tokenInteger, // also a character constant
    tokenReal,
    tokenGuid,
    tokenLiteral,
    tokenShiftLeft,
    tokenShiftRight,
    tokenEqual,
    tokenNotEqual,
    tokenLessEqual,
    tokenGreaterEqual,
    tokenOr,
    tokenAnd,
    directiveIf,
    directiveElse,
    directiveElif,
    directiveEndif,
    directiveIfdef,
    directiveIfndef,
    tokenDefined,
    directiveDefine,
    directiveUndef,
    directiveInclude,
    directivePragma,
    directiveError, // its text is the message
    directiveMessage,
    pragmaMessage,
    pragmaOnce,
    pragmaPack,
    tokenIncludeLiteral = 293, // <name.kh>
    tokenArgument,             // a parameter in a macro's body; its integer is the index
    tokenStringize,            // "#" in a macro's body
    tokenConcatenate,          // "##"
};
}

constexpr bool IsComment(int code) { return code == tokenComment || code == tokenFiller; }
constexpr bool IsDirective(int code) { return code >= directiveIf && code <= directiveMessage && code != tokenDefined; }
constexpr bool IsConditional(int code) { return code >= directiveIf && code <= directiveIfndef; }

enum ETokenFlag : uint32_t {
    flagOverflow = 0x01,   // the integer has more than 32 bits
    flagDecoded = 0x02,    // the text has no escapes left
    flagUnsigned = 0x04,   // "1U"
    flagLong = 0x08,       // "1L"
    flagGapBefore = 0x10,  // a line without tokens lies before it
    flagBlankAfter = 0x20, // a blank line follows
    flagNested = 0x40,     // it stands in an included or injected text
    flagOpen = 0x80,       // the literal's line ends before its closing quote
};
constexpr uint32_t layoutFlags = flagGapBefore | flagBlankAfter | flagNested;

// Where a token lies, seen from the place that code assistance asks about.
enum EMarkerRelation : int {
    markerNone, // no marker, a comment, or a nested text
    markerTokenBefore,
    markerAtEnd,
    markerInside,
    markerAtStart,
    markerFirstAfter,
    markerLater,
};

// Lines and columns count from 0, columns in bytes.
struct TSrcPos {
    orx::sl::String file;
    int line = 0;
    int column = 0;
};

// The tokens that a macro stands for have the position, the length and the line of its name.
struct TToken {
    int code = tokenEnd;
    EMarkerRelation marker = markerNone;
    uint32_t flags = 0;
    int length = 0;
    int32_t integer = 0;
    // A token may be read twice: as part of an argument, or after it was handed back to the scanner.
    bool isExpanded = false;  // it is taken for no macro any more
    bool isDelivered = false; // the grammar has seen it
    double real = 0;
    orx::sl::StringRef text;     // a name; a literal or comment without its marks; of a failure, the message
    orx::sl::StringRef spelling; // its bytes in the source; empty when it was made up
    TSrcPos pos;
    uint64_t row = 0; // names the line as it is written, whatever "#line" says; the next line has the next number
    orx::err::ErrorRef error; // of a failure: the record with its position

    const char* start() const { return spelling.begin(); }
    const char* end() const { return spelling.end(); }

    bool IsLast() const { return code == tokenEnd || code == tokenFailure; }
    bool IsTruth() const; // "true" or "false", which come as integers
    bool IsBeforeMarker() const { return marker == markerTokenBefore || marker == markerAtEnd; }
    bool IsAtMarker() const { return marker >= markerAtEnd && marker <= markerAtStart; }
    bool IsOnLineOf(const TToken& other) const { return row == other.row; } // two blocks of a page never are
    bool IsInLaterText(const TToken& other) const { return row >> 32 > other.row >> 32; } // one that was opened later
    int GetWrittenLine() const { return int(uint32_t(row)); }                             // outside a page

    void Decode(); // resolves the escapes in the text, once

    // Wherever they stand.
    bool operator==(const TToken& other) const;
};

using TTokenList = orx::sl::List<TToken>;

TToken& AppendClearedToken(TTokenList& list);

// From line `from` of the file on, the tokens move down by `lines`; those of that line also right by `columns`.
void ShiftPositionList(TTokenList& list, std::string_view file, int from, int lines, int columns);

// Gives the tokens of a text, in their order, their relation to the marker.
class MarkerTracker {
public:
    void Arm(int line, int column); // -1: there is no marker
    void Classify(TToken& token);

private:
    EMarkerRelation RelationOf(const TToken& token) const;

    EMarkerRelation state_ = markerTokenBefore;
    int line_ = -1, column_ = -1;
};

}
