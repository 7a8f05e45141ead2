// Real object files on their whole way: linked, saved, loaded again, disassembled.

#include "mofa/test/sample_objects.h"
#include "system/host.h"

namespace {

Ref<IMofaFile> linkSamples(const TemporaryFolder& folder, std::initializer_list<const char*> objects) {
    auto output = newMofaFile();
    for (const char* object : objects)
        com::check(output->LinkObjFile(loadBytes(folder, object).get()));
    return output;
}

LONG addressOf(const Ref<IMofaFile>& file, std::string_view tag) {
    for (LONG i = 0; i < com::get(*file, &IMofaFile::get_AddressCount); ++i) {
        auto address = com::get(*file, &IMofaFile::get_Address, i);
        if (com::get(*address, &IMofaAddress::get_Tag) == tag) return com::get(*address, &IMofaAddress::get_Address);
    }
    return -1;
}

std::string operandAt(const Ref<IMofaFile>& file, LONG address, std::string_view mnemonic) {
    Bstr opcode, operand;
    com::check(file->Disassemble(address, nullptr, nullptr, nullptr, opcode.put(), operand.put(), nullptr));
    EXPECT_EQ(opcode.utf8(), mnemonic);
    return operand.utf8();
}

}

TEST(Program, TwoObjectsBecomeTheExpectedImage) {
    TemporaryFolder folder;
    auto output = linkSamples(folder, {callerObject, calleeObject});
    output->put_ProjectName(Bstr("demo"));
    output->put_FirmwareVer(Bstr("5.0"));
    ASSERT_EQ(output->Save(Bstr(folder / "demo.kpc"), MOFA_SAVE_BIN), S_OK);
    EXPECT_EQ(files::size(folder / "demo.kpc"), 640u);
    EXPECT_EQ(com::get(*output, &IMofaFile::get_PlatformAllocSize), 16);
    EXPECT_EQ(com::get(*output, &IMofaFile::get_GlobalAllocSize), 10);
    EXPECT_EQ(com::get(*output, &IMofaFile::get_StackSize), 3);
    EXPECT_EQ(com::get(*output, &IMofaFile::get_LocalAllocSize), 2);
    for (auto [tag, address] :
         {std::pair("?V:x", 16), {"?V:y", 18}, {"?V:y+04", 22}, {"?V:t:local(f:1)", 29}, {"?F:main", 9}, {"?F:f", 19}})
        EXPECT_EQ(addressOf(output, tag), address) << tag;

    MOFA_EVENT_HANDLER_ENTRY handlers[33];
    auto events = com::get(*output, &IMofaFile::get_Section, MOFA_SECTION_EVENT_DIR).as<IMofaSection>();
    ASSERT_EQ(events->Read(handlers, sizeof handlers), S_OK);
    EXPECT_EQ(handlers[0].m_dwCodeAddress, 9u);
    EXPECT_EQ(handlers[0].m_dwDataAddress, 29u);
    EXPECT_EQ(handlers[1].m_dwCodeAddress, 0xFFFFFFFFu);
}

TEST(Program, LinksInEitherOrder) {
    TemporaryFolder folder;
    auto output = linkSamples(folder, {calleeObject, callerObject});
    ASSERT_EQ(output->RelocateAndFixup(), S_OK);
    EXPECT_EQ(output->RelocateAndFixup(), S_FALSE);
    for (auto [tag, address] :
         {std::pair("?V:y", 16), {"?V:x", 24}, {"?V:t:local(f:1)", 29}, {"?F:f", 9}, {"?F:main", 33}})
        EXPECT_EQ(addressOf(output, tag), address) << tag;
    EXPECT_EQ(operandAt(output, 38, "CALL"), "@000009 ?F:f");
}

TEST(Program, DisassemblyShowsNamesAndEndsWithTheCode) {
    TemporaryFolder folder;
    std::string database = folder / "demo.pdb";
    ASSERT_EQ(linkSamples(folder, {callerObject, calleeObject})->Save(Bstr(database), MOFA_SAVE_PDB), S_OK);
    auto file = loadFile(database);
    EXPECT_EQ(operandAt(file, 3, "STO16"), "@00000010 x");
    EXPECT_EQ(operandAt(file, 14, "CALL"), "@000013 ?F:f");
    LONG address = 0, size = 0;
    while (file->Disassemble(address, &size, nullptr, nullptr, nullptr, nullptr, nullptr) == S_OK)
        address += size;
    EXPECT_EQ(address, 43);
}

TEST(Program, SavedFilesStayTheSameWhenLoadedAndSavedAgain) {
    class Frozen : public Host {
        int64_t time() override { return int64_t(1'700'000'000) * 1'000'000'000; }
        GUID newGuid() override { return "{01234567-89AB-4DEF-8123-456789ABCDEF}"; }
    } host;
    HostOverride frozen(host);
    TemporaryFolder folder;
    std::string resource = folder / "logo.bin";
    files::replace(resource, "pixels");
    for (MOFA_SAVE_OPTIONS kind : {MOFA_SAVE_OBJ, MOFA_SAVE_BIN, MOFA_SAVE_PDB}) {
        auto output = linkSamples(folder, {callerObject, calleeObject});
        ASSERT_EQ(output->LinkResourceFile(Bstr(resource)), S_OK);
        ASSERT_EQ(output->Save(Bstr(folder / "first"), kind), S_OK);
        ASSERT_EQ(loadFile(folder / "first")->Save(Bstr(folder / "second"), kind), S_OK);
        EXPECT_EQ(files::read(folder / "first"), files::read(folder / "second")) << "kind " << kind;
    }
}
