#include "common/tools/listing.h"
#include "interfaces/mofa.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

void write(IMofaFileBase& file, MOFA_SECTIONS number, std::string_view bytes) {
    Ref<IUnknown> section;
    com::check(file.get_Section(number, section.put()));
    com::check(section.as<IMofaSection>()->Write(bytes.data(), LONG(bytes.size())));
}

}

TEST(Listing, AllSectionsOfAFile) {
    const TemporaryFolder folder;
    const std::string path = folder / "a.obj";
    const auto file = com::create<IMofaFileBase>(u"mofa.mofafilebase");
    com::check(file->put_Flags(MOFA_FLAG_CODE24));
    com::check(file->put_FirmwareVer(Bstr("V1")));
    com::check(file->put_PlatformAllocSize(12));
    write(*file, MOFA_SECTION_INIT, "\x8A\x07");
    write(*file, MOFA_SECTION_CODE, "\x1F\xC6");
    com::check(file->Save(Bstr(path), MOFA_SAVE_OBJ));

    testing::internal::CaptureStdout();
    EXPECT_EQ(DumpObjectFile(path, ListedSections::all), 0);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Disassemblying " + path + R"(...
Firmware version.......V1
Platform alloc size....12
Global alloc size......0
Local alloc size.......0
Code bits..............24
Data bits..............16
FUNCTIONS:
INIT:
    @000000    LOA8       imm 7 (0x07)

CODE:
    @000000    RET                  
    @000001    ADD                  
)");
}

TEST(Listing, FailuresAreToldByTheErrorObject) {
    testing::internal::CaptureStdout();
    com::fail(E_FAIL);
    EXPECT_EQ(ReportComError(), -1);
    com::setErrorObject(u"");
    EXPECT_EQ(ReportComError(), -2);
    EXPECT_EQ(DumpObjectFile("none.obj", ListedSections::code), -3);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Internal disassembler error\nInternal disassembler error\nunable to open file 'none.obj'\n");
}
