#include "common/tools/listing.h"

#include "interfaces/mofa.h"
#include "platform/text.h"

#include <cstdio>

namespace {

template <class... Values> void print(std::string_view format, const Values&... values) {
    const std::string line = text::format(format, values...);
    fwrite(line.data(), 1, line.size(), stdout);
}

void printHeader(IMofaFile& file, LONG flags) {
    Bstr firmware;
    LONG platform = 0, global = 0, local = 0;
    com::check(file.get_FirmwareVer(firmware.put()));
    com::check(file.get_PlatformAllocSize(&platform));
    com::check(file.get_GlobalAllocSize(&global));
    com::check(file.get_LocalAllocSize(&local));
    print("Firmware version.......%s\n", firmware.view());
    print("Platform alloc size....%d\n", platform);
    print("Global alloc size......%d\n", global);
    print("Local alloc size.......%d\n", local);
    print("Code bits..............%d\n", flags & MOFA_FLAG_CODE24 ? 24 : 16);
    print("Data bits..............%d\n", flags & MOFA_FLAG_DATA32 ? 32 : 16);
}

// "@00001a:@0002:4    Main": where the code and the frame lie, and the frame's size
void printFunctions(IMofaFile& file, LONG flags) {
    print("FUNCTIONS:\n");
    LONG count = 0;
    com::check(file.get_FunctionCount(&count));
    for (LONG index = 0; index < count; ++index) {
        Ref<IMofaFunction> function;
        Ref<IMofaAddress> address;
        Bstr name;
        LONG code = 0, frame = 0, size = 0;
        com::check(file.get_Function(index, function.put()));
        com::check(function->get_Address(address.put()));
        if (address) com::check(address->get_Address(&code));
        com::check(function->get_StackFrameBase(&frame));
        com::check(function->get_StackFrameSize(&size));
        com::check(function->get_Name(name.put()));
        print(flags & MOFA_FLAG_DATA32 ? "@%06x:@%08x:%-4d %S\n" : "@%06x:@%04x:%-4d %S\n", code, frame, size,
              name.view());
    }
}

void printInstructions(IMofaFile& file, LONG flags) {
    const char* format = flags & MOFA_FLAG_CODE24 ? "    @%06x    %-10s %-10s\n" : "    @%04x    %-10s %-10s\n";
    for (LONG at = 0, size = 0;; at += size) {
        Ref<IMofaAddress> label;
        com::check(file.FindCodeAddress(at, label.put()));
        if (label) {
            Bstr tag;
            com::check(label->get_Tag(tag.put()));
            print("%s\n", tag.view());
        }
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
    LONG flags = 0;
    com::check(file->get_Flags(&flags));
    print("Disassemblying %s...\n", path);
    printHeader(*file, flags);
    if (sections == ListedSections::all) {
        printFunctions(*file, flags);
        print("INIT:\n");
        com::check(file->put_DasmSection(MOFA_SECTION_INIT));
        printInstructions(*file, flags);
        print("\nCODE:\n");
        com::check(file->put_DasmSection(MOFA_SECTION_CODE));
    }
    printInstructions(*file, flags);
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
