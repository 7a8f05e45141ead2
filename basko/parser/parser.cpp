#include "basko/parser/parser.h"

#include "basko/source/scanner.h"
#include "common/tools/directives.h"

namespace kb {

HRESULT CParser::Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) {
    if (!text && length != 0) return com::fail(E_POINTER);
    return com::guard([&] {
        if (kind == EKvParse_Delimiters) return ScanDelimiters(path, {text, length});
        if (BeginParse(scanner_.emplace(*this), kind, path, {text, length})) ParseText();
        EndParse(*scanner_);
    });
}

// The editor draws a line below each procedure, and below each Enum and Type outside them.
void CParser::ScanDelimiters(BSTR path, std::string_view text) {
    CLexer scanner(bstrUtf8(path), text);
    GetDelimiterLines();
    bool isInProcedure = false;
    while (!scanner.GetToken().IsLast() && !IsCancelled()) {
        const int previous = scanner.GetCurrentToken().code, code = scanner.GetToken().code;
        scanner.NextToken();
        if (IsSubOrFunction(code) && previous != keywordDeclare) isInProcedure = previous != keywordEnd;
        const bool isBlockWord = IsSubOrFunction(code) || code == keywordEnum || code == keywordType;
        if (previous == keywordEnd && isBlockWord && !isInProcedure) AddDelimiter(scanner);
    }
}

void CParser::ParseText() {
    scanner_->DefineForeignMacros(*macroMgr.as<IKvMacroContext>());
    InjectProjectDefines(*scanner_);
    InjectCustomDefines(*scanner_);
    DefineModuleMacros(*scanner_);
    scopeLimit_ = std::min<size_t>(GetMaxScopeLevel(), maxNesting);
    last_ = {};
    openBlocks_.clear();
    lastReparsePoint_ = 0;

    if (isHtml)
        ParseStatementBlock();
    else
        ParseModuleItems();
    MarkFailure(*scanner_);
    if (IsAnswerPending()) ParseAssistFallback();
}

// What begins no item is passed over, statements too.
void CParser::ParseModuleItems() {
    while (!IsFinished() && Peek().marker != kpp::markerLater) {
        if (parseKind == EKvParse_Module) AddReparsePoint(Peek());
        if (!ParseModuleItem()) Consume();
    }
}

// A later parse can begin here if it needn't know of an include or a condition that is open.
void CParser::AddReparsePoint(const TToken& first) {
    if (first.flags & kpp::flagNested || scanner_->GetConditionalNesting() != 0) return;
    if (first.pos.line > lastReparsePoint_)
        IKvParserImpl::AddReparsePoint(lastReparsePoint_ = first.pos.line, scanner_->macros.GetChangeCount());
}

// False when the next token begins none; an item that fails has still been taken.
bool CParser::ParseModuleItem() {
    if (IsOnThisLine() && (last_.code == keywordEnd || last_.code == keywordExit)) return false; // of a lost body
    switch (NextCode()) {
    case keywordEnum: ParseEnum(); break;
    case keywordType: ParseType(); break;
    case keywordProperty: ParseProperty() || SkipToEnd(keywordProperty); break;
    case keywordConst: ParseConst(); break;
    case keywordDim: ParseDim(); break;
    case keywordDeclare: ParseDeclare(); break;
    case keywordSub:
    case keywordFunction: ParseSubOrFunction(); break;
    case keywordObject: ParseObject(); break;
    case keywordSyscall:
    case keywordEvent: ParseFunctionDeclaration(); break;
    case keywordInclude:
    case keywordIncludePp: ParseInclude(); break;
    case keywordLibrary: ParseLibrary(); break;
    default: return NamesForeignMacro() && ParseModuleItem();
    }
    return true;
}

// The marker's line once more, for what the first pass has skipped: "lamp." outside any procedure.
void CParser::ParseAssistFallback() {
    if (!AppendAssistEndToken()) return;
    scanner_->Reset();
    for (const TToken& token : capturedTokens)
        scanner_->AppendToken(token);

    while (!IsFinished())
        ParseModuleItem() || ParseStatement();
}

// Include "ports.kbh", and IncludePp "ports.kh" for the macros alone
bool CParser::ParseInclude() {
    const bool takesMacrosOnly = Consume().code == keywordIncludePp;
    OfferIncludeList(Peek());
    if (NextCode() != tokenLiteral) return false;
    const orx::sl::String path = ResolveIncludePath(Consume(), true);
    if (path.IsEmpty()) return false;
    ListIncludedFile(path);

    // IncludePp leaves out the macros of further includes, which a module has. What a procedure includes is its own.
    const bool isLocal = !isHtml && currentScope != globalScope;
    const TIncludedFile file = FetchIncludedFile(path, scanner_->macros, !takesMacrosOnly && !isLocal);
    if (!file.module) {
        if (scanner_->HasForeignMacros()) scanner_->ForgetForeignMacrosOf(path);
        return scanner_->PushSource(path, takesMacrosOnly ? KeepDirectiveLines(file.text) : file.text);
    }
    ImportWithMacros(*file.module, *scanner_);
    return true;
}

// Library "net.kpl"
void CParser::ParseLibrary() {
    Consume();
    if (NextCode() == tokenLiteral) AddLibrary(Consume().text);
}

void CParser::AddLibrary(std::string_view name) {
    if (!name.empty()) com::check(com::get(*fileMgr, &IKvFileMgr::get_LibFileNameList)->Add(Bstr(name)));
}

}
