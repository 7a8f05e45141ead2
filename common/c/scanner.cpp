#include "common/c/scanner.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kc {

namespace {

// The low byte of the mode word: what the line has been so far.
enum LineMode : uint8_t {
    inCode = 0,
    inInclude = 2,   // <name> is a token
    inPragma = 3,    // "once", "pack" and "message" are
    inCondition = 4, // "defined" is
    inDefine = 5,    // "#" and "##" are
    atPageStart = 7,
};
static_assert(pageMode == (kpp::modePage | atPageStart));

struct Directive {
    std::string_view word;
    int code;
    LineMode mode = inCode;
};

constexpr Directive directives[] = {
    {"define", directiveDefine, inDefine},
    {"undef", directiveUndef},
    {"if", directiveIf, inCondition},
    {"elif", directiveElif, inCondition},
    {"ifdef", directiveIfdef},
    {"ifndef", directiveIfndef},
    {"else", directiveElse},
    {"endif", directiveEndif},
    {"include", directiveInclude, inInclude},
    {"includeb", tokenIncludeB, inInclude},
    {"includepp", tokenIncludePp, inInclude},
    {"pragma", directivePragma, inPragma},
    {"message", directiveMessage},
    {"error", directiveError},
    {"line", tokenLine},
};

constexpr bool isBinary(char c) { return c == '0' || c == '1'; }
constexpr bool isOctal(char c) { return c >= '0' && c <= '7'; }
constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool isLetter(char c, char lowerCase) { return (c | 0x20) == lowerCase; }
constexpr bool isHex(char c) { return isDigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f'); }
constexpr bool isSuffix(char c) { return isLetter(c, 'u') || isLetter(c, 'l'); }
constexpr bool beginsWord(char c) { return ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c == '_'; }
constexpr bool continuesWord(char c) { return beginsWord(c) || isDigit(c); }
constexpr bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

// The zero byte behind the text ends every run.
template <bool belongs(char)> const char* skip(const char* p) {
    while (belongs(*p))
        ++p;
    return p;
}

// Behind the line end that stands at p, or null.
const char* behindLineEnd(const char* p) {
    return p[0] == '\n' ? p + 1 : p[0] == '\r' && p[1] == '\n' ? p + 2 : nullptr;
}

// A way to read the digits at some place.
struct Number {
    const char* end;
    int prefix = 0;
    int radix = 10; // 0: a real number
};

// "1.5", "1.5e-3", "1e5"
const char* endOfReal(const char* behindDigits) {
    const char* p = behindDigits;
    if (p[0] == '.' && isDigit(p[1])) p = skip<isDigit>(p + 1);
    if (!isLetter(*p, 'e')) return p;
    const char* exponent = p[1] == '+' || p[1] == '-' ? p + 2 : p + 1;
    return isDigit(*exponent) ? skip<isDigit>(exponent) : p;
}

// "0FFh". No number has so many digits, and without a limit "1b1b1b..." would be searched anew for each of its tokens.
const char* endOfHexWithSuffix(const char* behindDigits) {
    const char* p = behindDigits;
    while (isHex(*p) && p - behindDigits < 64)
        ++p;
    return isLetter(*p, 'h') ? p + 1 : behindDigits;
}

// The longest reading wins: "1e5" is real and "1e5h" hexadecimal, "017" octal and "019" decimal.
Number longestNumber(const char* start) {
    const char* behindDigits = skip<isDigit>(start);
    Number best{behindDigits};
    const auto consider = [&](Number other) {
        if (other.end > best.end) best = other;
    };
    if (start[0] == '0') {
        if (behindDigits > start + 1 && skip<isOctal>(start) == behindDigits) best = {behindDigits, 1, 8};
        if (isLetter(start[1], 'x') && isHex(start[2])) consider({skip<isHex>(start + 2), 2, 16});
        if (isLetter(start[1], 'b') && isBinary(start[2])) consider({skip<isBinary>(start + 2), 2, 2});
    }
    if (isLetter(*behindDigits, 'b') && skip<isBinary>(start) == behindDigits) consider({behindDigits + 1, 0, 2});
    consider({endOfHexWithSuffix(behindDigits), 0, 16});
    consider({endOfReal(behindDigits), 0, 0});
    return best;
}

struct Operator {
    int code;
    int length = 2;
};

Operator operatorAt(const char* p) {
    const Operator single{uint8_t(*p), 1};
    const auto orWithEquals = [&](int code) { return p[1] == '=' ? Operator{code} : single; };
    const bool doubled = p[1] == p[0];
    switch (*p) {
    case '=': return orWithEquals(tokenEqual);
    case '!': return orWithEquals(tokenNotEqual);
    case '*': return orWithEquals(tokenMulAssign);
    case '/': return orWithEquals(tokenDivAssign);
    case '%': return orWithEquals(tokenModAssign);
    case '^': return orWithEquals(tokenXorAssign);
    case '&': return doubled ? Operator{tokenAnd} : orWithEquals(tokenAndAssign);
    case '|': return doubled ? Operator{tokenOr} : orWithEquals(tokenOrAssign);
    case '+': return doubled ? Operator{tokenIncrement} : orWithEquals(tokenAddAssign);
    case '-':
        if (p[1] == '>') return {tokenArrow};
        return doubled ? Operator{tokenDecrement} : orWithEquals(tokenSubAssign);
    case '<':
        if (!doubled) return orWithEquals(tokenLessEqual);
        return p[2] == '=' ? Operator{tokenShlAssign, 3} : Operator{tokenShiftLeft};
    case '>':
        if (!doubled) return orWithEquals(tokenGreaterEqual);
        return p[2] == '=' ? Operator{tokenShrAssign, 3} : Operator{tokenShiftRight};
    case ':': return doubled ? Operator{tokenScope} : single;
    case '.': return doubled && p[2] == '.' ? Operator{tokenEllipsis, 3} : single;
    default: return single;
    }
}

// One run, up to the next token.
class Scanner {
public:
    Scanner(kpp::TRagelParser& base, kpp::TScannerState& state, bool forService)
        : base_(base), state_(state), p_(state.p), end_(state.eof), mode_(state.mode), forService_(forService) {}

    bool Run();

private:
    enum class Found { nothing, token, error };

    Found Step();
    Found Word();
    Found NumberConstant();
    Found Quoted();
    Found LineComment();
    Found BlockComment();
    Found Backslash();
    Found Hash();
    Found AngleName();
    Found PageText();
    Found Punctuation();

    int CodeOf(std::string_view word) const;
    LineMode lineMode() const { return LineMode(mode_ & 0xFF); }
    void SetLineMode(LineMode mode) { mode_ = (mode_ & ~0xFFu) | mode; }
    const char* Find(std::string_view what, const char* from) const { // the end of the text when it doesn't come
        const size_t size = size_t(end_ - from);
        return from + std::min(std::string_view(from, size).find(what), size);
    }
    Found Plain(int code, const char* end) {
        base_.CreateToken(std::exchange(p_, end), end, code);
        return Found::token;
    }
    Found Text(int code, const char* end, ptrdiff_t prefix, ptrdiff_t suffix) {
        base_.CreateStringToken(std::exchange(p_, end), end, size_t(prefix), size_t(suffix), code);
        return Found::token;
    }

    kpp::TRagelParser& base_;
    kpp::TScannerState& state_;
    const char*& p_;
    const char* const end_;
    uint32_t& mode_;
    const bool forService_;
};

bool Scanner::Run() {
    Found found = lineMode() == atPageStart ? PageText() : Found::nothing;
    while (found == Found::nothing && p_ != end_)
        found = Step();
    return found != Found::error;
}

Scanner::Found Scanner::Step() {
    p_ = skip<isBlank>(p_);
    if (beginsWord(*p_)) return Word();
    if (isDigit(*p_)) return NumberConstant();
    switch (*p_) {
    case '\0': return p_ == end_ ? Found::nothing : Found::error;
    case '\n':
        base_.NewLine(++p_);
        SetLineMode(inCode);
        return Found::nothing;
    case '"':
    case '\'': return Quoted();
    case '/': return p_[1] == '/' ? LineComment() : p_[1] == '*' ? BlockComment() : Punctuation();
    case '\\': return Backslash();
    case '#': return Hash();
    case '<': return lineMode() == inInclude ? AngleName() : Punctuation();
    case '?':
        if (p_[1] != '>' || !(mode_ & kpp::modePage)) return Punctuation();
        p_ += 2;
        base_.EndLine();
        return PageText();
    default: return Punctuation();
    }
}

Scanner::Found Scanner::Word() {
    const char* end = skip<continuesWord>(p_);
    const std::string_view word(p_, end);
    if (word == "true" || word == "false") {
        base_.CreateIntegerValueToken(std::exchange(p_, end), end, word == "true");
        return Found::token;
    }
    const int code = CodeOf(word);
    return code == tokenIdentifier ? Text(code, end, 0, 0) : Plain(code, end);
}

int Scanner::CodeOf(std::string_view word) const {
    if (lineMode() == inCondition && word == "defined") return tokenDefined;
    if (lineMode() == inPragma) {
        if (word == "once") return pragmaOnce;
        if (word == "pack") return pragmaPack;
        if (word == "message") return pragmaMessage;
    }
    return FindKeyword(word);
}

Scanner::Found Scanner::NumberConstant() {
    const char* start = p_;
    const Number number = longestNumber(start);
    if (number.radix) {
        p_ = skip<isSuffix>(number.end);
        base_.CreateIntegerToken(start, p_, size_t(number.prefix), number.radix);
    } else {
        p_ = number.end;
        base_.CreateFpToken(start, p_);
    }
    return Found::token;
}

// "a \"b\"" or 'a'. A line end closes what is left open, the end of the text doesn't.
Scanner::Found Scanner::Quoted() {
    const char quote = *p_;
    const char* p = p_ + 1;
    while (p < end_ && *p != quote && *p != '\n') {
        const char* nextLine = *p == '\\' ? behindLineEnd(p + 1) : nullptr;
        p = nextLine ? nextLine : p + (*p == '\\' ? 2 : 1);
    }
    if (p >= end_) return Found::error;
    const bool closed = *p == quote;
    const char* start = std::exchange(p_, p + closed);
    if (quote == '\'') {
        base_.CreateCharToken(start, p_, 1, closed);
    } else {
        kpp::TToken& literal = base_.CreateStringToken(start, p_, 1, closed, tokenLiteral);
        if (!closed) literal.flags |= kpp::flagOpen;
    }
    return Found::token;
}

// In a page it leaves the "?>" alone: <? i = 1; // first ?>
Scanner::Found Scanner::LineComment() {
    const std::string_view line(p_, Find("\n", p_));
    const size_t length = mode_ & kpp::modePage ? std::min(line.find("?>"), line.size()) : line.size();
    return Text(tokenComment, p_ + length, 2, 0);
}

// An editor shows what an open one has swallowed, and may have only a page's code without its "*/".
Scanner::Found Scanner::BlockComment() {
    const char* close = Find("*/", p_ + 2);
    const bool closed = close != end_;
    if (!closed && !forService_) return state_.isInComment = true, Found::error;
    if (std::find(p_, close, '\n') != close) SetLineMode(inCode);
    if (closed && forService_) return Text(tokenComment, close + 2, 2, 2);
    base_.NewLines(p_, close);
    p_ = closed ? close + 2 : close;
    return Found::nothing;
}

// Before a line end it continues a directive, for which the preprocessor must see it. Elsewhere the pair is nothing.
Scanner::Found Scanner::Backslash() {
    const char* nextLine = behindLineEnd(p_ + 1);
    if (!nextLine) return Punctuation();
    const Found found = lineMode() == inCode ? Found::nothing : Plain('\\', p_ + 1);
    base_.NewLine(p_ = nextLine);
    return found;
}

// "# define". Before any other word the "#" vanishes.
Scanner::Found Scanner::Hash() {
    if (lineMode() == inDefine) return p_[1] == '#' ? Plain(tokenConcatenate, p_ + 2) : Plain(tokenStringize, p_ + 1);

    const char* start = skip<isBlank>(p_ + 1);
    const char* end = skip<continuesWord>(start);
    const Directive* directive = std::ranges::find(directives, std::string_view(start, end), &Directive::word);
    if (directive == std::end(directives) || (directive->code == tokenLine && !forService_)) {
        SetLineMode(inCode);
        p_ = start;
        return Found::nothing;
    }
    SetLineMode(directive->mode);
    if (directive->code != directiveError) return Plain(directive->code, end);
    const char* lineEnd = Find("\n", end);
    return Text(directiveError, lineEnd - (lineEnd[-1] == '\r'), end - p_, 0);
}

// <sub/name.kh>
Scanner::Found Scanner::AngleName() {
    const char* close = p_ + std::strcspn(p_, ">\n");
    if (*close == '>') return Text(tokenIncludeLiteral, close + 1, 1, 1);
    SetLineMode(inCode);
    return Punctuation();
}

// Up to the next "<?", or to the end.
Scanner::Found Scanner::PageText() {
    const char* end = Find("<?", p_);
    const Found found = end != p_ || lineMode() == atPageStart ? Text(tokenPageText, end, 0, 0) : Found::nothing;
    if (end != end_) p_ += 2;
    base_.EndLine();
    SetLineMode(inCode);
    return found;
}

Scanner::Found Scanner::Punctuation() {
    const Operator found = operatorAt(p_);
    return Plain(found.code, p_ + found.length);
}

template <bool forService> bool scan(kpp::TRagelParser& base, kpp::TScannerState& state) {
    return Scanner(base, state, forService).Run();
}

}

const kpp::TScannerCallbacks compilerScanner{.exec = scan<false>};
const kpp::TScannerCallbacks serviceScanner{.exec = scan<true>, .lineDirective = tokenLine};

void DefineVersionMacros(kpp::CMacroProcessor& macros) {
    constexpr int major = 5, minor = 4, revision = 50;
    macros.DefineIntegerMacro("__KAVOR_C__", major * 256 + minor);
    macros.DefineIntegerMacro("__KAVOR_C_MAJOR__", major);
    macros.DefineIntegerMacro("__KAVOR_C_MINOR__", minor);
    macros.DefineIntegerMacro("__KAVOR_C_REVISION__", revision);
}

}
