// C takes in what is written in BASIC. With #includeb a header's declarations come as a module of their own, which the
// BASIC language service fills, and its macros as "#define" lines. With #includepp only a file's directives are read.

#include "cevo/compiler.h"
#include "cevo/include_manager.h"
#include "common/kpp/face/macro_exchange.h"
#include "common/model/lists.h"
#include "common/orx/io/mapping.h"
#include "common/tools/directives.h"
#include "interfaces/basko.h"
#include "system/files.h"

namespace cevo {

namespace {

Ref<IKvMacroList> macrosOf(IKvModule& module) {
    return com::get(*com::get(module, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
}

// What the parser has marked, as far as it lies on one line.
std::string_view markedText(std::string_view source, IKvError& error) {
    source = text::withoutByteOrderMark(source); // which takes no column
    for (LONG line = com::get(error, &IKvError::get_Line); line > 0; --line)
        source.remove_prefix(std::min(source.find('\n'), source.size() - 1) + 1);
    source = source.substr(0, source.find_first_of("\r\n"));
    return source.substr(std::min(size_t(com::get(error, &IKvError::get_Col)), source.size()),
                         size_t(com::get(error, &IKvError::get_Length)));
}

}

bool CCompiler::Tokenize() {
    const int code = PeekInput().code;
    return code == kc::tokenIncludeB || code == kc::tokenIncludePp ? ParseHeaderInclude() : CPreProcessor::Tokenize();
}

// #includeb "name.kbh"   #includepp <name.kbh>
bool CCompiler::ParseHeaderInclude() {
    const bool wantsDeclarations = PeekInput().code == kc::tokenIncludeB;
    const TToken* name = ReadIncludeName();
    if (!name) return false;
    const bool quoted = name->code == kpp::tokenLiteral;
    if (wantsDeclarations ? IncludeBasicHeader(name->text, quoted) : IncludeDirectivesOnly(name->text, quoted))
        return true;
    return !kpp::LastErrorHasPosition() && Fail(*name);
}

bool CCompiler::IncludeBasicHeader(std::string_view name, bool quoted) {
    const orx::sl::String path = FindIncludeFile(name, quoted);
    if (path.IsEmpty()) return false;
    return !RegisterIncludeOnce(path) || Succeeds([&] { ImportBasicHeader(path); });
}

bool CCompiler::IncludeDirectivesOnly(std::string_view name, bool quoted) {
    const orx::sl::String path = FindIncludeFile(name, quoted);
    if (path.IsEmpty()) return false;
    if (!RegisterIncludeOnce(path) || macros.scanner.IsOpen(path)) return true;
    orx::io::MappedFile file;
    return file.Open(path) && PushSource(path, KeepDirectiveLines(file.GetView()));
}

// False when some directive has brought it in before.
bool CCompiler::RegisterIncludeOnce(std::string_view path) {
    if (includes.Find(path)) return false;
    RegisterInclude(path).once = true;
    return true;
}

// A header sees the declarations and the macros of all before it.
void CCompiler::ImportBasicHeader(std::string_view path) {
    const Ref<IKvModule> header = CreateModule();
    check(header->put_FilePath(Bstr(path)));
    for (const Ref<IKvModule>& earlier : basicHeaders_)
        check(header->Import(earlier.get()));
    kpp::HandToBasicHeader(*header, macros, basicHeaders_);
    const size_t inheritedMacros = com::get(*macrosOf(*header), &IKvMacroList::get_Count);

    ParseBasicHeader(*header, path);

    basicHeaders_.push_back(header);
    RaisePlatformSize(com::get(*com::get(*header, &IKvModule::get_AllocInfo), &IKvAllocInfo::get_PlatformSize));
    PushModuleMacros(*header, inheritedMacros);
    check(module_->Import(header.get()));
}

void CCompiler::ParseBasicHeader(IKvModule& header, std::string_view path) {
    std::string source;
    Ref<IKvParser> parser;
    CheckHResult(com::guard([&] {
        source = files::readText(path);
        parser = com::create<IKvParser>(CLSID_KvBasicParser);
    }));
    const auto includeMgr = com::make<CKvIncludeMgr>(options_.includeDirectories);
    check(parser->put_Module(&header));
    check(parser->put_IncludeMgr(includeMgr.get()));
    check(parser->put_CustomDefines(Bstr(definesText)));
    CheckHResult(parser->Parse(EKvParse_Module, Bstr(path), source.data(), source.size()));

    // The parser serves the editor too, and goes on behind what it doesn't understand.
    if (!includeMgr->firstError) return;
    const auto& [file, error] = *includeMgr->firstError;
    const std::string text = files::exists(file) ? files::readText(file) : definesText;
    if (const std::string_view marked = markedText(text, *error); !marked.empty())
        SetCompilerError(errorSyntax, marked);
    else
        SetCompilerError(errorUnexpectedEnd); // of an "#if", a Type or a declaration
    kpp::SetNestedParseError({std::string_view(file), com::get(*error, &IKvError::get_Line)});
    throw CompileError();
}

// Those behind the first so many, and what the header has undefined.
void CCompiler::PushModuleMacros(IKvModule& header, size_t first) {
    const std::vector<Ref<IKvMacro>> all = itemsOf(macrosOf(header));
    std::string lines = kpp::UndefinedBy(header, macros);
    for (const Ref<IKvMacro>& macro : std::span(all).subspan(first))
        lines += text::format("#define %s %s\n", com::get(*macro, &IKvMacro::get_Name),
                              com::get(*macro, &IKvMacro::get_Value));
    if (!lines.empty()) PushSource("MACRO_DEFINITIONS", lines);
}

}
