#pragma once
// What a piece of source text is, as far as the editor must know before it writes anything there.

#include "interfaces/modra.h"

#include <string_view>

namespace vexa {

// A line comment ends with its line. Markup is a page's text around its code, and script what runs in the browser;
// where the lexer doesn't know one from the other, it is script.
enum class TextKind { code, lineComment, blockComment, markup, script };
TextKind textKindOf(EKvLang language, int style); // by the lexer's style

// Only in C does the case of a name matter.
bool isSameWord(EKvLang language, std::string_view a, std::string_view b);

}
