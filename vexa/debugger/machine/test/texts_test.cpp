#include "vexa/debugger/machine/call_stack_view.h"
#include "vexa/debugger/machine/memory_dump.h"
#include "vexa/debugger/machine/range_dialogs.h"
#include "vexa/debugger/machine/register_view.h"

#include <gmock/gmock.h>

using namespace vexa;

TEST(CallStack, HasTheNewestCallFirst) {
    const uint8_t stack[] = {1, 0, 2, 0, 3, 1, 9, 9, 9};
    EXPECT_THAT(returnAddresses(stack, 2, 3), testing::ElementsAre(0x103, 2, 1));
    EXPECT_THAT(returnAddresses(stack, 3, 200), testing::ElementsAre(0x90909, 0x10300, 0x20001));
}

TEST(MemoryDump, FitsItsLinesToTheWidth) {
    const MemoryDump five{0x100, 5, {'A', 0, 0xFF, '<', 'z'}};
    EXPECT_EQ(five.Render(30), "@0100  41 00 ff 3c  A..<\n@0104  7a           z   \n");
    EXPECT_EQ((MemoryDump{0xFFFF, 2}).Render(16), "@0ffff  ??  ?\n@10000  ??  ?\n");
    EXPECT_EQ(std::ranges::count(MemoryDump{0, 16}.Render(71), '\n'), 2);
    EXPECT_EQ(std::ranges::count(MemoryDump{0, 16}.Render(72), '\n'), 1);
}

TEST(HexFields, TakeNothingButANumber) {
    EXPECT_EQ(ParseHexField(" 1A "), 26);
    EXPECT_EQ(ParseHexField("0xffffffff"), 0xFFFFFFFF);
    EXPECT_EQ(ParseHexField(""), 0);
    EXPECT_EQ(ParseHexField("1g"), std::nullopt);
}

TEST(Registers, ShowOnlyWhileTheMachineStands) {
    const auto all = [](const KAVOR_PCODE_MACHINE_STATE& machine, bool stands) {
        std::string values;
        for (int row = 0; row < CRegisterView::rowCount; ++row)
            values += CRegisterView::valueOf(CRegisterView::Row(row), machine, stands) + "|";
        return values;
    };
    EXPECT_EQ(all({KPCM_MODE_STOPPED_BUSY, 12, {0xFFFFFFFF, 0, 26, 1, 5}, 12345}, true),
              "STOPPED/BUSY [?]|0xffffffff / -1|0x00000000 / 0|0x0000001a / 26|0x00000001 / 1|Z-O|123.45 sec|");
    EXPECT_EQ(all({KPCM_MODE_RUNNING, 0, {}, 0}, false), "RUN|?|?|?|?|?|?|");
}
