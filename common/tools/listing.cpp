#include "common/tools/listing.h"

#include "interfaces/mofa.h"
#include "system/properties.h"
#include "system/text.h"

namespace {

using text::print;

void printHeader(IMofaFile& file, LONG flags) {
    print("Firmware version.......%s\n", com::get(file, &IMofaFile::get_FirmwareVer));
    print("Platform alloc size....%d\n", com::get(file, &IMofaFile::get_PlatformAllocSize));
    print("Global alloc size......%d\n", com::get(file, &IMofaFile::get_GlobalAllocSize));
    print("Local alloc size.......%d\n", com::get(file, &IMofaFile::get_LocalAllocSize));
    print("Code bits..............%d\n", flags & MOFA_FLAG_CODE24 ? 24 : 16);
    print("Data bits..............%d\n", flags & MOFA_FLAG_DATA32 ? 32 : 16);
}

// "@00001a:@0002:4    Main": where the code and the frame lie, and the frame's size
void printFunctions(IMofaFile& file, LONG flags) {
    print("FUNCTIONS:\n");
    const char* format = flags & MOFA_FLAG_DATA32 ? "@%06x:@%08x:%-4d %s\n" : "@%06x:@%04x:%-4d %s\n";
    const LONG count = com::get(file, &IMofaFile::get_FunctionCount);
    for (LONG index = 0; index < count; ++index) {
        const Ref<IMofaFunction> function = com::get(file, &IMofaFile::get_Function, index);
        const Ref<IMofaAddress> address = com::get(*function, &IMofaFunction::get_Address);
        print(format, address ? com::get(*address, &IMofaAddress::get_Address) : 0,
              com::get(*function, &IMofaFunction::get_StackFrameBase),
              com::get(*function, &IMofaFunction::get_StackFrameSize), com::get(*function, &IMofaFunction::get_Name));
    }
}

// The labels that the file knows are those of the code section.
void printInstructions(IMofaFile& file, LONG flags, MOFA_SECTIONS section) {
    com::check(file.put_DasmSection(section));
    const char* format = flags & MOFA_FLAG_CODE24 ? "    @%06x    %-10s %-10s\n" : "    @%04x    %-10s %-10s\n";
    for (LONG at = 0, size = 0;; at += size) {
        Ref<IMofaAddress> label;
        if (section == MOFA_SECTION_CODE) com::check(file.FindCodeAddress(at, label.put()));
        if (label) print("%s\n", com::get(*label, &IMofaAddress::get_Tag));
        Bstr mnemonic, operand;
        if (com::check(file.Disassemble(at, &size, nullptr, nullptr, mnemonic.put(), operand.put(), nullptr)) ==
            S_FALSE)
            return;
        print(format, at, mnemonic.view(), operand.view());
    }
}

void list(std::string_view path, ListedSections sections) {
    const Ref<IMofaFile> file = com::create<IMofaFile>(u"mofa.mofafile");
    com::check(file->Load(Bstr(path)));
    const LONG flags = com::get(*file, &IMofaFile::get_Flags);
    print("Disassemblying %s...\n", path);
    printHeader(*file, flags);
    if (sections == ListedSections::all) {
        printFunctions(*file, flags);
        print("INIT:\n");
        printInstructions(*file, flags, MOFA_SECTION_INIT);
        print("\nCODE:\n");
    }
    printInstructions(*file, flags, MOFA_SECTION_CODE);
}

}

int ReportComError() {
    com::ErrorObject error;
    const bool found = com::takeErrorObject(error);
    if (error.description.empty()) {
        print("Internal disassembler error\n");
        return found ? -2 : -1;
    }
    print("%s\n", error.description);
    return -3;
}

int DumpObjectFile(std::string_view path, ListedSections sections) {
    try {
        list(path, sections);
        return 0;
    } catch (const com::ComError& error) {
        com::fail(error.code(), error.description(), error.source());
        return ReportComError();
    }
}
