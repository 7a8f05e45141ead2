#include "interfaces/mofa.h"
#include "platform/process.h"
#include "platform/test/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

const char* const header = "Syscall(20) !ladd(ByRef a As Long, ByRef b As Long) As Long\n"
                           "Syscall(21) !sto32i() As Long\n";

// The P-code of a source, in hexadecimal; or what the compiler has against it.
std::string codeOf(const std::string& source, const std::vector<std::string>& options = {}) {
    const TemporaryFolder folder;
    files::replace(folder / "p.kph", header);
    files::replace(folder / "a.kbs", source);
    std::vector<std::string> command{KAVOR_BIN "/bevo", "a.kbs", "-pp.kph"};
    command.insert(command.end(), options.begin(), options.end());
    const std::string output = process::run(command, folder / "").output;
    if (!output.empty()) return output;

    const auto object = com::create<IMofaFileBase>(u"mofa.mofafilebase");
    com::check(object->Load(Bstr(folder / "a.obj")));
    Ref<IUnknown> section;
    com::check(object->get_Section(MOFA_SECTION_CODE, section.put()));
    LONG size = 0;
    section.as<IMofaSection>()->GetSize(&size);
    std::string bytes(size_t(size), '\0'), digits;
    if (size) com::check(section.as<IMofaSection>()->Read(bytes.data(), size));
    for (uint8_t byte : bytes)
        digits += text::format(digits.empty() ? "%02X" : " %02X", byte);
    return digits;
}

}

TEST(EmittedCode, ALongCountsUp) {
    const char* source = "Dim l As Long\nSub Main()\nl = l + 1\nEnd Sub";
    EXPECT_EQ(codeOf(source), "8E 01 21 00 00 11 00 00 1E 15 21 00 00 11 00 00 21 00 00 11 02 00 21 00 00 11 04 00 "
                              "1E 14 1F");
    EXPECT_EQ(codeOf(source, {"-c24", "-a32"}), "33 00 00 00 00 8E 01 C6 35 00 00 00 00 1F");
}
