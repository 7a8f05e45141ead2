// #include, #includeb and #includepp. The include manager has a file either as a module or as a text.

#include "celko/parser/parser.h"
#include "common/kpp/face/macro_exchange.h"
#include "common/tools/directives.h"

namespace kc {

// One that fails gets its mark, and the parse goes on.
void CParser::ParseInclude() {
    const int directive = PeekInput().code;
    macros.NextToken();
    const TToken name = PeekInDirective();
    CompleteIncludeName(name);
    if (name.code == tokenFailure) return; // its turn will come
    if (name.code == tokenLiteral || name.code == tokenIncludeLiteral || name.code == tokenIdentifier)
        macros.NextToken();
    if (name.marker >= kpp::markerFirstAfter) return;

    const orx::sl::String path = ResolveIncludePath(name, name.code == tokenLiteral);
    if (!path.IsEmpty() && IsToBeRead(directive, path)) IncludeFile(directive, path);
}

// With its relation to the marker, which remains to be met by a token of the grammar.
TToken CParser::PeekInDirective() {
    while (macros.GetToken().code == '\\')
        macros.NextToken();
    TToken token = macros.GetToken();
    kpp::MarkerTracker(marker).Classify(token);
    return token;
}

// A "<" that is still open is a token of its own, and the marker may be several tokens behind it.
void CParser::CompleteIncludeName(const TToken& name) {
    if (name.code == '<' && name.IsBeforeMarker() && name.pos.line == markerLine)
        PrepareAutoComplete(EKvAutoComplete_IncludeList, {name.pos.file, name.pos.line, name.pos.column + 1});
    else if (name.code == tokenEnd && name.IsAtMarker())
        PrepareAutoComplete(EKvAutoComplete_IncludeList, name.pos);
    else
        OfferIncludeList(name);
}

// Only #include reads a file again, and only if nothing else has brought it and it has no "#pragma once".
bool CParser::IsToBeRead(int directive, const orx::sl::String& path) {
    if (directive == directiveInclude) return !RegisterInclude(path).once;
    if (includes.Find(path)) return false;
    RegisterInclude(path).once = true;
    return true;
}

void CParser::IncludeFile(int directive, const orx::sl::String& path) {
    if (directive != tokenIncludePp) ListIncludedFile(path);
    // Among a structure's members, or with another packing, a header has not the meaning of its own parse.
    const bool isPlain = directive != tokenIncludePp && packing == defaultPacking && braceDepth_ == 0;
    TIncludedFile file = FetchIncludedFile(path, macros, isPlain);
    if (directive == tokenIncludeB && !file.module) file.module = ParseBasicHeader(path, file.text);

    if (!file.module) {
        if (directive == directiveInclude) PushSource(path, file.text);
        if (directive == tokenIncludePp) PushSource(path, KeepDirectiveLines(file.text));
    } else {
        ImportWithMacros(*file.module, *this);
        if (directive == tokenIncludeB) basicHeaders_.push_back(file.module);
    }
}

// As under the compiler, it sees the platform, the BASIC headers before it and all macros so far. Null when it fails.
Ref<IKvModule> CParser::ParseBasicHeader(std::string_view path, std::string_view text) {
    if (!browser || text.empty()) return nullptr;
    const Ref<IKvModule> header = com::call(*browser, &IKvBrowser::CreateModule);
    com::check(header->put_FilePath(Bstr(path)));
    for (const Ref<IKvModule>& earlier : basicHeaders_)
        com::check(header->Import(earlier.get()));
    std::vector<Ref<IKvModule>> basicModules = basicHeaders_;
    if (Ref<IKvModule> platform; browser->get_PlatformModule(platform.put()), platform)
        basicModules.push_back(platform);
    kpp::HandToBasicHeader(*header, macros, basicModules);

    const Ref<IKvParser> parser = com::call(*browser, &IKvBrowser::CreateParser, EKvLang_Basic);
    com::check(parser->put_Module(header.get()));
    com::check(parser->put_IncludeMgr(includeMgr.get()));
    com::check(parser->put_Browser(browser.get()));
    return SUCCEEDED(parser->Parse(EKvParse_Module, Bstr(path), text.data(), text.size())) ? header : nullptr;
}

}
