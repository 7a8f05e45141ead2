#include "cevo/driver.h"

#include "cevo/compiler.h"
#include "common/tools/listing.h"
#include "common/tools/tool_error.h"
#include "system/files.h"

#include <chrono>

namespace cevo {

namespace {

constexpr int exitBadCommandLine = -1;
constexpr int exitCompileError = -2;

int printLastError(std::string_view format, int exitCode) {
    text::print(format, orx::err::GetLastErrorDescription().GetView());
    return exitCode;
}

// "PORT_COUNT=4" is "#define PORT_COUNT 4".
bool compileDefines(CCompiler& compiler, const TCompilerOptions& options) {
    std::vector<std::string> defines = options.defines;
    if (options.flags & ECompilerFlag_Debug) defines.insert(defines.begin(), "DEBUG=1");
    for (std::string& define : defines) {
        if (const size_t equals = define.find('='); equals != define.npos) define[equals] = ' ';
        const std::string line = text::format("#define %s\n", define);
        if (!compiler.CompileSource("DEFINE", line, false)) return false;
        compiler.definesText += line;
    }
    return true;
}

bool compileSources(CCompiler& compiler, const TCompilerOptions& options) {
    if (!compileDefines(compiler, options)) return false;
    for (const std::string& header : options.basicHeaders) {
        compiler.Reset();
        if (!compiler.IncludeBasicHeader(header, true) || !compiler.CompileIncluded()) return false;
    }
    for (const std::string& header : options.cHeaders) {
        compiler.Reset();
        if (!compiler.Include(header, true) || !compiler.CompileIncluded()) return false;
    }
    return compiler.CompileFile(options.input, options.isHtml);
}

bool compile(const TCompilerOptions& options) {
    CCompiler compiler;
    if (!compiler.Initialize(options) || !compileSources(compiler, options)) return false;
    if (options.output.empty()) return true;

    const Ref<IKvObjFile> file = compiler.CreateObjFile(options.input, options.isHtml);
    if (!file) return false;
    check(file->Save(Bstr(options.output), EKvObjFileSave_Obj));
    if (options.flags & ECompilerFlag_Listing) DumpObjectFile(options.output, ListedSections::all);
    return true;
}

}

int RunCompiler(int count, const char* const* arguments) {
    if (count < 2) {
        text::print("Kavor C Compiler v5.04.50 (x86)\nUsage: cevo <input> [options]\n%s\n", GetSwitchHelp());
        return exitBadCommandLine;
    }
    TCompilerOptions options;
    if (!ParseCommandLine(count, arguments, options))
        return printLastError("Error parsing command line: %s\n", exitBadCommandLine);
    if (files::isSameFile(options.input, options.output)) { // the source would be lost
        text::print("%s\n", CTFileException(options.output, errors::alreadyExists).Format());
        return exitCompileError;
    }

    using namespace std::chrono;
    const auto start = steady_clock::now();
    try {
        if (!compile(options)) return printLastError("%s\n", exitCompileError);
    } catch (...) {
        com::resultOfException();
        return ReportComError();
    }
    if (options.flags & ECompilerFlag_ElapsedTime)
        text::print("elapsed: %d msec\n", duration_cast<milliseconds>(steady_clock::now() - start).count());
    return 0;
}

}
