#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

// The types of
//   Type Point       word x, word y
//   Type Item        byte id, string(3) name, Point at
//   Dim items(2) As Item
struct Structures : testing::Test {
    Structures() {
        TestImage image;
        constants_ = &image.constants;
        point = type(MOFA_RTTI_STRUCT, 2, 6, {{MOFA_RTTI_WORD, 0, 2}, {MOFA_RTTI_WORD, 0, 2}});
        item = type(MOFA_RTTI_STRUCT, 3, 14,
                    {{MOFA_RTTI_BYTE, 0, 1}, {MOFA_RTTI_STRING, 3, 5}, {MOFA_RTTI_STRUCT, point, 6}});
        items = type(MOFA_RTTI_ARRAY, 2, 30, {{MOFA_RTTI_STRUCT, item, 14}});
        words = type(MOFA_RTTI_ARRAY, 2, 6, {{MOFA_RTTI_WORD, 0, 2}});
        moreWords = type(MOFA_RTTI_ARRAY, 3, 8, {{MOFA_RTTI_WORD, 0, 2}});
        plainWords = type(MOFA_RTTI_ARRAY_C, 2, 4, {{MOFA_RTTI_WORD, 0, 2}});
        mixed = type(MOFA_RTTI_STRUCT, 3, 8,
                     {{MOFA_RTTI_BITFIELD, 4, 1}, {MOFA_RTTI_ARRAY, plainWords, 4}, {MOFA_RTTI_BYTE, 0, 1}});
        ring = type(MOFA_RTTI_STRUCT, 1, 20, {{MOFA_RTTI_STRUCT, uint16_t(constants_->size()), 2}});
        shortTexts = type(MOFA_RTTI_ARRAY, 2, 10, {{MOFA_RTTI_STRING, 2, 4}});
        narrow = type(MOFA_RTTI_ARRAY, 2, 22, {{MOFA_RTTI_ARRAY, shortTexts, 10}});
        wide = type(MOFA_RTTI_ARRAY, 2, 48,
                    {{MOFA_RTTI_ARRAY, type(MOFA_RTTI_ARRAY, 3, 23, {{MOFA_RTTI_STRING, 5, 7}}), 23}});
        device.startWith(image);
    }

    struct Element {
        uint8_t type;
        uint16_t operand, size;
    };
    uint16_t type(uint8_t kind, uint16_t count, uint16_t size, std::vector<Element> elements) {
        auto place = uint16_t(constants_->size());
        appendBytes(*constants_, MOFA_RTTI_TYPE_DESC{kind, count, size});
        for (auto& element : elements)
            appendBytes(*constants_, MOFA_RTTI_ELEMENT_DESC{element.type, {element.operand}, element.size});
        return place;
    }
    uint32_t variable(uint16_t type, uint32_t size) {
        uint32_t address = device.variable(size);
        EXPECT_EQ(device.call(62, address, uint32_t(type)), statusDone);
        return address;
    }
    uint32_t element(uint32_t address, std::vector<uint16_t> indices) {
        uint32_t place = device.valueVariable(uint32_t(0));
        auto count = uint8_t(indices.size());
        indices.resize(8);
        status = device.call(63, address, count, indices[0], indices[1], indices[2], indices[3], indices[4], indices[5],
                             indices[6], indices[7], place);
        return device.memory.read<uint32_t>(place) - address;
    }

    TestDevice device;
    uint8_t status = 0;
    uint16_t point, item, items, words, moreWords, plainWords, mixed, ring, shortTexts, narrow, wide;

private:
    std::vector<uint8_t>* constants_;
};

TEST_F(Structures, InitialisationWritesTheHeadersOfEveryLevel) {
    uint32_t address = variable(items, 30);
    EXPECT_EQ(device.memory.read<uint16_t>(address), items);
    for (uint32_t each : {address + 2, address + 16}) {
        EXPECT_EQ(device.memory.read<uint16_t>(each), item);
        EXPECT_EQ(device.memory.read<uint16_t>(each + 3), 0x0300);
        EXPECT_EQ(device.memory.read<uint16_t>(each + 8), point);
    }
}

TEST_F(Structures, ElementsAreFoundThroughAllLevels) {
    uint32_t address = variable(items, 30);
    EXPECT_EQ(element(address, {1}), 16u);
    EXPECT_EQ(element(address, {1, 1}), 19u);
    EXPECT_EQ(element(address, {1, 2, 1}), 28u);
    EXPECT_EQ(status, statusDone);
    EXPECT_EQ(element(address, {2}), 16u); // one too far: the last
    EXPECT_EQ(status, statusOutOfRange);
    element(address, {1, 0, 0}); // a byte has no elements
    EXPECT_EQ(status, statusOutOfRange);
    EXPECT_EQ(element(variable(mixed, 8), {1, 1}), 5u); // an array of C has no header
}

TEST_F(Structures, StructuresBecomeStringsAndComeBack) {
    uint32_t address = variable(item, 14);
    device.memory.write(address + 2, uint8_t('#'));
    device.memory.setString(address + 3, "ab");
    device.memory.write(address + 10, uint32_t(0x44434241));
    uint32_t text = device.stringVariable("", 8);
    EXPECT_EQ(device.call(249, address, text), statusDone);
    EXPECT_EQ(device.memory.string(text), std::string("#ab\0ABCD", 8));

    uint32_t copy = variable(item, 14);
    EXPECT_EQ(device.call(250, copy, text), statusDone);
    EXPECT_EQ(device.memory.read<uint8_t>(copy + 2), '#');
    EXPECT_EQ(device.memory.string(copy + 3), std::string("ab\0", 3));
    EXPECT_EQ(device.memory.read<uint32_t>(copy + 10), 0x44434241u);

    uint32_t shortText = device.stringVariable("", 2);
    device.call(249, address, shortText);
    EXPECT_EQ(device.memory.string(shortText), "#a");
}

TEST_F(Structures, ArraysOfDifferentLengthsShareWhatFits) {
    uint32_t two = variable(words, 6), three = variable(moreWords, 8);
    device.memory.write(three + 2, uint32_t(0x11112222));
    device.memory.write(three + 6, uint16_t(0x3333));
    EXPECT_EQ(device.call(64, two, three), statusDone);
    EXPECT_EQ(device.memory.read<uint32_t>(two + 2), 0x11112222u);
    EXPECT_EQ(device.memory.read<uint16_t>(two), words);
    EXPECT_EQ(device.call(64, two, variable(point, 6)), statusOutOfRange);
}

TEST_F(Structures, TextsAndRowsKeepTheirRoomInAnAssignment) {
    uint32_t target = variable(narrow, 22), source = variable(wide, 48);
    for (const auto& [at, text] : {std::pair{4, "a"}, {11, "bcd"}, {27, "efghi"}, {41, "lost"}})
        device.memory.setString(source + at, text);
    EXPECT_EQ(device.call(64, target, source), statusDone);
    std::string texts;
    for (const uint32_t at : {4, 8, 14, 18}) {
        texts += device.memory.string(target + at) + ",";
        EXPECT_EQ(device.memory.stringCapacity(target + at), 2);
    }
    EXPECT_EQ(texts, "a,bc,ef,,");
    EXPECT_EQ(device.memory.read<uint16_t>(target + 12), shortTexts);
}

TEST_F(Structures, DamagedTypesAndAddressesStop) {
    EXPECT_EQ(device.call(62, device.variable(20), uint32_t(ring)), statusOutOfRange);
    EXPECT_EQ(device.call(62, device.variable(20), uint32_t(0xFFF0)), statusOutOfRange);
    EXPECT_EQ(device.call(62, uint32_t(0x104F0), uint32_t(items)), statusOutOfRange);
}

TEST_F(Structures, MemoryMovesOverItself) {
    uint32_t text = device.stringVariable("abcdef") + 2;
    EXPECT_EQ(device.call(18, text + 1, text, uint16_t(5)), statusDone);
    EXPECT_EQ(device.memory.string(text - 2), "aabcde");
    EXPECT_EQ(device.call(18, text, text + 1, uint16_t(5)), statusDone);
    EXPECT_EQ(device.memory.string(text - 2), "abcdee");
    EXPECT_EQ(device.call(18, uint32_t(0x104FF), text, uint16_t(2)), statusOutOfRange);
    EXPECT_EQ(device.call(18, text, uint32_t(0x104FF), uint16_t(2)), statusOutOfRange);
}

}
