#include "common/kpp/face/parser_impl.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace {

template <class T> T& madeOnFirstUse(Ref<T>& object) {
    if (!object) object = com::make<T>();
    return *object;
}

void tellSink(const Ref<IKvIncludeMgr>& includeMgr, const kpp::TToken& token, IKvError& error) {
    if (const auto sink = includeMgr.as<IKvErrorSink>())
        com::check(sink->OnError(Bstr(token.pos.file.GetView()), &error));
}

// Gives the number of lines that were there to be dropped.
LONG dropLines(std::string_view& text, LONG count) {
    for (LONG dropped = 0; dropped < count; ++dropped) {
        const size_t end = text.find('\n');
        if (end == text.npos) return text = {}, dropped;
        text.remove_prefix(end + 1);
    }
    return std::max(count, 0);
}

// Three or more signs, and nothing else but blanks.
bool isDelimiterComment(std::string_view text) {
    const auto isSign = [](unsigned char c) { return c < 128 && std::ispunct(c); };
    const auto isBlank = [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); };
    const size_t signs = std::ranges::count_if(text, isSign);
    return signs >= 3 && signs + std::ranges::count_if(text, isBlank) == text.size();
}

}

HRESULT IKvParserImpl::put_CustomDefines(BSTR value) {
    return com::guard([&] { customDefines = text::narrow(terminatedText(value)); });
}

bool IKvParserImpl::BeginParse(kpp::CPreProcessor& preprocessor, EKvParse kind, BSTR path, std::string_view text) {
    if (!module) throw com::ComError(E_POINTER);
    parseKind = kind;
    filePath = text::narrow(terminatedText(path));
    FetchManagers();

    preprocessor.onMissingEndif = std::bind_front(&IKvParserImpl::OnMissingEndif, this);
    preprocessor.onExcludedCode = nullptr;
    if (kind == EKvParse_Module) preprocessor.onExcludedCode = std::bind_front(&IKvParserImpl::OnUndefinedCode, this);
    if (kind == EKvParse_CodeAssist) preprocessor.marker.Arm(markerLine, markerColumn);

    const LONG firstLine = kind == EKvParse_CodeAssist ? dropLines(text, startLine) : 0;
    if (!preprocessor.PushSource(filePath, text)) return false;
    if (firstLine != 0) preprocessor.ShiftPositions(0, firstLine, -1);
    return true;
}

void IKvParserImpl::FetchManagers() {
    allocInfo = com::get(*module, &IKvModule::get_AllocInfo);
    typeMgr = com::get(*module, &IKvModule::get_TypeMgr);
    constMgr = com::get(*module, &IKvModule::get_ConstMgr);
    variableMgr = com::get(*module, &IKvModule::get_VariableMgr);
    functionMgr = com::get(*module, &IKvModule::get_FunctionMgr);
    declMgr = com::get(*module, &IKvModule::get_DeclMgr);
    scopeMgr = com::get(*module, &IKvModule::get_ScopeMgr);
    fileMgr = com::get(*module, &IKvModule::get_FileMgr);
    macroMgr = com::get(*module, &IKvModule::get_MacroMgr);
    operatorMgr = com::get(*module, &IKvModule::get_OperatorMgr);
    moveMgr = com::get(*module, &IKvModule::get_MoveMgr);
    codeGenMgr = com::get(*module, &IKvModule::get_CodeGenMgr);
    currentScope = globalScope = com::get(*scopeMgr, &IKvScopeMgr::get_GlobalScope);
}

void IKvParserImpl::EndParse(const kpp::CPreProcessor& preprocessor) {
    if (snippet && snippet->text.empty()) snippet = nullptr;
    if (autoComplete) ReportMacros(preprocessor.macros, *macroMgr, allMacros);
    if (parseKind != EKvParse_Module) return;
    ReportMacros(preprocessor.macros, *macroMgr, macrosOfSources);
    if (macroChanges_ != preprocessor.macros.GetChangeCount() || !CanBeResumed(preprocessor.macros))
        com::check(module->ClearReparsePoints(-1));
}

void IKvParserImpl::AddReparsePoint(LONG line, uint64_t macroChanges) {
    if (std::exchange(macroChanges_, macroChanges) != macroChanges) com::check(module->ClearReparsePoints(-1));
    com::check(module->AddReparsePoint(line));
}

void IKvParserImpl::OnError(const kpp::TToken& token, std::string_view message) {
    const auto error = com::make<CKvError>(token.pos.line, token.pos.column, token.length);
    tellSink(includeMgr, token, *error);
    if (!IsInModuleFile(token)) return;
    madeOnFirstUse(errorList).items.push_back(error);
    if (!token.IsAtMarker()) return;
    FillQuickInfo(EKvQuickInfo_Text, token.pos, token.pos, token.length);
    quickInfo->scope = globalScope;
    quickInfo->text = message;
}

void IKvParserImpl::OnSilentError(const kpp::TToken& token) const {
    tellSink(includeMgr, token, *com::make<CKvError>(token.pos.line, token.pos.column, token.length));
}

void IKvParserImpl::MarkFailure(kpp::TParser& tokens) {
    const kpp::TToken& token = tokens.GetToken();
    if (token.code == kpp::tokenFailure) OnError(token, token.text.GetView());
}

void IKvParserImpl::OnUndefinedCode(const kpp::TToken& first, const kpp::TToken& last) {
    if (first.pos.file != last.pos.file || !IsInModuleFile(first)) return;
    madeOnFirstUse(excluded).items.push_back(
        com::make<CKvSourceCodeRange>(first.pos.line, first.pos.column, last.pos.line, last.pos.column));
}

void IKvParserImpl::OnMissingEndif(const kpp::TSrcPos& directive) const {
    if (const auto sink = includeMgr.as<IKvErrorSink>())
        com::check(sink->OnMissingEndif(Bstr(directive.file.GetView()), directive.line));
}

bool IKvParserImpl::IsInModuleFile(const kpp::TToken& token) const {
    return module && token.pos.file == com::get(*module, &IKvModule::get_FilePath);
}

std::vector<LONG>& IKvParserImpl::GetDelimiterLines() { return madeOnFirstUse(delimiters).items; }

void IKvParserImpl::AddDelimiter(kpp::TParser& scanner) {
    const LONG line = scanner.GetCurrentToken().pos.line;
    const kpp::TToken& next = scanner.GetToken(0, kpp::keepComments);
    if (detectsDelimiterComments && next.code == kpp::tokenComment && isDelimiterComment(next.text)) return;
    GetDelimiterLines().push_back(line);
}

size_t IKvParserImpl::GetMaxScopeLevel() const {
    constexpr size_t withoutBrowser = 100;
    return browser ? com::get(*browser, &IKvBrowser::get_MaxScopeLevel) : withoutBrowser;
}

BSTR IKvParserImpl::PathOf(const kpp::TSrcPos& position) {
    if (position.file != lastFile_) lastPath_ = (lastFile_ = position.file).GetView();
    return lastPath_;
}
