#include "bevo/source/lexer.h"

#include "bevo/diagnostics.h"
#include "bevo/source/keywords.h"
#include "common/basic/constants.h"

#include <charconv>
#include <cmath>
#include <cstdlib>

using Info = CKavorBasicTokenInfo;
using text::isDigit;

static bool is(char c, uint8_t classes) { return Info::charClasses[uint8_t(c)] & classes; }
static char printable(char c) { return c >= ' ' && c <= '~' ? c : '.'; }

void CLexProcessor::Push(std::string path, std::string content, InputKind kind) {
    const SourceText& source = sources_.emplace_back(std::move(path), std::move(content), inputs_.size());
    const char* start = source.content.data();
    const bool page = kind == InputKind::page;
    PARSE_CONTEXT input{.source = &source,
                        .cursor = start,
                        .end = start + source.content.size(),
                        .lineStart = start,
                        .block = inputs_.empty() ? 0 : inputs_.back().block,
                        .page = page,
                        .inText = page};
    if (inputs_.size() > maxDepth) throwError(input.position(), 901, "include depth limit exceeded (%d max)", maxDepth);
    inputs_.push_back(std::move(input));
}

static Token takeUnread(PARSE_CONTEXT& input) {
    const Token token = input.unread.back();
    input.unread.pop_back();
    return token;
}

Token CLexProcessor::GetRawToken() {
    while (true) {
        PARSE_CONTEXT& input = inputs_.back();
        if (!input.unread.empty()) return takeUnread(input);
        const Token token = input.page ? ReadPage(input) : ReadCode(input);
        if (token.kind != tokenEnd || inputs_.size() == 1) return token;
        inputs_.pop_back();
    }
}

const Token& CLexProcessor::PeekRawToken() {
    if (inputs_.back().unread.empty()) UngetRawToken(GetRawToken());
    return inputs_.back().unread.back();
}

void CLexProcessor::UngetRawToken(const Token& token) { inputs_.back().unread.push_back(token); }

void CLexProcessor::Warning(const Token& at, int code, std::string_view message) const {
    if (warnings_) printWarning(at.position, code, message);
}

Token CLexProcessor::ReadPage(PARSE_CONTEXT& input) {
    while (true) {
        if (input.inText) {
            Token text = ReadPageText(input);
            if (text.kind == tokenEnd || !text.text.empty()) return text;
        }
        Token token = ReadCode(input);
        if (token.kind != tokenHtmlClose) return token;
        input.inText = true;
    }
}

// A comment ends with its line; on a page also before "?>".
static const char* endOfComment(const PARSE_CONTEXT& input, const char* start) {
    std::string_view comment(start, size_t(input.end - start));
    comment = comment.substr(0, comment.find('\n'));
    if (input.page) comment = comment.substr(0, comment.find(Info::codeCloser));
    return comment.data() + comment.size();
}

static void skipBlanksAndComments(PARSE_CONTEXT& input) {
    const char* cursor = input.cursor;
    while (cursor != input.end) {
        if (is(*cursor, Info::blank)) {
            if (*cursor++ == '\n') input.startLine(cursor);
        } else if (*cursor == Info::lineComment) {
            cursor = endOfComment(input, cursor);
        } else {
            break;
        }
    }
    input.cursor = cursor;
}

// "text" or `c`: what stands up to the closing quote, which must be on the same line.
static std::string_view readQuoted(PARSE_CONTEXT& input) {
    const char quote = *input.cursor++;
    const char* start = input.cursor;
    while (input.cursor != input.end && *input.cursor != quote && *input.cursor != '\n')
        ++input.cursor;
    if (input.cursor == input.end || *input.cursor == '\n') throwError(input.position(), 1002, "newline in constant");
    return {start, size_t(input.cursor++ - start)};
}

static uint32_t charValue(const PARSE_CONTEXT& input, std::string_view characters) {
    if (characters.empty()) throwError(input.position(), 1003, "empty char constant");
    if (characters.size() > 4) throwError(input.position(), 1004, "too many chars in constant");
    return basic::characterValue(characters);
}

[[noreturn]] static void badNumber(const PARSE_CONTEXT& input) {
    throwError(input.position(), 1005, "invalid numerical constant");
}

// "12", "1.5e-2": digits, at most one point, an exponent. Gives true for a real.
static bool skipDecimal(PARSE_CONTEXT& input) {
    bool point = false, exponent = false;
    for (; input.cursor != input.end; ++input.cursor) {
        const char c = *input.cursor;
        if (isDigit(c)) continue;
        if (c == '.' && !point && !exponent) {
            point = true;
        } else if ((c == 'E' || c == 'e') && !exponent) {
            exponent = true;
            const char* sign = input.cursor + 1;
            if (sign != input.end && (*sign == '+' || *sign == '-')) input.cursor = sign;
        } else {
            break;
        }
    }
    return point || exponent;
}

static void convertReal(const PARSE_CONTEXT& input, std::string_view digits, Token& token) {
    const std::string number(digits);
    char* end = nullptr;
    token.real = float(strtod(number.c_str(), &end));
    if (*end) badNumber(input); // "1E+"
    token.kind = tokenReal;
    if (std::isinf(token.real)) throwError(input.position(), 1005, "floating-point constant is too big");
}

static void convertInteger(const PARSE_CONTEXT& input, std::string_view digits, int base, Token& token) {
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), token.integer, base);
    if (error == std::errc::result_out_of_range) throwError(input.position(), 1005, "integer constant is too big");
    if (error != std::errc() || end != digits.data() + digits.size()) badNumber(input);
    token.kind = tokenInteger;
}

// Skips "&H", "&B", or "&" alone, which means nothing.
static int readBase(PARSE_CONTEXT& input) {
    if (*input.cursor != '&') return 10;
    const char letter = ++input.cursor == input.end ? '\0' : *input.cursor;
    if (isDigit(letter)) return 10;
    const char lower = text::lowerLetter(letter);
    if (lower != 'h' && lower != 'b')
        throwError(input.position(), 1005, "invalid numerical constant: unknown base '%c'", printable(letter));
    ++input.cursor;
    return lower == 'h' ? 16 : 2;
}

// "&HFF", "&B101", "&12", "12", "1.5e-2"
static void readNumber(PARSE_CONTEXT& input, Token& token) {
    const int base = readBase(input);
    const char* start = input.cursor;
    bool real = false;
    if (base == 10)
        real = skipDecimal(input);
    else
        while (input.cursor != input.end && isxdigit(uint8_t(*input.cursor)))
            ++input.cursor;

    const std::string_view digits(start, size_t(input.cursor - start));
    const bool endsHere = input.cursor == input.end || *input.cursor == Info::lineComment ||
                          is(*input.cursor, Info::blank | Info::operatorChar);
    if (digits.empty() || !endsHere) badNumber(input);
    if (real)
        convertReal(input, digits, token);
    else
        convertInteger(input, digits, base, token);
    token.text = digits;
}

void CLexProcessor::readName(PARSE_CONTEXT& input, Token& token) {
    const char* start = input.cursor++;
    while (input.cursor != input.end && is(*input.cursor, Info::continuesName))
        ++input.cursor;
    token.text = {start, size_t(input.cursor - start)};
    token.name = &names_.find(token.text);
    token.kind = token.name->keyword ? token.name->keyword : tokenName;
}

// One character, or one of ">=", "<=", "<>" and "?>".
void CLexProcessor::readOperator(PARSE_CONTEXT& input, Token& token) {
    const char* start = input.cursor++;
    token.kind = *start;
    token.text = {start, 1};
    if (input.cursor == input.end || !is(*input.cursor, Info::operatorChar)) return;
    const char second = *input.cursor;
    if (*start == '>' && second == '=')
        token.kind = tokenGreaterEqual;
    else if (*start == '<' && second == '=')
        token.kind = tokenLessEqual;
    else if (*start == '<' && second == '>')
        token.kind = tokenNotEqual;
    else if (*start == '?' && second == '>')
        token.kind = tokenHtmlClose;
    else
        return;
    ++input.cursor;
    token.text = {start, 2};
}

Token CLexProcessor::ReadCode(PARSE_CONTEXT& input) {
    skipBlanksAndComments(input);
    Token token;
    token.position = input.position();
    if (input.cursor == input.end) return token;
    const char first = *input.cursor;
    if (is(first, Info::startsName)) {
        readName(input, token);
    } else if (is(first, Info::operatorChar)) {
        readOperator(input, token);
    } else if (isDigit(first) || first == '&') {
        readNumber(input, token);
    } else if (first == '"') {
        token.text = readQuoted(input);
        token.kind = tokenString;
    } else if (first == '`') {
        token.text = readQuoted(input);
        token.integer = charValue(input, token.text);
        token.kind = tokenInteger;
    } else {
        const size_t length = text::firstCharacter({input.cursor, size_t(input.end - input.cursor)}).length;
        const std::string shown = length > 1 ? std::string(input.cursor, length) : std::string(1, printable(first));
        throwError(token.position, 1001, "invalid char '%s' (%02x)", shown, uint8_t(first));
    }
    return token;
}

// The page's text up to the next "<?", which is skipped. The object file marks code with "~", so that character is
// written as "&#126;" in the text.
Token CLexProcessor::ReadPageText(PARSE_CONTEXT& input) {
    Token token;
    token.position = input.position();
    if (input.cursor == input.end) return token;
    const std::string_view rest(input.cursor, size_t(input.end - input.cursor));
    const size_t opener = rest.find(Info::codeOpener);
    token.kind = tokenHtml;
    token.text = rest.substr(0, opener);
    for (char c : token.text) {
        ++input.cursor;
        if (c == '\n') input.startLine(input.cursor);
    }
    if (opener != rest.npos) {
        input.cursor += Info::codeOpener.size();
        input.inText = false;
        ++input.block;
    }
    if (token.text.find('~') != token.text.npos) {
        std::string& text = pageTexts_.emplace_back();
        for (char c : token.text) {
            if (c == '~')
                text += "&#126;";
            else
                text += c;
        }
        token.text = text;
    }
    return token;
}
