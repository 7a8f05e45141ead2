#include "testing/devices/flash_disk_device.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using enum DiskStatus;

struct FlashFilesTest : testing::Test {
    FlashFilesTest() { device.format(); }
    FlashDiskDevice device;
    FlashFiles& files = device.files;
};

TEST_F(FlashFilesTest, ApplicationsWriteAndReadThroughTheirSystemCalls) {
    uint32_t name = device.stringVariable("log.txt"), text = device.stringVariable("hello");
    EXPECT_EQ(device.result<uint8_t>(396, device.stringVariable("  log.txt hidden")), 0);
    EXPECT_EQ(device.text(394, device.stringVariable("LOG.TXT")), "hidden");
    device.call(378, uint8_t(9));
    EXPECT_EQ(device.result<uint8_t>(377), 7);
    EXPECT_EQ(device.result<uint8_t>(379, name), 0);
    EXPECT_EQ(device.result<uint8_t>(415), 1);
    EXPECT_EQ(device.result<uint32_t>(381), 0);
    EXPECT_EQ(device.text(386, uint8_t(5)), "");
    EXPECT_EQ(device.result<uint8_t>(387, text), 0);
    EXPECT_EQ(device.result<uint32_t>(380), 5);
    EXPECT_EQ(device.result<uint32_t>(381), 6);
    EXPECT_EQ(device.result<uint32_t>(383), 1 + 8 + 16);
    EXPECT_EQ(device.result<uint8_t>(382, uint32_t(2)), 0);
    EXPECT_EQ(device.text(386, uint8_t(3)), "ell");
    EXPECT_EQ(device.result<uint32_t>(385, uint32_t(1), device.stringVariable("l"), uint16_t(2), uint8_t(0),
                                      uint16_t(1), uint8_t(0)),
              4);
    EXPECT_EQ(device.result<uint8_t>(413, uint32_t(4)), 0);
    EXPECT_EQ(device.result<uint8_t>(384, uint32_t(1)), 0);
    EXPECT_EQ(device.result<uint32_t>(380), 0);
    EXPECT_EQ(device.result<uint8_t>(416), 0);
    EXPECT_EQ(device.result<uint8_t>(370, name, device.stringVariable("b")), 0);
    EXPECT_EQ(device.result<uint8_t>(395, device.stringVariable("b"), device.stringVariable("shown")), 0);
    EXPECT_EQ(device.text(394, device.stringVariable("B")), "shown");
    EXPECT_EQ(device.text(393), "b");
    EXPECT_EQ(device.text(393), "");
    device.call(392);
    EXPECT_EQ(device.text(393), "b");
    EXPECT_EQ(device.result<uint8_t>(390), 1);
    EXPECT_EQ(device.result<uint8_t>(397, device.stringVariable("b")), 0);
    EXPECT_EQ(device.result<uint8_t>(390), 0);
}

TEST_F(FlashFilesTest, ContentSurvivesWritesOfEverySizeAcrossSectors) {
    for (size_t piece : {1, 100, 255}) {
        std::string expected = longText(3000), name = std::to_string(piece);
        files.FileCreate(name);
        files.FileOpen(name);
        for (size_t i = 0; i < expected.size(); i += piece)
            ASSERT_EQ(files.FileWrite(std::string_view(expected).substr(i, piece)), done);
        for (uint32_t position : {1u, 256u, 257u, 258u, 2900u, 513u, 3000u, 5000u, 0u}) {
            files.FileSetPointer(position);
            uint32_t offset = std::clamp(position, 1u, 3001u) - 1;
            EXPECT_EQ(files.pointer(), offset + 1);
            EXPECT_EQ(device.rest(), expected.substr(offset)) << position;
        }
        files.FileSetPointer(250);
        files.FileWrite("in the middle");
        expected.replace(249, 13, "in the middle");
        files.FileClose();
        ASSERT_EQ(device.mount(), done);
        EXPECT_EQ(device.content(name), expected);
    }
}

TEST_F(FlashFilesTest, AFullSectorTakesNoSecondOneBeforeTheNextWrite) {
    files.FileCreate("a");
    files.FileOpen("a");
    uint16_t free = device.disk.FlashDiskFreeSectors();
    device.append(longText(256));
    EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free);
    files.FileWrite("x");
    EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free - 1);
}

TEST_F(FlashFilesTest, DeletingGivesEverySectorBack) {
    uint16_t free = device.disk.FlashDiskFreeSectors();
    device.create("a", longText(40000));
    EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free - 157);
    files.FileOpen("A");
    EXPECT_EQ(files.FileDelete("a"), done);
    EXPECT_FALSE(files.isOpen());
    EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free);
    EXPECT_EQ(device.content("a"), "missing");
}

TEST_F(FlashFilesTest, NamesAreCheckedBeforeAnythingChanges) {
    device.create("a first", "1");
    device.create("b", "2");
    EXPECT_EQ(files.FileCreate("   "), invalidParameter);
    EXPECT_EQ(files.FileCreate("A"), fileExists);
    EXPECT_EQ(files.FileRename("a", "B"), fileExists);
    EXPECT_EQ(files.FileRename("a", " "), invalidParameter);
    EXPECT_EQ(files.FileRename("c", "d"), noFile);
    EXPECT_EQ(files.FileOpen("c"), noFile);
    EXPECT_EQ(files.FileRename("a", "c"), done);
    EXPECT_EQ(files.FileGetAttributes("c"), "first");
    EXPECT_EQ(device.content("c"), "1");

    std::string longest(56, 'n');
    EXPECT_EQ(files.FileCreate(longest + "n"), done);
    EXPECT_EQ(files.FileSetAttributes(longest, "x"), done);
    EXPECT_EQ(files.FileOpen(longest), done);
}

TEST_F(FlashFilesTest, AFileIsOpenUnderOneNumber) {
    device.create("a", "text");
    files.FileOpen("a");
    files.FileRead(1);
    files.currentNumber = 3;
    EXPECT_EQ(files.FileOpen("a"), alreadyOpen);
    EXPECT_EQ(files.FileWrite("x"), notOpen);
    EXPECT_EQ(files.FileCutFront(1), notOpen);
    EXPECT_EQ(files.FileSetSize(0), notOpen);
    files.currentNumber = 0;
    EXPECT_EQ(files.FileRead(9), "ext");
}

TEST_F(FlashFilesTest, AFullDiskKeepsWhatItHas) {
    device.create("a", "text");
    EXPECT_EQ(device.create("big", longText(100000)), diskFull);
    EXPECT_EQ(files.FileCreate("c"), diskFull);
    EXPECT_EQ(device.disk.FlashDiskFreeSectors(), 0);
    EXPECT_EQ(device.content("a"), "text");
    EXPECT_EQ(device.content("big"), longText(100000).substr(0, device.content("big").size()));
    files.FileDelete("big");
    for (int i = 1; i < 16; ++i)
        EXPECT_EQ(files.FileCreate(std::to_string(i)), done);
    EXPECT_EQ(files.FileCreate("16"), directoryFull);
}

TEST_F(FlashFilesTest, ShortenedFilesKeepTheRestAndCanGrowAgain) {
    std::string text = longText(700);
    struct {
        const char* change;
        uint32_t cutFront, setSize;
        std::string expected;
    } cases[] = {{"cut one sector", 1, 700, text.substr(256)},
                 {"cut the last sector too", 3, 700, ""},
                 {"cut more than there is", 0x01000000, 700, ""},
                 {"to a sector's end", 0, 512, text.substr(0, 512)},
                 {"to nothing", 0, 0, ""},
                 {"longer changes nothing", 0, 701, text}};
    for (auto& test : cases) {
        SCOPED_TRACE(test.change);
        uint16_t free = device.disk.FlashDiskFreeSectors();
        device.create("a", text);
        files.FileOpen("a");
        files.FileSetPointer(650);
        files.FileCutFront(test.cutFront);
        files.FileSetSize(test.setSize);
        EXPECT_EQ(files.size(), test.expected.size());
        EXPECT_LE(files.pointer(), files.size() + 1);
        EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free - std::max<size_t>((test.expected.size() + 255) / 256, 1));

        device.create("other", text); // may take what became free
        files.FileOpen("a");
        device.append("grown");
        files.FileClose();
        EXPECT_EQ(device.content("a"), test.expected + "grown");
        EXPECT_EQ(device.content("other"), text);
        files.FileDelete("a");
        files.FileDelete("other");
        EXPECT_EQ(device.disk.FlashDiskFreeSectors(), free);
    }
}

TEST_F(FlashFilesTest, FindsEveryKindOfMatch) {
    using enum FlashFiles::Comparison;
    std::string text = "abcabcabd" + std::string(10000, '-') + "abc";
    device.create("a", text);
    files.FileOpen("a");
    files.FileSetPointer(5);
    struct {
        FlashFiles::Search search;
        uint32_t position;
    } cases[] = {
        {{.pattern = "abc"}, 1},
        {{.pattern = "abc", .occurrence = 0}, 1},
        {{.pattern = "abc", .occurrence = 3}, 10010},
        {{.pattern = "abc", .occurrence = 4}, 0},
        {{.start = 2, .pattern = "abc"}, 4},
        {{.start = 0x01000000, .pattern = "abc"}, 0},
        {{.pattern = ""}, 0},
        {{.start = 0x01000000, .pattern = "abc", .backward = true}, 10010},
        {{.start = 10009, .pattern = "abc", .backward = true}, 4},
        {{.start = 10009, .pattern = "abc", .occurrence = 3, .backward = true}, 0},
        {{.start = 10013, .pattern = "abc", .backward = true, .step = 3}, 10010},
        {{.start = 10012, .pattern = "abc", .backward = true, .step = 3}, 4},
        {{.pattern = "bc", .step = 3}, 0},
        {{.start = 2, .pattern = "bc", .occurrence = 2, .step = 3}, 5},
        {{.start = 4, .pattern = "abc", .step = 0}, 4},
        {{.start = 5, .pattern = "abc", .step = 0}, 0},
        {{.start = 10012, .pattern = "abc", .backward = true, .step = 0}, 0},
        {{.pattern = "abc", .step = 3, .comparison = notEqual}, 7},
        {{.pattern = "abc", .step = 3, .comparison = greater}, 7},
        {{.pattern = "abd", .step = 3, .comparison = greaterOrEqual}, 7},
        {{.pattern = "abc", .step = 3, .comparison = less}, 10},
        {{.pattern = "abb", .step = 3, .comparison = lessOrEqual}, 10},
        {{.pattern = "abc", .comparison = FlashFiles::Comparison(6)}, 0},
    };
    for (auto& test : cases)
        EXPECT_EQ(files.FileFind(test.search), test.position)
            << test.search.pattern << " from " << test.search.start << " step " << test.search.step << " comparison "
            << int(test.search.comparison);
    EXPECT_EQ(files.pointer(), 5);
}

TEST_F(FlashFilesTest, ReadAtLeavesThePointer) {
    device.create("a", longText(1000));
    files.FileOpen("a");
    files.FileSetPointer(700);
    std::vector<uint8_t> bytes(20);
    EXPECT_EQ(files.readAt(250, bytes), 20u);
    EXPECT_EQ(textOf(bytes), longText(1000).substr(250, 20));
    EXPECT_EQ(files.readAt(990, bytes), 10u);
    EXPECT_EQ(files.readAt(1000, bytes), 0u);
    EXPECT_EQ(files.FileRead(5), longText(1000).substr(699, 5));
}

TEST_F(FlashFilesTest, ChainsThatLeadAstrayDoNoHarm) {
    constexpr uint16_t firstData = 25;
    struct {
        uint16_t next; // behind the file's first sector
        DiskStatus read, remove;
    } cases[] = {{FlashDisk::freeSector, formatError, formatError},
                 {FlashDisk::endOfFile, formatError, done},
                 {firstData - 1, formatError, formatError},
                 {firstData, done, formatError}}; // a ring
    for (auto& test : cases) {
        device.format();
        device.create("a", longText(600));
        for (uint32_t sector = 9; sector < firstData; ++sector)
            if (uint8_t* table = device.page(sector); table[256] == 0) {
                table[0] = uint8_t(test.next >> 8);
                table[1] = uint8_t(test.next);
            }
        ASSERT_EQ(device.mount(), done);
        files.FileOpen("a");
        device.rest();
        EXPECT_EQ(device.disk.lastStatus(), test.read) << test.next;
        device.mount();
        files.FileOpen("a");
        EXPECT_EQ(files.FileCutFront(1), test.read) << test.next;
        device.mount();
        EXPECT_EQ(files.FileDelete("a"), test.remove) << test.next;
    }
}

// Eight open files share one buffer.
TEST_F(FlashFilesTest, ManyChangesLeaveWhatTheyShould) {
    struct Model {
        std::string content;
        size_t offset = 0;
    };
    std::array<Model, FlashFiles::fileNumbers> models;
    std::minstd_rand random(1);
    auto below = [&](size_t limit) { return size_t(random() % limit); };
    auto open = [&](uint8_t number) {
        files.currentNumber = number;
        return files.FileOpen(std::to_string(number));
    };
    for (uint8_t number = 0; number < models.size(); ++number) {
        files.FileCreate(std::to_string(number));
        ASSERT_EQ(open(number), done);
    }
    for (int step = 0; step < 20000; ++step) {
        auto number = uint8_t(below(models.size()));
        auto& [content, offset] = models[number];
        files.currentNumber = number;
        switch (below(20)) {
        case 0: {
            auto sectors = uint32_t(1 + below(3));
            ASSERT_EQ(files.FileCutFront(sectors), done);
            content.erase(0, sectors * 256);
            offset = 0;
            break;
        }
        case 1: {
            size_t size = below(content.size() + 10);
            ASSERT_EQ(files.FileSetSize(uint32_t(size)), done);
            content.resize(std::min(size, content.size()));
            offset = std::min(offset, content.size());
            break;
        }
        case 2:
            ASSERT_EQ(files.FileDelete(std::to_string(number)), done);
            ASSERT_EQ(files.FileCreate(std::to_string(number)), done);
            ASSERT_EQ(open(number), done);
            content.clear();
            offset = 0;
            break;
        case 3:
            if (below(50)) break;
            ASSERT_EQ(device.mount(), done);
            for (uint8_t each = 0; each < models.size(); ++each) {
                ASSERT_EQ(open(each), done);
                models[each].offset = 0;
            }
            break;
        case 4:
        case 5:
        case 6:
            offset = below(content.size() + 1);
            ASSERT_EQ(files.FileSetPointer(uint32_t(offset + 1)), done);
            break;
        case 7:
        case 8:
        case 9:
        case 10: {
            size_t count = below(256);
            ASSERT_EQ(files.FileRead(uint8_t(count)), content.substr(offset, count)) << step;
            offset = std::min(offset + count, content.size());
            break;
        }
        default: {
            std::string data(below(256), char('a' + below(26)));
            ASSERT_EQ(files.FileWrite(data), done) << step;
            content.replace(offset, data.size(), data);
            offset += data.size();
        }
        }
    }
    ASSERT_EQ(device.mount(), done);
    for (uint8_t number = 0; number < models.size(); ++number)
        EXPECT_EQ(device.content(std::to_string(number)), models[number].content);
}

}
