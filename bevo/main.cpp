#include "bevo/compiler.h"
#include "common/tools/command_line.h"
#include "common/tools/listing.h"
#include "common/tools/memory.h"
#include "common/tools/tool_error.h"
#include "system/path.h"

#include <cstdio>

static int PrintUsage() {
    fputs("Kavor Basic Compiler v5.04.50 (x86)\n"
          "Usage: bevo <input> [-o <output.obj>]\n"
          "Compiles basic or html file <input>\n"
          "  -v specifies platform version\n"
          "  -c specifies code bits for output object file (if omitted assumed 16)\n"
          "  -a specifies data bits for output object file (if omitted assumed 16)\n"
          "  -o specifies output object file. if omitted output will be <input.obj>\n"
          "  -h turns on HTML processing mode\n"
          "  -i specifies include directory\n"
          "  -d defines symbol for compilation, for example -dPORT_COUNT=4\n"
          "  -p force-includes file\n"
          "  -x specifies PP condition for evaluation (set errorlevel to -1 - error, 0 - false, 1 - true\n"
          "  -w disable warnings\n"
          "  -y verbose mode\n"
          "  -z debug mode\n",
          stdout);
    return -2;
}

static CompilerOptions readOptions(CCommandLine& line) {
    CompilerOptions options;
    options.input = line.first(0);
    options.output = line.first('o', std::string(path::split(options.input).name) + ".obj");
    options.firmwareVersion = line.first('v', options.firmwareVersion);
    if (text::leadingNumber(line.first('c')) == 24) options.codeBits = 24;
    if (text::leadingNumber(line.first('a')) == 32) options.dataBits = 32;
    options.includeFolders = *line.GetValues('i', true);
    options.defines = *line.GetValues('d', true);
    options.platformHeaders = *line.GetValues('p', true);
    options.isCondition = !line.has(0);
    options.condition = line.first('x');
    options.page = line.has('h');
    options.warnings = !line.has('w') || options.isCondition; // conditions always warn
    options.debug = line.has('z');
    options.listing = line.has('y');
    return options;
}

static int run(const CompilerOptions& options) {
    CBasicCompiler compiler(options);
    if (options.isCondition) return compiler.EvaluateCondition();
    compiler.CompileBasicFile();
    if (options.listing) DumpObjectFile(options.output, ListedSections::code);
    return 0;
}

int main(int count, char** arguments) {
    growInLargePieces();
    CCommandLine line;
    line.Parse(count, arguments, "acdiopvx");
    if (!line.has(0) && !line.has('x')) return PrintUsage();
    try {
        return run(readOptions(line));
    } catch (const CTException& error) {
        printf("%s\n", error.Format().c_str());
    } catch (const com::ComError& error) {
        printf("%s\n", error.what());
    } catch (...) {
        puts("Internal compiler error");
    }
    return -1;
}
