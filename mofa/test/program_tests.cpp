// Real object files on their whole way: linked, saved, loaded again, disassembled.

#include "mofa/test/sample_objects.h"
#include "platform/host.h"

namespace {

Ref<IMofaFile> linkSamples(const TemporaryFolder& folder, std::initializer_list<const char*> objects) {
    auto output = newMofaFile();
    for (const char* object : objects)
        com::check(output->LinkObjFile(loadBytes(folder, object).get()));
    return output;
}

LONG addressOf(const Ref<IMofaFile>& file, const char16_t* tag) {
    LONG count = 0, value = -1;
    file->get_AddressCount(&count);
    for (LONG i = 0; i < count; ++i) {
        Ref<IMofaAddress> address;
        Bstr name;
        file->get_Address(i, address.put());
        address->get_Tag(name.put());
        if (name.view() == tag) address->get_Address(&value);
    }
    return value;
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
    ASSERT_EQ(output->Save(Bstr(folder / "demo.kpc"), MOFA_SAVE_BIN), S_OK);
    LONG platform, globals, stack, locals;
    output->get_PlatformAllocSize(&platform), output->get_GlobalAllocSize(&globals);
    output->get_StackSize(&stack), output->get_LocalAllocSize(&locals);
    EXPECT_EQ(platform + globals + stack + locals, 31);
    EXPECT_EQ(stack, 3);
    EXPECT_EQ(files::size(folder / "demo.kpc") % 128, 0u);
    for (auto [tag, address] : {std::pair(u"?V:x", 16),
                                {u"?V:y", 18},
                                {u"?V:y+04", 22},
                                {u"?V:t:local(f:1)", 29},
                                {u"?F:main", 9},
                                {u"?F:f", 19}})
        EXPECT_EQ(addressOf(output, tag), address) << text::narrow(tag);
}

TEST(Program, DriverFiguresAndEventDirectory) {
    TemporaryFolder folder;
    auto output = linkSamples(folder, {callerObject, calleeObject});
    output->put_ProjectName(Bstr("demo"));
    output->put_FirmwareVer(Bstr("5.0"));
    ASSERT_EQ(output->Save(Bstr(folder / "demo.kpc"), MOFA_SAVE_BIN), S_OK);
    EXPECT_EQ(files::size(folder / "demo.kpc"), 640u);
    Ref<IUnknown> section;
    output->get_Section(MOFA_SECTION_EVENT_DIR, section.put());
    MOFA_EVENT_HANDLER_ENTRY handlers[33];
    ASSERT_EQ(section.as<IMofaSection>()->Read(handlers, sizeof handlers), S_OK);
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
         {std::pair(u"?V:y", 16), {u"?V:x", 24}, {u"?V:t:local(f:1)", 29}, {u"?F:f", 9}, {u"?F:main", 33}})
        EXPECT_EQ(addressOf(output, tag), address) << text::narrow(tag);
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
