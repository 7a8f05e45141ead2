// The three kinds of parse, and the loops over a file and over a page.

#include "celko/parser/parser.h"

namespace kc {

CPreProcessorLexer::CPreProcessorLexer() : CPreProcessor(serviceScanner, GetServiceTokenName, false) {
    packing = defaultPacking;
    DefineVersionMacros(macros);
}

CParser::CParser() {
    macros.functionName = [this] { return function_ ? com::get(*function_, &IKvSrcItem::get_Name) : ""; };
}

HRESULT CParser::Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) {
    if (!text && length != 0) return com::fail(E_POINTER);
    return com::guard([&] {
        if (kind == EKvParse_Delimiters) return ScanDelimiters({text, length});
        if (BeginParse(*this, kind, path, {text, length})) ParseText();
        EndParse(*this);
    });
}

// The lines on which outermost blocks end, unless the author has drawn a line of their own below.
void CParser::ScanDelimiters(std::string_view text) {
    GetDelimiterLines();
    CLexer lexer;
    lexer.PushInput(nullptr, "", text);
    for (int depth = 0; !lexer.GetToken().IsLast() && !IsCancelled();) {
        const int code = lexer.GetToken().code;
        lexer.NextToken();
        if (code == '{') ++depth;
        if (code == '}' && --depth == 0) AddDelimiter(lexer);
    }
}

void CParser::ParseText() {
    evaluator_.emplace(*module);
    nameScope_ = currentScope;
    PrepareAutoComplete(EKvAutoComplete_Word, GetMarkerPos()); // unless something better comes
    InjectProjectDefines(*this);
    DefineModuleMacros(*this);

    isHtml ? ParsePage() : ParseModule();

    MarkFailure(*this);
    comments_.HandOut();
}

bool CParser::HasWorkLeft() { return HasTokensLeft() && GetToken().marker < kpp::markerFirstAfter; }

// Between two items that both fail, nobody knows whether this is the file's level: no later parse begins there.
void CParser::ParseModule() {
    for (bool succeeded = true; HasWorkLeft();) {
        const std::optional<TReparsePoint> point = TakeReparsePoint();
        const bool followsSuccess = succeeded;
        if (!Accept(';')) succeeded = ParseModuleItem();
        if (point && (followsSuccess || succeeded)) AddReparsePoint(point->line, point->macroChanges);
    }
}

bool CParser::ParseModuleItem() {
    if (Peek() == keywordObject) return ParseObjects();
    if (Peek() == keywordProperty) return ParseProperty();
    if (Peek() == '{' && BeginsStatement()) return PassStatement(), false; // a body whose head makes no sense
    const size_t start = GetConsumedCount();
    const bool succeeded = ParseExternalDeclaration();
    if (GetConsumedCount() == start) Take();
    return succeeded;
}

// The line at which the next item begins, with the comments above it, if nothing else ends on that line.
std::optional<CParser::TReparsePoint> CParser::TakeReparsePoint() {
    if (commentReparsePoint_) return std::exchange(commentReparsePoint_, std::nullopt);
    const TToken& token = GetToken();
    if (token.pos.line == 0 || token.IsOnLineOf(GetCurrentToken()) || !CanResumeAt(token)) return std::nullopt;
    return ReparsePointAt(token);
}

// A parse that begins in the middle knows nothing of open conditions, "#pragma pack" and "#line".
bool CParser::CanResumeAt(const TToken& token) const {
    return parseKind == EKvParse_Module && !(token.flags & kpp::flagNested) && GetConditionalNesting() == 0 &&
           packing == defaultPacking && token.pos.line == token.GetWrittenLine();
}

// The code of a page is statements. No brace ends them, so one that fails costs only itself.
void CParser::ParsePage() {
    InScope([&] {
        if (autoComplete) autoComplete->scope = currentScope;
        while (HasWorkLeft())
            if (!Accept('}')) PassStatement();
        return true;
    });
}

}
