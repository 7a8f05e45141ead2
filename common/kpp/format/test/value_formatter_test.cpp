#include "common/kpp/format/value_formatter.h"
#include "testing/code/test_module.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<BYTE>; // on the heap, where the sanitizer sees a read beyond the end

constexpr LONG html = EKvFormat_Html, hex = EKvFormat_Hex, dec = EKvFormat_Dec, binary = EKvFormat_Binary;
constexpr LONG capitals = EKvFormat_HexCapitals, hexC = EKvFormat_HexC, extended = EKvFormat_ExtendedInfo;

std::string formatted(const Bytes& bytes, LONG format, IKvType* type, EKvType kind = EKvType__Count) {
    Bstr text;
    EXPECT_EQ(FormatValueHtml(bytes.data(), bytes.size(), format, text.put(), type, kind), S_OK);
    return text.utf8();
}

std::string repeated(const std::string& text, int count) { return count ? text + repeated(text, count - 1) : ""; }

}

TEST(ValueFormatter, KindsThatNeedNoType) {
    const struct {
        EKvType kind;
        Bytes bytes;
        LONG format;
        const char* text;
    } cases[] = {
        {EKvType_Bool, {0}, 0, "false"},
        {EKvType_Bool, {1}, binary, "true"},
        {EKvType_Bool, {2}, 0, "2 (&h02)"},
        {EKvType_UInt8, {0x41}, 0, "'A' 65 (&h41)"},
        {EKvType_UInt8, {0x41}, hex | binary | hexC, "'A' 65 (0x41)"},
        {EKvType_UInt8, {0xA5}, binary, "'.' 165 (&b1010 0101)"},
        {EKvType_UInt8, {'<'}, html, "'&lt;' 60"},
        {EKvType_Int8, {0x41}, binary, "'A' (65) (&b0100 0001)"},
        {EKvType_Int8, {0xFF}, 0, "'.' -1 (&hff)"},
        {EKvType_Int16, {0x01, 0x80}, binary, "-32767 (&b1000 0000 0000 0001)"},
        {EKvType_Int16, {0xFF, 0xFF}, hex | capitals, "-1 (&hFFFF)"},
        {EKvType_UInt16, {0xFF, 0xFF, 0xFF}, dec, "65535"},
        {EKvType_Int32, {0, 0, 0, 0x80}, dec, "-2147483648"},
        {EKvType_UInt32, {0, 0, 0, 0x80}, 0, "2147483648 (&h80000000)"},
        {EKvType_Int32, {0xFF}, 0, "255 (&h000000ff)"},
        {EKvType_Float, {0, 0, 0xC0, 0x3F}, 0, "1.5"},
        {EKvType_Float, {}, 0, "0"},
        {EKvType_Pointer, {0x34, 0x12, 0, 0}, 0, "&h00001234"},
        {EKvType_Pointer, {0x3A, 0x12}, binary | hexC, "0x123a"},
        {EKvType_String, {0xFF, 3, 'a', 'b', 'c'}, extended, "3: abc"},
        {EKvType_String, {2, 3, '<', 10, 'c'}, 0, "<."},
        {EKvType_String, {5}, extended, "<empty string>"},
        {EKvType_String, {0, 1, 'a'}, extended | html, "&lt;empty string&gt;"},
        {EKvType_String, {}, html, ""},
        {EKvType_StructB, {}, 0, "structure"},
        {EKvType_Union, {}, 0, "union"},
        {EKvType_Array, {'a'}, 0, "array"},
        {EKvType_Enum, {1}, 0, "?"},
        {EKvType_Void, {}, 0, "?"},
    };
    for (const auto& [kind, bytes, format, text] : cases)
        EXPECT_EQ(formatted(bytes, format, nullptr, kind), text);

    Bstr text;
    EXPECT_EQ(FormatValueHtml("", 1, 0, text.put(), nullptr, EKvType__Count), E_INVALIDARG);
    EXPECT_EQ(text.get(), nullptr);
}

TEST(ValueFormatter, AStringInHtmlIsATableOfSixteenBytesARow) {
    Bytes bytes(22, '>');
    bytes[0] = 20;
    const std::string gap = "<td width=10></td>", number = "<td>3E</td>", character = "<td>&gt;</td>";
    EXPECT_EQ(formatted(bytes, html | extended | capitals, nullptr, EKvType_String),
              "length: 20<br><br><table cellpadding=1 cellspacing=0 class=hex_view>" //
              "<tr><td>0000:</td>" +
                  gap + repeated(number, 8) + gap + repeated(number, 8) + gap + repeated(character, 16) + "</tr>" +
                  "<tr><td>0010:</td>" + gap + repeated(number, 4) + repeated("<td></td>", 13) + gap +
                  repeated(character, 4) + "</tr></table>");
}

TEST(ValueFormatter, KindsThatTheirTypeExplains) {
    const TestModule m;
    const auto chars = m.array(m.simple(EKvType_Int8), 4);
    const auto colour = m.enumeration("Colour", {{"RED", 3}, {"CRIMSON", 3}});
    const auto level = m.enumeration("Level", {{"LOW", -300}});
    const struct {
        Ref<IKvType> type;
        Bytes bytes;
        LONG format;
        const char* text;
    } cases[] = {
        {m.simple(EKvType_UInt8), {0x41}, 0, "'A' 65 (&h41)"},
        {chars, {'a', '<', 0, 'z'}, 0, "\"a<\" "},
        {chars, {'&', '<', 0xC3, 0xA9}, html, "\"<span class=const_value>&amp;&lt;\u00E9</span>\" "},
        {m.array(m.simple(EKvType_UInt8), 2, EKvType_ArrayB), {2, 1, 'o', 'k'}, 0, "\"ok\" "},
        {m.array(m.simple(EKvType_Int16), 1), {'a', 0}, 0, "array"},
        {m.bitField(m.simple(EKvType_Int16), 6, 3), {0x7F, 0xFF}, 0, "-3 (&hfffd)"},
        {m.bitField(m.simple(EKvType_UInt16), 6, 3), {0x7F, 0xFF}, dec, "5"},
        {colour, {3}, 0, "3 - &h03 - RED"},
        {colour, {3}, dec, "3 - RED"},
        {colour, {3}, binary, "3 - &b0000 0011 - RED"},
        {colour, {4}, hex | hexC, "4 - 0x04"},
        {colour, {4}, dec, "4 - &b0000 0100"},
        {level, {0xD4, 0xFE}, dec, "-300 - LOW"},
    };
    for (const auto& [type, bytes, format, text] : cases)
        EXPECT_EQ(formatted(bytes, format, type.get()), text);
}
