#include "bindo/link.h"

#include "common/tools/command_line.h"
#include "common/tools/memory.h"
#include "system/com.h"
#include "system/text.h"

namespace {

constexpr const char* usage = "Kavor Linker v5.04.50 (x86)\n"
                              "Usage: bindo [-o <output.kpc>] [-d <output.pdb>] [-b] <file1.obj>...\n"
                              "Links <file1.obj>+<file2.obj>...\n"
                              "  -o specifies output. if ommited output will be in <output.kpc>\n"
                              "  -p specifies program database. if ommited output will be in <output.pdb>\n"
                              "  -n specifies project name. if omitted project name will be empty\n"
                              "  -l specifies library directory. if omitted library directory will be \".\"\n"
                              "  -t specifies required KvOS version\n"
                              "  -b links binary file into object file directory\n"
                              "  -d turns on debug mode in output file\n"
                              "  -r sets maximum ram size (bytes)\n"
                              "  -a sets maximum rom size (bytes)\n"
                              "  -m prints out memory allocation info\n"
                              "  -v prints out output file summary\n";

LinkOptions readOptions(CCommandLine& line) {
    auto all = [&](char letter) { return *line.GetValues(static_cast<unsigned char>(letter), true); };
    auto optional = [&](char letter) { return line.has(letter) ? std::optional(line.first(letter)) : std::nullopt; };
    LinkOptions options;
    options.objects = all(0);
    options.resources = all('b');
    options.libraryFolders = all('l');
    options.image = line.first('o', options.image);
    options.database = line.first('p', options.database);
    options.projectName = optional('n');
    options.platformVersion = optional('t');
    options.ram = text::leadingNumber(line.first('r'));
    options.rom = text::leadingNumber(line.first('a'));
    options.debug = line.has('d');
    options.memoryReport = line.has('m');
    options.verbose = line.has('v');
    return options;
}

}

int main(int count, char** arguments) {
    growInLargePieces();
    CCommandLine line;
    line.Parse(count, arguments, "ablnoprt");
    if (!line.has(0) && !line.has('b')) {
        text::print(usage);
        return exitUsage;
    }
    try {
        return link(readOptions(line));
    } catch (const com::ComError& error) {
        if (error.description().empty()) {
            text::print("Internal linker error\n");
            return exitInternal;
        }
        text::print("Linker error: %s\n", error.description());
        return exitNotLinked;
    } catch (const std::exception& error) {
        text::print("Linker error: %s\n", error.what());
        return exitNotLinked;
    }
}
