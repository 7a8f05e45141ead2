#include "colra/lexers.h"

#include <cstdio>
#include <new>

namespace {

using namespace colra;

template <class Lexer, auto... arguments> ILexer* create() { return new (std::nothrow) Lexer(arguments...); }

constexpr struct {
    const char* name;
    LexerFactory factory;
} lexers[] = {
    {"kavor_basic", create<LexKvBasic>},
    {"kavor_html", create<LexKvHtml>},
    {"kavor_c", create<LexKvC, false>},
    {"kavor_htmlc", create<LexKvC, true>},
};

}

int GetLexerCount() { return int(std::size(lexers)); }

void GetLexerName(unsigned index, char* name, int length) {
    if (name && length > 0)
        std::snprintf(name, size_t(length), "%s", index < std::size(lexers) ? lexers[index].name : "");
}

LexerFactory GetLexerFactory(unsigned index) { return index < std::size(lexers) ? lexers[index].factory : nullptr; }
