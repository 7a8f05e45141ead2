#include "vexa/debugger/values/value_parsing.h"

#include "system/text.h"
#include "testing/code/test_module.h"

#include <gtest/gtest.h>

using namespace vexa;

TEST(TypedValues, FillTheWholeVariableOrNothingOfIt) {
    const TestModule module;
    const auto byte = module.simple(EKvType_UInt8), word = module.simple(EKvType_UInt16),
               wide = module.simple(EKvType_Int32), truth = module.simple(EKvType_Bool),
               real = module.simple(EKvType_Float);
    const struct {
        const char* text;
        TestModule::Type type;
        size_t size;
        std::string bytes; // all were ff
    } cases[] = {
        {"0x1F", byte, 1, "1f"},
        {"&b101", byte, 1, "05"},
        {"257", byte, 1, "01"},
        {"-1", word, 2, "ffff"},
        {"21 (&h0015)", word, 2, "1500"},
        {"0X", word, 2, "0000"},
        {"&HFFFFFFFE", wide, 4, "feffffff"},
        {"'A'", wide, 4, "41000000"},
        {"`,`", word, 2, "2c00"},
        {"'AB'", word, 2, "refused"},
        {"'A`", word, 2, "refused"},
        {"", word, 2, "refused"},
        {"TRUE", truth, 1, "01"},
        {"-7", truth, 1, "01"},
        {"yes", truth, 1, "00"},
        {"+2.5", real, 4, "00002040"},
        {"abc", real, 4, "refused"},
        {"'A'", real, 4, "00008242"},
        {"&h10030", module.pointer(word), 4, "30000100"},
        {"'A'", module.pointer(word), 4, "refused"},
        {"1 - &h01 - ONE", module.enumeration("far", {{"ONE", 1}, {"FAR", 100000}}), 4, "01000000"},
        {"0", module.bitField(byte, 2, 3), 1, "e3"},
        {"&h12", module.bitField(word, 6, 4), 2, "bffc"},
        {"'A'", module.bitField(word, 4, 8), 2, "1ff4"},
        {"0x", module.bitField(word, 4, 8), 2, "refused"},
        {"abc", module.string(255), 2, "03ff616263"},
    };
    for (const auto& [text, type, size, expected] : cases) {
        std::vector<BYTE> buffer(size, 0xFF);
        std::string bytes;
        if (ParseValueForType(text, *type, buffer) || ParseCharLiteralValue(text, *type, buffer))
            for (const BYTE stored : buffer)
                bytes += text::format("%02x", stored);
        else if (buffer == std::vector<BYTE>(size, 0xFF))
            bytes = "refused";
        EXPECT_EQ(bytes, expected) << text;
    }
}
