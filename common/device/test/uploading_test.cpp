#include "common/device/test/scripted_device.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"
#include "system/files.h"

#include <cstdlib>

namespace {

const std::string loaded = "OnLoadComplete 0 Application file successfully loaded into the target.";

std::string imageWith(const std::string& buildId, size_t blocks, char fill = 'x') {
    std::string names = buildId + '\0' + "SIMULATOR-3.60" + '\0';
    MOFA_HEADER header{};
    header.m_dwSignature = MOFA_SIGNATURE_BIN;
    header.m_dwFileSize = DWORD(blocks * 128);
    header.m_dwFirmwareVer = DWORD(buildId.size() + 1);
    std::vector<uint8_t> image;
    appendBytes(image, header);
    for (int section = 0; section < MOFA_SECTION_COUNT_BIN; ++section)
        appendBytes(image, MOFA_SECTION_DESCRIPTOR{128, DWORD(names.size())});
    image.resize(128);
    appendBytes(image, bytesOf(names));
    image.resize(blocks * 128, uint8_t(fill));
    return std::string(textOf(image));
}

struct Uploading : DeviceTest {
    void SetUp() override {
        DeviceTest::SetUp();
        connect();
        takeEvents();
    }
    void TearDown() override { files::remove(path); }

    HRESULT load(const std::string& image, int flags) {
        files::replace(path, image);
        return loader->Load(Bstr(path), flags);
    }
    // Blocks by their numbers: "D0", "M1+7"; "!" behind one whose bytes are wrong. Other commands without their tag.
    std::vector<std::string> takeCommands(const std::string& image) {
        std::vector<std::string> commands;
        for (const std::string& sent : takeSent()) {
            auto number = [&](size_t place) { return uint8_t(sent[place]) << 8 | uint8_t(sent[place + 1]); };
            if (sent[0] == 'D' && sent.size() == 131)
                commands.push_back(text::format(
                    image.substr(size_t(number(1)) * 128, 128) == sent.substr(3) ? "D%d" : "D%d!", number(1)));
            else if (sent[0] == 'M' && sent.size() == 5)
                commands.push_back(text::format("M%d+%d", number(1), number(3)));
            else {
                commands.push_back(sent.substr(0, sent.find('|')));
                tag = protocol::splitTag(sent).tag;
            }
        }
        return commands;
    }
    void answerTagged(std::string_view text) { answer(text::format("%s|%08x", text, tag)); }
    void answerBlock(char status, int block) { answer(std::string{status, char(block >> 8), char(block)}); }
    // Answers every block with "A" and gives all commands up to the last one, which is left to the test.
    std::vector<std::string> acceptBlocks(const std::string& image) {
        std::vector<std::string> all, next;
        while (!(next = takeCommands(image)).empty()) {
            all.insert(all.end(), next.begin(), next.end());
            for (const std::string& command : next)
                if (command[0] == 'D' || command[0] == 'M') answerBlock('A', atoi(command.c_str() + 1));
        }
        return all;
    }
    std::string takeEnd() {
        std::vector<std::string> events = takeEvents();
        return events.empty() ? "" : events.back();
    }

    std::string path = testing::TempDir() + text::format("upload-%d.kpc", getpid());
    uint32_t tag = 0;
};

TEST_F(Uploading, ChecksTheDeviceAndSendsEveryBlockWithinItsWindow) {
    std::string image = imageWith("build-2", 7);
    EXPECT_EQ(load(image, 7), S_OK);
    EXPECT_EQ(load(image, 7), HRESULT(0x80070015));
    EXPECT_THAT(takeCommands(image), ElementsAre("X"));
    answerTagged("A<SIMULATOR-3.60.94>/build-1/gate|door");
    EXPECT_THAT(takeCommands(image), ElementsAre("Q"));
    answerTagged("A3");
    EXPECT_THAT(takeCommands(image), ElementsAre("D0", "D1", "D2"));
    answerBlock('A', 1); // and all before it
    answerBlock('A', 9);
    answerBlock('S', 2);
    answer("R|0000abcd"); // to an earlier command
    answer(stopped);
    EXPECT_THAT(takeCommands(image), ElementsAre("D3", "D4"));
    EXPECT_THAT(acceptBlocks(image), IsEmpty());
    answerBlock('A', 4);
    EXPECT_THAT(acceptBlocks(image), ElementsAre("D5", "D6", "T"));
    EXPECT_EQ(takeEvents().at(0), "OnLoadProgress 28");
    answerTagged("A");
    EXPECT_THAT(takeEvents(), ElementsAre(loaded));
}

TEST_F(Uploading, OnlyChangedUnitsAreSentAgain) {
    std::string image = imageWith("", 24), changed = image, longer = image + image;
    changed[2 * 1024 - 1] = '!';
    loader->put_CacheUnit(1024 + 127);
    LONG unit = 0;
    loader->get_CacheUnit(&unit);
    EXPECT_EQ(unit, 1024);
    load(image, 1);
    takeCommands(image);
    answerTagged("A");
    EXPECT_EQ(acceptBlocks(image).size(), 25u);
    answerTagged("A");

    load(changed, 1);
    takeCommands(image);
    answerTagged("A");
    EXPECT_THAT(acceptBlocks(changed),
                ElementsAre("M0+8", "D8", "D9", "D10", "D11", "D12", "D13", "D14", "D15", "M16+8", "T"));
    answerTagged("F"); // the device held something else
    EXPECT_THAT(takeCommands(changed), ElementsAre("Q"));
    answerTagged("A");
    EXPECT_EQ(acceptBlocks(changed).size(), 25u);
    answerTagged("A");
    EXPECT_EQ(takeEnd(), loaded);

    load(longer, 3);
    EXPECT_THAT(takeCommands(longer), ElementsAre("X"));
    answerTagged("A<SIMULATOR-3.60.94>/"); // two missing identifiers don't make the same build
    EXPECT_THAT(takeCommands(longer), ElementsAre("Q"));
    answerTagged("A");
    EXPECT_EQ(acceptBlocks(longer).size(), 49u);
}

// Block 124 is 0x7C, which is "|".
TEST_F(Uploading, KeptBlocksAreNeverTakenForATag) {
    std::string image = imageWith("", 250), changed = image;
    changed[123 * 128] = '!';
    loader->put_CacheUnit(128);
    std::vector<std::string> commands;
    for (const std::string& each : {image, changed}) {
        load(each, 1);
        takeCommands(each);
        answerTagged("A");
        commands = acceptBlocks(each);
        answerTagged("A");
        EXPECT_EQ(takeEnd(), loaded);
    }
    EXPECT_THAT(commands, ElementsAre("M0+123", "D123", "D124", "M125+125", "T"));
}

TEST_F(Uploading, TellsWhatTheDeviceHasAgainstTheImage) {
    std::string image = imageWith("build-1", 2);
    const std::string mismatch = "OnLoadComplete 13 Firmware version mismatch (platform requires: <SIMULATOR-3.60.xx>, "
                                 "target runs: <SIMULATOR-3.61.94>).\nUpdate the KvOS firmware of your target (main "
                                 "menu: Debug -> Select/Manage Target).";
    struct {
        int flags;
        std::vector<std::string> answers; // to one command after the other
        std::string last, event;
    } cases[] = {
        {7,
         {"A<SIMULATOR-3.60.94>/build-1/demo", "A*R*"},
         "E",
         "0 Application file is already loaded into the target."},
        {7,
         {"A<SIMULATOR-3.61.94>/build-1/demo", "A*R*"},
         "E",
         "0 Application file is already loaded into the target."},
        {7, {"A"}, "X", "13 Invalid response to X request"},
        {5, {"A<SIMULATOR>/"}, "X", "13 Firmware version check failed (invalid version string format)"},
        {5, {"A<SIMULATOR-3.61.94>/"}, "X", mismatch.substr(15)},
        {5, {"A(SIMULATOR-3.60.94)/", "B"}, "Q", "2404 Target is in use"}, // the right firmware
        {1, {"B"}, "Q", "2404 Target is in use"},
        {1, {"D"}, "Q", "5 Target is password-protected"},
        {1, {"A", "F"}, "T", "29 Target reported checksum error in uploaded application file"},
        {1, {"A", "O"}, "T", "8 Target does not have enough ROM (application memory) to run this application"},
        {1, {"A", "C"}, "T", "31 Failed to upload application file to the target"},
        {1, {"A", "D", "A<SIMULATOR-3.60.94>/"}, "X", "5 Target is password-protected"},
        {1, {"A", "D", "A<SIMULATOR-3.60.94>/build-1/demo"}, "X", loaded.substr(15)}, // "A" was lost
        {0, {"F"}, "QF", "29 Target reported FLASH write failure, upload failed"},
        {0, {"A", "C"}, "N", "31 Failed to upload firmware file to the target"},
        {0, {"A", "A", "A"}, "EC", "0 Firmware file successfully loaded into the target."},
        {0, {"A", "A", "D"}, "EC", "0 Firmware file successfully loaded into the target."}, // "A" was lost
        {7, {"A<SIMULATOR-3.60.94>/build-1/demo", "D"}, "E", "5 Target is password-protected"},
    };
    for (auto& [flags, answers, last, event] : cases) {
        load(image, flags);
        std::string command;
        auto proceed = [&](const std::vector<std::string>& commands) {
            if (!commands.empty()) command = commands.back();
        };
        for (const std::string& answer : answers) {
            proceed(acceptBlocks(image));
            answerTagged(answer);
        }
        proceed(acceptBlocks(image));
        EXPECT_EQ(takeEnd(), "OnLoadComplete " + event);
        EXPECT_EQ(command, last) << event;
        loader->Cancel();
        takeEvents();
    }
    setenv("KVLOADER_SKIP_PLATFORM_VERSION_CHECK", "", 1);
    load(image, 5);
    takeCommands(image);
    answerTagged("A<SIMULATOR>/");
    unsetenv("KVLOADER_SKIP_PLATFORM_VERSION_CHECK");
    EXPECT_THAT(takeCommands(image), ElementsAre("Q"));
}

TEST_F(Uploading, BlockRepliesMayNameTheNextBlock) {
    std::string image(256, 'x');
    load(image, 8);
    takeCommands(image);
    answerTagged("A");
    answerBlock('A', 1);
    EXPECT_THAT(takeCommands(image), ElementsAre("D0", "D1"));
    answerBlock('A', 2);
    EXPECT_THAT(takeCommands(image), ElementsAre("N"));
    answerTagged("A");
    EXPECT_THAT(takeCommands(image), ElementsAre("E", "E", "E"));
    EXPECT_EQ(takeEnd(), "OnLoadComplete 0 Firmware file successfully loaded into the target.");
}

TEST_F(Uploading, StartsAgainWhenTheDeviceHasForgottenTheFirstBlocks) {
    std::string image = imageWith("build-1", 3);
    load(image, 1);
    takeCommands(image);
    answerTagged("A");
    answerBlock('A', 0);
    takeCommands(image);
    for (int i = 0; i < 3; ++i) {
        EXPECT_THAT(takeCommands(image), IsEmpty());
        answerBlock('S', 1);
    }
    EXPECT_THAT(takeCommands(image), ElementsAre("Q"));
    answerTagged("A");
    EXPECT_THAT(acceptBlocks(image), ElementsAre("D0", "D1", "D2", "T"));
}

TEST_F(Uploading, LeavesOutASignatureThatFillsNoBlock) {
    const std::string image = imageWith("build-1", 3);
    for (const size_t signature : {64, 128}) {
        const std::string signedImage = image + std::string(signature, 's');
        ASSERT_EQ(load(signedImage, KLOAD_APPLICATION), S_OK);
        EXPECT_THAT(takeCommands(image), ElementsAre("Q"));
        answerTagged("A");
        std::vector<std::string> blocks{"D0", "D1", "D2", "T"};
        if (signature == 128) blocks.insert(blocks.end() - 1, "D3");
        EXPECT_EQ(acceptBlocks(signedImage), blocks);
        loader->Cancel();
    }
}

TEST_F(Uploading, RefusesFilesThatAreNoBlocks) {
    EXPECT_EQ(loader->Load(Bstr("/missing.kpc"), 7), HRESULT(0x80070002));
    for (size_t size : {0, 127, 1000, 65536 * 128})
        EXPECT_EQ(load(std::string(size, 'x'), 7), HRESULT(0x8007000B)) << size;
    EXPECT_EQ(load(std::string(65535 * 128, 'x'), 7), S_OK);
    loader->Cancel();
    loader->Cancel();
    EXPECT_THAT(takeEvents(), ElementsAre("OnLoadComplete 1223 Loading is cancelled by user."));
}

}
