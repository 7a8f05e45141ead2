#include "bindo/link.h"

#include "common/tools/files.h"
#include "interfaces/mofa.h"
#include "platform/files.h"
#include "platform/path.h"
#include "platform/properties.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>

namespace {

template <class... Values> void print(std::string_view format, const Values&... values) {
    const std::string text = text::format(format, values...);
    fwrite(text.data(), 1, text.size(), stdout);
}

Ref<IMofaFile> newFile() { return com::create<IMofaFile>(u"mofa.mofafile"); }

void linkObject(IMofaFile& image, const std::string& path) {
    Ref<IMofaFile> object = newFile();
    com::check(object->Load(Bstr(path)));
    com::check(image.LinkObjFile(object.get()));
}

// The libraries that the objects ask for. Those that a library asks for in turn are not linked.
bool linkLibraries(IMofaFile& image, const std::vector<std::string>& folders) {
    const LONG count = com::get(image, &IMofaFile::get_LibNameCount);
    for (LONG index = 0; index < count; ++index) {
        std::string name = com::get(image, &IMofaFile::get_LibName, index);
        std::string path = FindFileInDirs(name, {}, folders);
        if (path.empty()) {
            print("Unable to find library '%s'\n", name);
            return false;
        }
        if (path::extensionOf(path) == ".obj")
            linkObject(image, path);
        else
            com::check(image.LinkLibFile(Bstr(path)));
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

// The device's memory as far as the program's addresses reach; 0 when neither is a limit.
int64_t availableRam(IMofaFile& image, int64_t ram) {
    constexpr int64_t reach = 1 << 16;
    if (com::get(image, &IMofaFile::get_Flags) & MOFA_FLAG_DATA32) return ram;
    return ram ? std::min(ram, reach) : reach;
}

}

ExitCode link(const LinkOptions& options) {
    Ref<IMofaFile> image = newFile();
    for (const std::string& path : options.objects)
        linkObject(*image, path);
    for (const std::string& path : options.resources)
        com::check(image->LinkResourceFile(Bstr(path)));
    if (!linkLibraries(*image, options.libraryFolders)) return exitNoLibrary;
    describe(*image, options);
    com::check(image->Save(Bstr(options.image), MOFA_SAVE_BIN));

    // The sizes are known once the image has been laid out for saving.
    const int64_t stack = com::get(*image, &IMofaFile::get_StackSize);
    const int64_t ram = stack + com::get(*image, &IMofaFile::get_GlobalAllocSize) +
                        com::get(*image, &IMofaFile::get_LocalAllocSize) +
                        com::get(*image, &IMofaFile::get_PlatformAllocSize);
    const int64_t available = availableRam(*image, options.ram);
    const auto size = int64_t(files::size(options.image));
    if (available && available < ram) {
        print("Your project requires more variable memory (RAM) than available on currently selected target "
              "(required: %d bytes, available: %d bytes)\n",
              ram, available);
        return exitTooMuchRam;
    }
    if (options.rom && options.rom < size) {
        print("Compiled binary file is too large to fit on currently selected target "
              "(required: %d bytes, available: %d bytes)\n",
              size, options.rom);
        return exitTooLarge;
    }
    com::check(image->Save(Bstr(options.database), MOFA_SAVE_PDB));

    if (options.memoryReport)
        print("Application file size: %d bytes\nRequired variable memory (RAM) size: %d bytes\nStack size: %d bytes\n",
              size, ram, stack);
    if (options.verbose) print("TDL count: %d\n", com::get(*image, &IMofaFile::get_LibNameCount));
    return exitDone;
}
