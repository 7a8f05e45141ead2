#include "bindo/link.h"

#include "common/tools/files.h"
#include "interfaces/mofa.h"
#include "system/files.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <tuple>

namespace {

using text::print;

Ref<IMofaFile> newFile() { return com::create<IMofaFile>(CLSID_MofaFile); }

void refuseOutput(const std::string& path, const char* reason) {
    throw com::ComError(E_INVALIDARG, text::formatWide("unable to write '%s': %s", path, reason));
}

// The path of a file to link, which must still be there afterwards.
Bstr input(const std::string& path, const LinkOptions& options) {
    for (const std::string& output : {options.image, options.database})
        if (files::isSameFile(path, output)) refuseOutput(output, "it is one of the files to link");
    return path;
}

void linkObject(IMofaFile& image, const Bstr& path) {
    Ref<IMofaFile> object = newFile();
    com::check(object->Load(path));
    com::check(image.LinkObjFile(object.get()));
}

// The libraries that the objects ask for. Those that a library asks for in turn are not linked.
bool linkLibraries(IMofaFile& image, const LinkOptions& options) {
    const LONG count = com::get(image, &IMofaFile::get_LibNameCount);
    for (LONG index = 0; index < count; ++index) {
        std::string name = com::get(image, &IMofaFile::get_LibName, index);
        std::string path = FindFileInDirs(name, {}, options.libraryFolders);
        if (path.empty()) {
            print("Unable to find library '%s'\n", name);
            return false;
        }
        if (path::extensionOf(path) == ".obj")
            linkObject(image, input(path, options));
        else
            com::check(image.LinkLibFile(input(path, options)));
    }
    return true;
}

// The linker does without a name or version that it can't store.
void describe(IMofaFile& image, const LinkOptions& options) {
    if (options.projectName) image.put_ProjectName(Bstr(*options.projectName));
    if (options.platformVersion) image.put_FirmwareVer(Bstr(*options.platformVersion));
    LONG flags = 0;
    if (options.debug && SUCCEEDED(image.get_Flags(&flags))) image.put_Flags(flags | MOFA_FLAG_DEBUG);
}

int64_t mailboxSize(IMofaFile& image) {
    return com::get(image, &IMofaFile::get_Flags) & MOFA_FLAG_DEBUG ? MOFA_DEBUG_MAILBOX_SIZE : 0;
}

// What the program takes up on the device: known once its image has been laid out for saving.
struct Sizes {
    int64_t file, ram, stack;
};
Sizes sizesOf(IMofaFile& image, const std::string& path) {
    const int64_t stack = com::get(image, &IMofaFile::get_StackSize);
    const int64_t ram = stack + com::get(image, &IMofaFile::get_GlobalAllocSize) +
                        com::get(image, &IMofaFile::get_LocalAllocSize) +
                        com::get(image, &IMofaFile::get_PlatformAllocSize) + mailboxSize(image);
    return {int64_t(files::size(path)), ram, stack};
}

// The device's memory as far as the program's addresses reach; 0 when neither is a limit. The program has no need to
// reach the debugger's mailbox.
int64_t availableRam(IMofaFile& image, int64_t ram) {
    const int64_t reach = (1 << 16) + mailboxSize(image);
    if (com::get(image, &IMofaFile::get_Flags) & MOFA_FLAG_DATA32) return ram;
    return ram ? std::min(ram, reach) : reach;
}

// A procedure that waits is there anew for each page that calls it, with the same name and source.
int64_t sizeOfCopies(IMofaFile& image) {
    std::set<std::tuple<std::string, std::string, LONG>> known; // name, file and line
    const auto isCopy = [&](IMofaFunction& function, LONG address) {
        const auto line = com::get(image, &IMofaFile::FindLineInfoByAddress, address);
        if (!line || !com::get(function, &IMofaFunction::get_HasDoEvents)) return false;
        const std::string name = com::get(function, &IMofaFunction::get_Name);
        const std::string file = com::get(*line, &IMofaLineInfo::get_FileName);
        return !known.emplace(name, file, com::get(*line, &IMofaLineInfo::get_Line)).second;
    };
    std::map<LONG, bool> functions; // by address: whether it is a copy
    const LONG count = com::get(image, &IMofaFile::get_FunctionCount);
    for (LONG index = 0; index < count; ++index) {
        const auto function = com::get(image, &IMofaFile::get_Function, index);
        const LONG address = com::get(*com::get(*function, &IMofaFunction::get_Address), &IMofaAddress::get_Address);
        functions[address] = isCopy(*function, address);
    }
    const auto code = com::get(image, &IMofaFile::get_Section, MOFA_SECTION_CODE).as<IMofaSection>();
    LONG end = com::get(*code, &IMofaSection::GetSize);
    int64_t size = 0;
    for (const auto& [address, isOne] : std::views::reverse(functions)) {
        if (isOne) size += end - address;
        end = address;
    }
    return size;
}

ExitCode checkSizes(IMofaFile& image, const Sizes& required, int64_t ram, int64_t rom) {
    if (ram && ram < required.ram) {
        print("Your project requires more variable memory (RAM) than available on currently selected target "
              "(required: %d bytes, available: %d bytes)\n",
              required.ram, ram);
        return exitTooMuchRam;
    }
    if (rom && rom < required.file) {
        print("Compiled binary file is too large to fit on currently selected target "
              "(required: %d bytes, available: %d bytes)\n",
              required.file, rom);
        if (const int64_t copies = sizeOfCopies(image))
            print("%d bytes of that are copies of procedures that wait: each page has its own\n", copies);
        return exitTooLarge;
    }
    return exitDone;
}

}

ExitCode link(const LinkOptions& options) {
    if (text::sameName(path::full(options.image), path::full(options.database)))
        refuseOutput(options.image, "it is the program database too");
    Ref<IMofaFile> image = newFile();
    for (const std::string& path : options.objects)
        linkObject(*image, input(path, options));
    for (const std::string& path : options.resources)
        com::check(image->LinkResourceFile(input(path, options)));
    if (!linkLibraries(*image, options)) return exitNotLinked;
    describe(*image, options);
    com::check(image->Save(Bstr(options.image), MOFA_SAVE_BIN));

    const Sizes sizes = sizesOf(*image, options.image);
    if (ExitCode failure = checkSizes(*image, sizes, availableRam(*image, options.ram), options.rom)) return failure;
    com::check(image->Save(Bstr(options.database), MOFA_SAVE_PDB));

    if (options.memoryReport)
        print("Application file size: %d bytes\nRequired variable memory (RAM) size: %d bytes\nStack size: %d bytes\n",
              sizes.file, sizes.ram, sizes.stack);
    if (options.verbose) print("TDL count: %d\n", com::get(*image, &IMofaFile::get_LibNameCount));
    return exitDone;
}
