#include "hemra/parser.h"

namespace hemra {

HRESULT CParser::get_Language(EKvLang* result) {
    return returnValue(embeddedLanguage == EKvLang_C ? EKvLang_HtmlC : EKvLang_Html, result);
}

HRESULT CParser::Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) {
    if (!browser) return com::fail(HRESULT_FROM_WIN32(errors::invalidState));
    if (!text && length != 0) return com::fail(E_POINTER);
    return com::guard([&] {
        std::string whole(std::string_view(text, length));
        if (kind != EKvParse_Delimiters)
            whole += "\n?>"; // as the compilers take a last block that isn't closed; an open string ends with its line
        CLexer page;
        page.PushInput(nullptr, text::narrow(terminatedText(path)), whole, embeddedLanguage == EKvLang_C ? modeC : 0);
        if (kind == EKvParse_Delimiters) return CollectDelimiters(page);

        const std::string code = JoinCodeBlocks(page);
        const bool isWanted = !code.empty() && (kind != EKvParse_CodeAssist || isMarkerInCode_);
        // A failure of the other parser only leaves the page without an answer.
        if (isWanted && !IsCancelled()) com::guard([&] { ParseEmbedded(kind, path, code); });
    });
}

// Null when there is no more. The token is good until the next one is taken.
const kpp::TToken* CParser::NextMarker(CLexer& page) const {
    if (IsCancelled() || page.GetToken().IsLast()) return nullptr;
    page.NextToken();
    return &page.GetCurrentToken();
}

void CParser::CollectDelimiters(CLexer& page) {
    std::vector<LONG>& lines = GetDelimiterLines();
    while (const kpp::TToken* marker = NextMarker(page))
        lines.push_back(marker->pos.line);
}

// "<p><? x = 1 ?></p>" gives "#line 1:6\r\n x = 1 \r\n".
std::string CParser::JoinCodeBlocks(CLexer& page) {
    const std::pair asked(markerLine, markerColumn);
    std::string code;
    kpp::TToken open;
    while (const kpp::TToken* marker = NextMarker(page)) {
        if (marker->code == tokenOpen) {
            open = *marker;
            continue;
        }
        code += text::format("#line %d:%d\r\n", open.pos.line + 1, open.pos.column + open.length + 1);
        code.append(open.end(), marker->start());
        code += "\r\n";
        isMarkerInCode_ |= std::pair(open.pos.line, open.pos.column + open.length) <= asked &&
                           asked <= std::pair(marker->pos.line, marker->pos.column);
    }
    return code;
}

void CParser::ParseEmbedded(EKvParse kind, BSTR path, std::string_view code) {
    const Ref<IKvParser> embedded = com::get(*browser, &IKvBrowser::CreateParser, embeddedLanguage);
    com::check(embedded->put_IsHtml(VARIANT_TRUE));
    com::check(embedded->put_Browser(browser.get()));
    com::check(embedded->put_Module(module.get()));
    com::check(embedded->put_IncludeMgr(includeMgr.get()));
    com::check(embedded->put_CodeAssist(codeAssist));
    com::check(embedded->put_MarkerLine(markerLine));
    com::check(embedded->put_MarkerCol(markerColumn));
    com::check(embedded->Parse(kind, Bstr(terminatedText(path)), code.data(), code.size()));
    TakeAnswers(*embedded);
}

// Its marks and its excluded code are not the page's.
void CParser::TakeAnswers(IKvParser& embedded) {
    if (!answers_.quickInfo) answers_.quickInfo = com::get(embedded, &IKvParser::get_QuickInfo);
    if (!answers_.tip) answers_.tip = com::get(embedded, &IKvParser::get_ArgumentTip);
    if (!answers_.list) answers_.list = com::get(embedded, &IKvParser::get_AutoComplete);
    if (!answers_.snippet) answers_.snippet = com::get(embedded, &IKvParser::get_Snippet);
    if (answers_.snippet && com::get(*answers_.snippet, &IKvSnippet::get_Snippet).empty()) answers_.snippet = nullptr;
}

}
