#include "vexa/panes/hex/hex_buffer.h"

#include "system/bytes.h"
#include "system/text.h"
#include "vexa/panes/hex/hex_text.h"

#include <gtest/gtest.h>
#include <random>

using namespace vexa;

namespace {

// Digits are typed; "<>" are the arrows and "[]" the same with Shift, "~" Backspace, "#" Delete, "|" Tab, "!" Insert,
// "^$" the start and the end, "u" and "r" undo and redo, "n" and "p" find; capitals from G on are characters,
// and "%" is one of two bytes.
void press(HexBuffer& buffer, char key) {
    using enum HexBuffer::Key;
    const auto move = key == '[' || key == ']' ? HexBuffer::Move::extending : HexBuffer::Move::plain;
    switch (key) {
    case '<':
    case '[': return buffer.moveCaret(left, move);
    case '>':
    case ']': return buffer.moveCaret(right, move);
    case '^': return buffer.moveCaret(start, move);
    case '$': return buffer.moveCaret(end, move);
    case '~': return buffer.deleteBackward();
    case '#': return buffer.deleteForward();
    case '%': return buffer.typeCharacter(bytesOf("é"));
    case '|': return buffer.switchArea();
    case '!': buffer.isOverwriting = !buffer.isOverwriting; return;
    case 'u': return void(buffer.PopUndo());
    case 'r': return void(buffer.Redo());
    case 'n': return void(buffer.FindNext());
    case 'p': return void(buffer.FindPrevious());
    }
    if (!buffer.caret().isAmongDigits()) return buffer.typeCharacter(Bytes{uint8_t(key)});
    if (hexDigitValue(char32_t(key)) >= 0) buffer.typeDigit(hexDigitValue(char32_t(key)));
}

// "AC B @1.0": the bytes, a half one with its one digit, the selected ones in brackets, then position and spot.
std::string shown(const HexBuffer& buffer) {
    std::string text;
    for (int64_t at = 0; at < buffer.size(); ++at) {
        if (buffer.hasSelection() && at == buffer.selection().start) text += '[';
        text += text::format(buffer.isHalf(at) ? "%X" : "%02X", buffer.bytes()[size_t(at)]);
        text += at + 1 == buffer.selection().end ? "] " : " ";
    }
    return text + text::format("@%d.%d", buffer.caret().position, buffer.caret().spot);
}

struct Case {
    const char *bytes, *keys, *expected, *pattern = "";
};

void expectAll(std::initializer_list<Case> cases) {
    for (const Case& each : cases) {
        HexBuffer buffer;
        buffer.SetData(bytesOfHexText(each.bytes));
        buffer.SetFindPattern(bytesOfHexText(each.pattern), false);
        for (const char key : std::string_view(each.keys))
            press(buffer, key);
        EXPECT_EQ(shown(buffer), each.expected) << each.bytes << ", " << each.keys;
    }
}

}

TEST(HexBuffer, TypingInsertsAndOverwritesDigitByDigit) {
    expectAll({
        {"", "4", "4 @0.1"},
        {"", "412", "41 2 @1.1"},
        {"AB", "4$", "04 AB @1.2"},
        {"AB", ">C", "AC B @1.0"},
        {"AB", ">CD", "AC DB @1.1"},
        {"AB", ">CDu", "AC B @1.0"},
        {"AB", ">CDuu", "AB @0.1"},
        {"AB", ">CDuurr", "AC DB @1.1"},
        {"AB CD", "!1", "1B CD @0.1"},
        {"AB CD", "!12345", "12 34 5 @2.1"},
        {"41 42", "|XY", "58 59 41 42 @2.3"},
        {"41 42", "|!XYZ", "58 59 5A @2.4"},
        {"41 42", "|>X", "41 58 42 @1.4"},
        {"41", "|>%", "41 C3 A9 @2.4"},
        {"41 42", "|!>%", "41 C3 A9 @2.4"},
        {"41 42 43", "|!%u", "41 42 43 @0.3"},
        {"11 22 33", "]]]]7", "7 33 @0.1"},
    });
}

TEST(HexBuffer, DeletingTakesADigitOrACharacter) {
    expectAll({
        {"", "#~", "@0.0"},
        {"AB CD", "#", "B CD @0.0"},
        {"AB CD", "##", "CD @0.0"},
        {"AB CD", ">##", "0A D @1.0"},
        {"AB CD", "$~", "AB C @1.1"},
        {"AB CD", "$~~", "AB @0.2"},
        {"AB CD", ">>>~", "A CD @0.1"},
        {"AB CD", "|#", "CD @0.3"},
        {"AB CD", "|$~#", "AB @0.4"},
        {"AB CD EF", "|]]~", "EF @0.3"},
    });
}

TEST(HexBuffer, SelectionsEndAtTheEdgesOfBytes) {
    expectAll({
        {"11 22 33", "]", "[11] 22 33 @0.1"},
        {"11 22 33", "]]]", "[11] 22 33 @1.0"},
        {"11 22 33", ">>]", "11 22 33 @1.0"},
        {"11 22 33", ">>]]|", "11 [22] 33 @1.4"},
        {"11 22 33", "!]]", "[11 22] 33 @1.0"},
        {"11 22 33", "$[[[[", "11 [22 33] @1.1"},
    });
}

TEST(HexBuffer, ASearchAlwaysMovesOn) {
    expectAll({
        {"41 61 41", "nn", "41 [61] 41 @1.4", "61"},
        {"41 61 41", "!nn", "41 [61] 41 @1.3", "61"},
        {"41 61 41", "$pp", "41 [61] 41 @1.4", "41"},
        {"01 01 01", "$pp", "[01 01] 01 @1.4", "01 01"},
        {"01 02 03", ">>>p", "01 02 03 @1.0", "01 02"},
        {"01", "np", "01 @0.0", "01 01"},
        {"01", "n$p", "01 @0.2", ""},
    });
}

TEST(HexBuffer, BackwardsAMatchIsFoundAtAnyDistance) {
    for (const int64_t distance : {3, 65535, 65536, 65537, 65538, 65539, 65540, 200000}) {
        Bytes bytes(200000);
        std::ranges::copy(bytesOf("ABC"), bytes.end() - distance);
        HexBuffer buffer;
        buffer.SetData(bytes);
        buffer.SetFindPattern({'a', 'b', 'c'}, false);
        press(buffer, '$');
        ASSERT_TRUE(buffer.FindPrevious()) << distance;
        EXPECT_EQ(buffer.selection().start, buffer.size() - distance);
        EXPECT_FALSE(buffer.FindPrevious());
    }
}

TEST(HexBuffer, PastedDigitsEndAtTheFirstOtherCharacter) {
    EXPECT_EQ(hexText(bytesOfHexText("de ad\r\nbeEF")), "DE AD BE EF ");
    EXPECT_EQ(hexText(bytesOfHexText("1 2")), "01 02 ");
    EXPECT_EQ(hexText(bytesOfHexText("123xz45")), "12 03 ");
}

TEST(HexBuffer, AnyKeysCanBeUndoneAndRedone) {
    constexpr std::string_view keys = "0123456789ABCDEF<>[]]~~##|!^$ur";
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        const Bytes first = bytesOfHexText(round % 3 ? "11 22 33 44 55 66 77 88 99 AA" : "");
        HexBuffer buffer;
        buffer.SetData(first);
        for (int count = 0; count < 60; ++count)
            press(buffer, keys[random() % keys.size()]);
        while (buffer.Redo()) {
        }
        const Bytes last = buffer.bytes();
        while (buffer.PopUndo()) {
        }
        ASSERT_EQ(buffer.bytes(), first);
        while (buffer.Redo()) {
        }
        ASSERT_EQ(buffer.bytes(), last);
    }
}

TEST(HexBuffer, OldEditsGiveWayToALargeOne) {
    HexBuffer buffer;
    buffer.typeDigit(1);
    buffer.ReplaceSelection(Bytes(5000));
    EXPECT_TRUE(buffer.PopUndo());
    EXPECT_FALSE(buffer.PopUndo());
    EXPECT_EQ(buffer.size(), 1);
}
