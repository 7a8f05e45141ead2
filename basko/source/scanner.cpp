#include "basko/source/scanner.h"

#include "common/basic/constants.h"
#include "system/text.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace kb {
namespace {

using text::isDigit;

bool isBit(char c) { return c == '0' || c == '1'; }
bool isHexDigit(char c) { return isDigit(c) || (text::lowerLetter(c) >= 'a' && text::lowerLetter(c) <= 'f'); }
bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool startsName(char c) {
    return (text::lowerLetter(c) >= 'a' && text::lowerLetter(c) <= 'z') || c == '_' || c == '!' || c == '$' || c == '~';
}
bool continuesName(char c) { return startsName(c) || isDigit(c); }

const char* skip(const char* p, bool (*belongs)(char)) {
    while (belongs(*p))
        ++p;
    return p;
}

// What \" means in the strings of the current line, from the first one on. It is the mode word.
enum EQuoteRule : uint32_t { quoteUndecided, quoteIsEscaped, quoteCloses };

class CScanStep {
public:
    CScanStep(kpp::TRagelParser& base, kpp::TScannerState& state)
        : base_(base), p_(state.p), eof_(state.eof), quoteRule_(state.mode) {}

    bool Run() {
        for (; isBlank(*p_); ++p_) {
            if (*p_ != '\n') continue;
            base_.NewLine(p_ + 1);
            quoteRule_ = quoteUndecided;
        }
        switch (*p_) {
        case '\0': return p_ == eof_;
        case '"': return String();
        case '`': return Characters();
        case '\'': Text(LineEnd(), 1, 0, tokenComment); break;
        case '#': Directive(); break;
        case '&': Ampersand(); break;
        case '=': Sign(1, tokenEqual); break;
        case '<': p_[1] == '>' ? Sign(2, tokenNotEqual) : p_[1] == '=' ? Sign(2, tokenLessEqual) : Sign(1, '<'); break;
        case '>': p_[1] == '=' ? Sign(2, tokenGreaterEqual) : Sign(1, '>'); break;
        default: startsName(*p_) ? Word() : isDigit(*p_) ? Decimal(0) : Sign(1, int8_t(*p_));
        }
        return true;
    }

private:
    const char* LineEnd() const { return std::find(p_, eof_, '\n'); }
    const char* MoveTo(const char* end) { return std::exchange(p_, end); }

    void Sign(size_t length, int code) {
        const char* end = p_ + length;
        base_.CreateToken(MoveTo(end), end, code);
    }
    TToken& Text(const char* end, size_t prefix, size_t suffix, int code) {
        return base_.CreateStringToken(MoveTo(end), end, prefix, suffix, code);
    }
    void Integer(const char* end, size_t prefix, int radix) {
        base_.CreateIntegerToken(MoveTo(end), end, prefix, radix);
    }

    // count, !strcpy, End, True
    void Word() {
        const std::string_view word(p_, skip(p_, continuesName));
        const bool isTrue = text::sameName(word, "true");
        if (isTrue || text::sameName(word, "false"))
            base_.CreateIntegerValueToken(MoveTo(word.end()), word.end(), isTrue);
        else
            Text(word.end(), 0, 0, TokenStringMap::GetWordCode(word));
    }

    // 12, 1.5, 1., 1.5e-3
    void Decimal(size_t prefix) {
        const char* const digitsEnd = skip(p_ + prefix, isDigit);
        const char* end = *digitsEnd == '.' ? skip(digitsEnd + 1, isDigit) : digitsEnd;
        if (*end == 'e' || *end == 'E') {
            const char* exponent = end[1] == '+' || end[1] == '-' ? end + 2 : end + 1;
            if (isDigit(*exponent)) end = skip(exponent, isDigit);
        }
        if (end == digitsEnd) return Integer(end, prefix, 10);
        base_.CreateFpToken(MoveTo(end) + prefix, end);
    }

    // &hFF, &b101, and &12, which is 12
    void Ampersand() {
        const char letter = text::lowerLetter(p_[1]);
        if (letter == 'h' && isHexDigit(p_[2])) return Integer(skip(p_ + 2, isHexDigit), 2, 16);
        if (letter == 'b' && isBit(p_[2])) return Integer(skip(p_ + 2, isBit), 2, 2);
        isDigit(letter) ? Decimal(1) : Sign(1, '&');
    }

    // Up to the closing quote, or without one to the end of the line. Null at the end of the text.
    TToken* Quoted(const char* close, int code) {
        if (close == eof_) return nullptr;
        const size_t suffix = *close == *p_;
        return &Text(close + suffix, 1, suffix, code);
    }

    // `A` and `\`: there are no escapes.
    bool Characters() {
        TToken* token = Quoted(std::find_if(p_ + 1, eof_, [](char c) { return c == '`' || c == '\n'; }), tokenInteger);
        if (token) token->integer = int32_t(basic::characterValue(token->text));
        return token;
    }

    // "a\tb", whose escapes stay in the text
    bool String() {
        const char* p = p_ + 1;
        for (; p != eof_ && *p != '"' && *p != '\n'; ++p)
            if (*p == '\\' && (p[1] == '\\' || (p[1] == '"' && IsQuoteEscaped()))) ++p;
        return Quoted(p, tokenLiteral);
    }

    // "a\"b" is one string. But the compiler ends a string at any quote, and "c:\" + "name" must be read as it does.
    bool IsQuoteEscaped() {
        if (quoteRule_ == quoteUndecided)
            quoteRule_ = LineEndsInString(true) && !LineEndsInString(false) ? quoteCloses : quoteIsEscaped;
        return quoteRule_ == quoteIsEscaped;
    }

    bool LineEndsInString(bool withEscapes) const {
        bool inString = false;
        for (const char *p = p_, *end = LineEnd(); p < end && (inString || *p != '\''); ++p) {
            if (*p == '"') inString = !inString;
            if (*p == '\\' && inString && withEscapes) ++p;
        }
        return inString;
    }

    // "#ifdef", "# If". The line of any other one is passed over: C's headers have "#include" and "#pragma".
    void Directive() {
        static constexpr std::pair<std::string_view, int> directives[] = {
            {"ifdef", directiveIfdef},   {"ifndef", directiveIfndef}, {"if", directiveIf},
            {"else", directiveElse},     {"elif", directiveElif},     {"endif", directiveEndif},
            {"define", directiveDefine}, {"undef", directiveUndef},   {"line", directiveLine},
        };
        const std::string_view rest(skip(p_ + 1, [](char c) { return c == ' ' || c == '\t'; }), eof_);
        for (const auto& [name, code] : directives)
            if (text::sameName(rest.substr(0, name.size()), name)) return Sign(rest.data() - p_ + name.size(), code);
        if (text::sameName(rest.substr(0, strlen("error")), "error"))
            Text(LineEnd(), rest.data() - p_ + strlen("error"), 0, directiveError);
        else
            MoveTo(LineEnd());
    }

    kpp::TRagelParser& base_;
    const char*& p_;
    const char* const eof_;
    uint32_t& quoteRule_;
};

}

bool IsGoodNumber(const TToken& number) {
    if (number.flags & kpp::flagOverflow || std::isinf(float(number.real))) return false;
    const std::string_view spelling = number.spelling.GetView();
    if (spelling.starts_with('`')) return !number.text.IsEmpty() && number.text.GetView().size() <= 4;
    if (spelling.empty()) return true;
    const char* end = spelling.end();
    while (*end && std::strchr("uUlLfF", *end)) // in headers that only C reads
        ++end;
    return !continuesName(*end);
}

const kpp::TScannerCallbacks scannerCallbacks{
    .exec = [](kpp::TRagelParser& base, kpp::TScannerState& state) { return CScanStep(base, state).Run(); },
    .lineDirective = directiveLine,
};

}
