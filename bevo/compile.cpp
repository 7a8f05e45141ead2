#include "bevo/compiler.h"
#include "bevo/object/object_tables.h"
#include "common/container/listed_name.h"
#include "common/tools/directives.h"
#include "common/tools/files.h"
#include "interfaces/mofa.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <cstring>
#include <set>

CBasicCompiler::CBasicCompiler(const CompilerOptions& options)
    : options(options), replacedFile(files::find(options.output)), preprocessor(options.warnings),
      commandLine{options.input, {}}, position{&commandLine, 0, 0},
      emitter({.code = uint8_t(options.codeBits / 8), .data = uint8_t(options.dataBits / 8)}),
      code(program, emitter, preprocessor.names(), position, options.warnings) {}
CBasicCompiler::~CBasicCompiler() = default;

void CBasicCompiler::CompileBasicFile() {
    CreateObjectFile();
    OpenScope(Program::globalScope);
    ParseDefines(options.debug);
    ParsePlatformHeaders();

    OpenMainSource(options.input, options.page ? SourceKind::page : SourceKind::basic);
    if (options.page)
        ParsePage("_html_" + std::string(path::fileNameOf(options.input)));
    else
        ParseGlobalScope();
    CloseScope();
    program.lines.dropEmptyLine(CodeSize());

    WriteObjectTables();
    SaveObjectFile();
}

// The condition decides whether a macro gets defined. What it leaves unread is an error like anything unexpected.
bool CBasicCompiler::EvaluateCondition() {
    OpenScope(Program::globalScope);
    ParseDefines(false);
    ParsePlatformHeaders();

    std::string marker = "__UNIQUE_DEFINE";
    while (preprocessor.IsDefined(marker))
        marker += '_';
    preprocessor.Push("pp_condition", "#if " + options.condition + "\n#define " + marker + "\n#endif\n");
    ParseGlobalScope();
    CloseScope();
    return preprocessor.IsDefined(marker);
}

void CBasicCompiler::CreateObjectFile() {
    try {
        objectFile = com::create<IMofaFileBase>(u"mofa.mofafilebase");
    } catch (const com::ComError&) {
        RaiseError(1032, "unable to create object 'Kavor Object File'");
    }
}

// "NAME=1" becomes "#define NAME 1". Of several values for one name the last one counts.
void CBasicCompiler::ParseDefines(bool withDebug) {
    std::set<std::string_view> names;
    std::vector<std::string> lines;
    for (auto define = options.defines.rbegin(); define != options.defines.rend(); ++define) {
        const size_t equals = define->find('=');
        if (!names.insert(std::string_view(*define).substr(0, equals)).second) continue;
        lines.push_back("#define " + *define + "\n");
        if (equals != define->npos) lines.back()[equals + strlen("#define ")] = ' ';
    }
    std::string text;
    for (auto line = lines.rbegin(); line != lines.rend(); ++line)
        text += *line;
    if (withDebug && !names.count("DEBUG")) text += "#define DEBUG 1\n";
    if (text.empty()) return;

    preprocessor.Push("precompile_defines", text);
    ParseGlobalScope();
    preprocessor.Reset();
}

void CBasicCompiler::ParsePlatformHeaders() {
    inPlatformHeader = true;
    for (const std::string& header : options.platformHeaders) {
        OpenMainSource(header, SourceKind::included);
        ParseGlobalScope();
        preprocessor.Reset();
    }
    inPlatformHeader = false;
}

// Looks beside the file that asks, then in the include folders.
void CBasicCompiler::OpenSource(std::string_view name, SourceKind kind) {
    const bool fromCommandLine = !position.line;
    const std::string_view folder = fromCommandLine ? std::string_view() : path::folderOf(position.path());
    const std::string path = FindFileInDirs(name, folder, options.includeFolders);
    if (path.empty()) RaiseError(1024, "unable to find include file '%s'", name);
    if (!options.isCondition && !replacedFile.empty() && files::isSameFile(path, replacedFile))
        throw CTFileException(options.output, errors::alreadyExists); // the source would be lost
    std::string content;
    if (!ReadWholeFile(path, content)) RaiseError(1024, "unable to read file '%s'", path);
    if (kind == SourceKind::included) included.add(content.size());
    if (included.isEndless()) RaiseError(901, "%s", IncludedText::complaint);
    if (kind != SourceKind::page && content.starts_with(text::byteOrderMark))
        content.erase(0, text::byteOrderMark.size());

    if (kind == SourceKind::directivesOnly) content = KeepDirectiveLines(content);
    if (kind == SourceKind::included || kind == SourceKind::directivesOnly) program.includedFiles.insert(path);
    preprocessor.Push(path, std::move(content), kind == SourceKind::page ? InputKind::page : InputKind::basic);
}

// A file that the command line names. When it is missing, the error shows its name as given, and line 0.
void CBasicCompiler::OpenMainSource(const std::string& name, SourceKind kind) {
    commandLine.path = name;
    position = {&commandLine, 0, 0};
    OpenSource(name, kind);
}

// Include "ports.kbh"
void CBasicCompiler::ParseInclude() {
    const bool directivesOnly = NextToken().kind == keywordIncludePp;
    const Token file = ExpectToken(tokenString);
    const size_t extension = file.text.find(".kh");
    if (options.warnings && extension != file.text.npos && extension + 3 == file.text.size())
        printWarning(file.position, 1040, "including Kavor C header file into Kavor BASIC source file");
    OpenSource(file.text, directivesOnly ? SourceKind::directivesOnly : SourceKind::included);
    lastToken.position.source = nullptr; // what follows is in another file
}

void CBasicCompiler::ParseLibrary() {
    NextToken();
    program.libraries.emplace(ExpectToken(tokenString).text);
}

void CBasicCompiler::WriteObjectTables() {
    try {
        ObjectTables tables(*objectFile, program, emitter);
        tables.write();
        if (options.page) tables.writePage(container::listedName(options.input));
    } catch (const com::ComError&) {
        RaiseError(1032, "unable to emit data to section");
    }
}

void CBasicCompiler::SaveObjectFile() {
    LONG flags = 0;
    if (options.debug) flags |= MOFA_FLAG_DEBUG;
    if (options.codeBits == 24) flags |= MOFA_FLAG_CODE24;
    if (options.dataBits == 32) flags |= MOFA_FLAG_DATA32 | MOFA_FLAG_REG32;
    com::check(objectFile->put_SrcFilePath(Bstr(path::full(options.input))));
    com::check(objectFile->put_PlatformAllocSize(LONG(program.platformAllocSize)));
    com::check(objectFile->put_FirmwareVer(Bstr(options.firmwareVersion)));
    const Macro* configuration = preprocessor.FindMacro("__cfgstr");
    if (configuration && !configuration->body.empty() && !configuration->body.front().text.empty())
        com::check(objectFile->put_ConfigString(Bstr(configuration->body.front().text)));
    com::check(objectFile->put_Flags(flags));
    com::check(objectFile->Save(Bstr(options.output), MOFA_SAVE_OBJ));
}
