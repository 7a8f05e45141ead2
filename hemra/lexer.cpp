#include "hemra/lexer.h"

namespace hemra {
namespace {

constexpr uint32_t modeCode = 1;

// "a \" b" or `a \` b`, at most to the end of the line. Gives where scanning goes on; null is a failure.
const char* skipString(const char* quote, const char* eof) {
    const char* behindEscape = nullptr;
    for (const char* p = quote + 1; p != eof; ++p) {
        if (*p == *quote || *p == '\n') return p + 1;
        if (*p != '\\') continue;
        behindEscape = ++p;
        if (p == eof || *p == '\n') return p;
    }
    return quote + 1 == eof ? eof : behindEscape;
}

bool seesComment(const char* p, uint32_t mode) { return mode & modeC ? p[0] == '/' && p[1] == '/' : *p == '\''; }

// To the end of the line or of the code.
const char* skipComment(const char* p, const char* eof) {
    while (++p != eof && *p != '\n' && !(p[0] == '?' && p[1] == '>'))
        ;
    return p;
}

// In C the quotes in /* 5" */ and '"' open no string.
const char* skipCode(const char* p, const char* eof, uint32_t mode) {
    if (seesComment(p, mode)) return skipComment(p, eof);
    const std::string_view rest(p, size_t(eof - p));
    if (mode & modeC && rest.starts_with("/*")) {
        const size_t end = rest.find("*/", 2);
        return end == rest.npos ? eof : p + end + 2;
    }
    return *p == '"' || *p == '`' || *p == '\'' ? skipString(p, eof) : p + 1;
}

bool scanToMarker(kpp::TRagelParser& base, kpp::TScannerState& state) {
    const bool isInCode = state.mode & modeCode;
    const std::string_view marker = isInCode ? "?>" : "<?";

    const char* p = state.p;
    bool isValid = true;
    while (isValid && p != state.eof && !(p[0] == marker[0] && p[1] == marker[1])) {
        const char* next = isInCode ? skipCode(p, state.eof, state.mode) : p + 1;
        isValid = next != nullptr;
        if (isValid) p = next;
    }
    base.NewLines(state.p, p);
    state.p = p;
    if (!isValid || p == state.eof) return isValid;

    state.p += marker.size();
    state.mode ^= modeCode;
    base.CreateToken(p, state.p, isInCode ? tokenClose : tokenOpen);
    return true;
}

}

CLexer::CLexer() : TRagelParser({.exec = scanToMarker}) {}

}
