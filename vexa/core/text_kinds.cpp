#include "vexa/core/text_kinds.h"

#include "interfaces/colra.h"
#include "system/text.h"
#include "vexa/core/languages.h"

namespace vexa {

static TextKind kindInPageWithBasic(int style) {
    namespace styles = colra::html_style;
    switch (style) {
    case styles::basicComment: return TextKind::lineComment;
    case styles::comment:
    case styles::serverComment:
    case styles::sgmlComment:
    case styles::jsBlockComment:
    case styles::jsLineComment:
    case styles::jsDocComment:
    case styles::vbComment: return TextKind::blockComment;
    default:
        if (style >= styles::jsStart && style <= styles::jsRegex) return TextKind::script;
        return style >= styles::basicMarker ? TextKind::code : TextKind::markup;
    }
}

TextKind textKindOf(EKvLang language, int style) {
    namespace styles = colra::c_style;
    if (language == EKvLang_Html) return kindInPageWithBasic(style);
    if (language == EKvLang_Basic) return style == colra::basic_style::comment ? TextKind::lineComment : TextKind::code;
    switch (style) {
    case styles::lineComment: return TextKind::lineComment;
    case styles::blockComment:
    case styles::htmlComment: return TextKind::blockComment;
    case styles::htmlText:
    case styles::htmlTag: // also behind the "<" of a script's comparison
    case styles::htmlName:
    case styles::htmlString: return language == EKvLang_HtmlC ? TextKind::script : TextKind::code;
    default: return TextKind::code;
    }
}

bool isSameWord(EKvLang language, std::string_view a, std::string_view b) {
    return codeLanguageOf(language) == EKvLang_C ? a == b : text::sameName(a, b);
}

}
