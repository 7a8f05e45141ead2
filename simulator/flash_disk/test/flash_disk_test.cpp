#include "testing/devices/flash_disk_device.h"

#include <gtest/gtest.h>

namespace {

using enum DiskStatus;

TEST(FlashDisk, FormatDividesTheSectors) {
    struct {
        uint16_t sectors;
        uint8_t files, journal;
        DiskStatus status;
        uint16_t data = 0;
        uint8_t mostFiles = 0;
    } cases[] = {{4096, 0, 0, done, 4022, 16},  {4096, 1, 0, done, 4022, 16},  {4096, 200, 20, done, 3978, 64},
                 {400, 17, 0, done, 372, 20},   {26, 16, 0, done, 0, 16},      {25, 16, 0, invalidParameter},
                 {5, 16, 20, invalidParameter}, {4097, 0, 0, invalidParameter}};
    for (auto& test : cases) {
        FlashDiskDevice device;
        EXPECT_EQ(device.disk.FlashDiskFormatWithJournal(test.sectors, test.files, test.journal), test.status)
            << test.sectors;
        EXPECT_EQ(device.mount(), test.status == done ? done : formatError) << test.sectors;
        EXPECT_EQ(device.disk.FlashDiskDataSectors(), test.data) << test.sectors;
        EXPECT_EQ(device.disk.FlashDiskFreeSectors(), test.data) << test.sectors;
        EXPECT_EQ(device.disk.FlashDiskMaxFiles(), test.mostFiles) << test.sectors;
    }
}

TEST(FlashDisk, ARefusedFormatLosesNothing) {
    FlashDiskDevice device;
    device.format();
    device.files.FileCreate("a");
    device.files.FileOpen("a");
    device.files.FileWrite("text");
    EXPECT_EQ(device.result<uint8_t>(373, uint16_t(4097), uint8_t(16)), 4);
    EXPECT_FALSE(device.disk.mounted());
    device.mount();
    EXPECT_EQ(device.content("a"), "text");
}

TEST(FlashDisk, WithoutADiskNothingWorks) {
    TestDevice device;
    EXPECT_EQ(device.result<uint8_t>(412), 16);
    EXPECT_EQ(device.result<uint8_t>(373, uint16_t(400), uint8_t(16)), 16);
    EXPECT_EQ(device.result<uint8_t>(404, uint16_t(0)), 16);
    EXPECT_EQ(device.result<uint8_t>(484), 8);
    EXPECT_EQ(device.result<uint8_t>(396, device.stringVariable("a")), 8);
    EXPECT_EQ(device.result<uint8_t>(414), 8);
    EXPECT_NE(device.result<uint8_t>(458), 0);
}

TEST(FlashDisk, DamagedDisksAreRefused) {
    struct {
        const char* damage;
        uint32_t sector, offset;
        uint8_t value;
    } cases[] = {{"signature", 0, 0, 'X'},
                 {"total size", 0, 13, 1},
                 {"sizes that lead past the chip", 0, 4, 0xFF},
                 {"copy of the boot record", 399, 9, 1},
                 {"directory index beyond the limit", 1, 256, 16},
                 {"directory sector missing", 1, 256, 4},
                 {"two current copies of a directory sector", 5, 256, 0},
                 {"table sector missing", 9, 256, 7}};
    for (auto& test : cases) {
        FlashDiskDevice device;
        device.format();
        device.page(test.sector)[test.offset] = test.value;
        if (test.sector == 5) device.page(5)[257] = 0;
        DiskStatus status = device.mount();
        EXPECT_TRUE(status == formatError || status == pageFailed) << test.damage;
        EXPECT_FALSE(device.disk.mounted()) << test.damage;
    }
}

TEST(FlashDisk, TheNewerCopyOfASectorSurvives) {
    for (auto [oldSequence, newSequence] : {std::pair(3, 4), std::pair(254, 0)}) {
        FlashDiskDevice device;
        device.format();
        uint8_t *copy = device.page(9), *other = device.page(20); // both of table sector 0
        copy[257] = uint8_t(oldSequence);
        std::copy_n(copy, SectorBuffer::size, other);
        other[257] = uint8_t(newSequence);
        other[0] = other[1] = 0; // one data sector in use
        ASSERT_EQ(device.mount(), done);
        EXPECT_EQ(device.disk.FlashDiskFreeSectors(), device.disk.FlashDiskDataSectors() - 1);
        EXPECT_EQ(device.page(9)[256], 0xFF);
    }
}

TEST(FlashDisk, TransactionsReadWhatTheyWroteAndKeepItAfterTheCommit) {
    FlashDiskDevice device;
    device.format(20);
    EXPECT_EQ(device.disk.FlashDiskTransactionCommit(), noTransaction);
    EXPECT_EQ(device.disk.FlashDiskTransactionStart(), done);
    EXPECT_EQ(device.disk.FlashDiskTransactionStart(), transactionActive);
    device.create("a", "new");
    EXPECT_EQ(device.content("a"), "new");
    EXPECT_EQ(device.afterPowerCut()->mount(), done);
    EXPECT_EQ(device.disk.FlashDiskTransactionCommit(), done);
    auto next = device.afterPowerCut();
    EXPECT_EQ(next->mount(), done);
    EXPECT_EQ(next->content("a"), "new");
}

TEST(FlashDisk, AFullJournalUndoesTheTransaction) {
    for (uint8_t journal : {3, 17, 18, 40}) {
        FlashDiskDevice device;
        device.format(journal);
        device.create("a", "old");
        uint8_t slots = device.disk.FlashDiskTransactionFreeSlots();
        EXPECT_EQ(slots, std::min(journal - 1, 16));
        device.disk.relocating = false;
        device.disk.FlashDiskTransactionStart();
        for (uint16_t sector = 200; slots--; ++sector)
            device.disk.eraseSector(sector);
        device.files.FileOpen("a");
        device.files.FileWrite("new");
        EXPECT_EQ(device.files.FileClose(), journalFull);
        EXPECT_EQ(device.disk.FlashDiskTransactionCommit(), notMounted);
        EXPECT_EQ(device.mount(), done);
        EXPECT_EQ(device.content("a"), "old");
    }
}

TEST(FlashDisk, WithoutAJournalThereAreNoTransactions) {
    FlashDiskDevice device;
    device.format(0);
    EXPECT_EQ(device.disk.FlashDiskTransactionStart(), noJournal);
    EXPECT_EQ(device.disk.FlashDiskTransactionFreeSlots(), 0);
}

// Cuts the power after each page write of `change` in turn, and looks at the disk that it leaves.
void cutPower(uint8_t journal, const std::function<void(FlashDiskDevice&)>& prepare,
              const std::function<void(FlashDiskDevice&)>& change,
              const std::function<void(FlashDiskDevice&, bool complete)>& check) {
    for (int writes = 0;; ++writes) {
        SCOPED_TRACE(writes);
        FlashDiskDevice device;
        device.format(journal);
        prepare(device);
        device.testHost().writesUntilPowerCut = writes;
        change(device);
        bool complete = device.testHost().writesUntilPowerCut > 0;
        auto next = device.afterPowerCut();
        ASSERT_EQ(next->mount(), done);
        check(*next, complete);
        ASSERT_LT(writes, 300);
        if (complete) return;
    }
}

TEST(FlashDisk, PowerCutInATransactionLeavesTheOldOrTheNewContents) {
    std::string before = longText(600), added = "new";
    for (bool relocating : {true, false}) {
        int old = 0;
        cutPower(
            20,
            [&](FlashDiskDevice& device) {
                device.disk.relocating = relocating;
                device.create("kept", before);
            },
            [&](FlashDiskDevice& device) {
                device.disk.FlashDiskTransactionStart();
                device.create("created", added);
                device.files.FileOpen("kept");
                device.append(added);
                device.disk.FlashDiskTransactionCommit();
            },
            [&](FlashDiskDevice& device, bool complete) {
                bool isOld = device.content("created") == "missing";
                EXPECT_FALSE(isOld && complete);
                old += isOld;
                EXPECT_EQ(device.content("kept"), isOld ? before : before + added);
                EXPECT_EQ(device.content("created"), isOld ? "missing" : added);
            });
        EXPECT_GT(old, 5);
    }
}

TEST(FlashDisk, PowerCutOutsideATransactionLeavesTheOtherFilesWhole) {
    std::string text = longText(5000), filling = longText(30000); // the victim's sectors lie in two parts of the table
    struct {
        const char* name;
        std::function<void(FlashDiskDevice&)> change;
    } changes[] = {
        {"create and write", [&](auto& device) { device.create("new", text); }},
        {"delete", [&](auto& device) { device.files.FileDelete("victim"); }},
        {"rename", [&](auto& device) { device.files.FileRename("victim", "renamed"); }},
        {"cut the front",
         [&](auto& device) {
             device.files.FileOpen("victim");
             device.files.FileCutFront(3);
         }},
        {"shorten",
         [&](auto& device) {
             device.files.FileOpen("victim");
             device.files.FileSetSize(300);
         }},
    };
    for (auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        cutPower(
            0,
            [&](FlashDiskDevice& device) {
                device.create("first", filling);
                device.create("victim", text);
                device.create("last", text);
            },
            change,
            [&](FlashDiskDevice& device, bool) {
                // Use what is free now, and the sectors of the file that was being changed.
                if (device.files.FileOpen("victim") == done) {
                    device.files.FileSetPointer(1);
                    EXPECT_EQ(device.files.FileWrite("changed"), done);
                    EXPECT_EQ(device.append(text), done);
                    EXPECT_EQ(device.files.FileClose(), done);
                }
                EXPECT_EQ(device.create("filler", text), done);
                EXPECT_EQ(device.content("filler"), text);
                EXPECT_EQ(device.content("first"), filling);
                EXPECT_EQ(device.content("last"), text);
            });
    }
}

TEST(FlashDisk, AHalfFormattedDiskCannotBeMounted) {
    for (int writes = 1; writes < 40; writes += 4) {
        FlashDiskDevice device;
        device.format();
        device.create("a", "text");
        device.testHost().writesUntilPowerCut = writes;
        device.disk.FlashDiskFormatWithJournal(400, 16, 0);
        bool cut = device.testHost().writesUntilPowerCut == 0;
        EXPECT_EQ(device.afterPowerCut()->mount(), cut ? formatError : done) << writes;
    }
}

TEST(FlashDisk, PagesCanBeReadAndWrittenPastTheFiles) {
    FlashDiskDevice device;
    uint32_t text = device.stringVariable("0123456789");
    device.call(403, uint8_t(9));
    EXPECT_EQ(device.result<uint8_t>(402), 1);
    EXPECT_EQ(device.result<uint16_t>(407, text, uint16_t(260)), 4);
    EXPECT_EQ(device.result<uint16_t>(407, text, uint16_t(264)), 0);
    EXPECT_EQ(device.result<uint8_t>(405, uint16_t(4095)), 0);
    EXPECT_EQ(device.result<uint8_t>(405, uint16_t(4096)), 4);
    device.call(403, uint8_t(0));
    EXPECT_EQ(device.result<uint8_t>(404, uint16_t(4095)), 0);
    EXPECT_EQ(device.result<uint8_t>(404, uint16_t(4096)), 1);
    EXPECT_EQ(device.text(406, uint16_t(261), uint16_t(300)), "123");
    EXPECT_EQ(device.text(406, uint16_t(264), uint16_t(300)), "");
    EXPECT_EQ(std::string(device.page(4095) + 260, device.page(4095) + 264), "0123");
}

TEST(FlashDisk, PageAccessNeverMixesWithFiles) {
    FlashDiskDevice device;
    device.format();
    device.create("a", "first");
    device.files.FileOpen("a");
    EXPECT_EQ(device.files.FileRead(1), "f");

    device.disk.selectedBuffer = 1; // holds the file's sector
    device.disk.FlashDiskSetBufferData(0, "xxxxx");
    EXPECT_EQ(device.files.FileRead(9), "irst");

    device.files.FileWrite("!");
    EXPECT_EQ(device.disk.FlashDiskReadSector(4096), pageFailed);
    EXPECT_TRUE(device.disk.mounted());
    device.disk.selectedBuffer = 1;
    device.disk.FlashDiskReadSector(399);
    EXPECT_FALSE(device.disk.mounted());
    EXPECT_EQ(device.files.FileClose(), notMounted); // the last character is lost

    EXPECT_EQ(device.mount(), done);
    EXPECT_EQ(device.disk.FlashDiskWriteSector(500), done);
    EXPECT_TRUE(device.disk.mounted());
    device.disk.FlashDiskWriteSector(399);
    EXPECT_FALSE(device.disk.mounted());
}

}
