#include "common/orx/err/error.h"
#include "common/orx/sl/encoding.h"
#include "common/orx/sl/guid.h"
#include "common/orx/sys/bstr.h"

#include <gtest/gtest.h>

#include <thread>

using namespace orx::sl;
using namespace std::string_view_literals;

TEST(String, AChangeIsTheSameWhetherTheBufferIsSharedOrNot) {
    const struct {
        void (*change)(String&);
        std::string_view result;
    } cases[] = {
        {[](String& s) { s.Append("gh"); }, "abcdefgh"},
        {[](String& s) { s.Insert(99, "!"); }, "abcdef!"},
        {[](String& s) { s.Insert(1, s.GetData() + 2, 1); }, "acbcdef"},
        {[](String& s) { s.Append(s); }, "abcdefabcdef"},
        {[](String& s) { s.InsertChar(1, U'\u00E9', 2); }, "a\u00E9\u00E9bcdef"},
        {[](String& s) { s.CopyChar(U'\u20AC', 2); }, "\u20AC\u20AC"},
        {[](String& s) { s.CopyChar('x', 0); }, ""},
        {[](String& s) { s.Copy(s.GetData() + 1, 3); }, "bcd"},
        {[](String& s) { s.Copy(s.GetData() + 4), s.Append("ghijklmn"); }, "efghijklmn"},
        {[](String& s) { s = s.GetSubString(2, 2); }, "cd"},
        {[](String& s) { s.Copy(nullptr); }, ""},
        {[](String& s) { s.SetLength(2); }, "ab"},
        {[](String& s) { s.Clear(); }, ""},
        {[](String& s) { s.Format("%d%.2s", 5, s); }, "5ab"},
        {[](String& s) { s.AppendFormat("-%s", s.GetSz()); }, "abcdef-abcdef"},
        {[](String& s) { s.AppendUtf16(u"\u00E9"); }, "abcdef\u00E9"},
        {[](String& s) { DecodeEscapeString(s, s.GetView().substr(1)); }, "bcdef"},
    };
    for (const auto& [change, result] : cases) {
        String alone = "abcdef", original = "abcdef", copy = original;
        EXPECT_EQ(copy.GetData(), original.GetData());
        change(alone), change(copy);
        EXPECT_EQ(alone.GetView(), result);
        EXPECT_EQ(alone.GetSz(), result);
        EXPECT_EQ(copy.GetSz(), result);
        EXPECT_STREQ(original.GetSz(), "abcdef") << result;
    }
}

TEST(String, ThreadsChangeTheirOwnCopies) {
    const String original = "shared";
    std::jthread threads[4];
    for (auto& thread : threads)
        thread = std::jthread([&] {
            for (int i = 0; i < 2000; ++i) {
                String copy = original;
                copy.Append('!');
                ASSERT_EQ(copy, "shared!");
            }
        });
}

TEST(String, APartKeepsItsBufferAndIsCopiedOnlyForItsZero) {
    String whole = "one two";
    const char* const buffer = whole.GetData();
    const StringRef first = whole.GetSubString(0, 3), last = whole.GetSubString(4, 99);
    whole = "another";
    EXPECT_EQ(first.GetData(), buffer);
    EXPECT_EQ(String(last).GetSz(), buffer + 4);
    EXPECT_NE(String(first).GetData(), buffer);
    EXPECT_STREQ(first.GetSz(), "one");
    EXPECT_STREQ(StringRef().GetSz(), "");
    EXPECT_EQ(last, "two");
}

TEST(String, ABufferOnTheStackIsNeverShared) {
    orx::ref::StackBuffer buffer;
    String text(buffer);
    text = "short";
    EXPECT_TRUE(buffer.Contains(text.GetData()));
    const String copy = text, moved = std::move(text);
    EXPECT_FALSE(buffer.Contains(copy.GetData()) || buffer.Contains(moved.GetData()));
    EXPECT_EQ(moved, "short");
}

TEST(String, TooLargeARequestFailsAndChangesNothing) {
    WString text = u"kept";
    for (const size_t length : {size_t(2) << 30, npos - 1, npos}) {
        orx::err::SetError({});
        EXPECT_EQ(text.CreateBuffer(length), nullptr);
        EXPECT_EQ(text.InsertChar(0, U'\U0001F600', length), -1);
        EXPECT_EQ(orx::err::GetLastError().GetCode(), 1450);
        EXPECT_EQ(text, u"kept");
    }
}

TEST(String, AppendingToALargeOneSeldomMovesIt) {
    String text;
    text.CreateBuffer(4 << 20);
    int moves = 0;
    for (int i = 0; i < 1 << 16; ++i) {
        const char* const before = text.GetData();
        text.Append("sixteen letters.");
        ASSERT_LE(moves += text.GetData() != before, 1);
    }
}

TEST(String, WideFormatsAndInterfaceTexts) {
    WString text;
    EXPECT_EQ(text.Format(u"\u00E9%s %S %02X", u"wide", String("narrow"), 10), 15);
    BSTR result = nullptr;
    EXPECT_EQ(orx::sys::win::StringToBStr(&result, text), S_OK);
    orx::sys::win::BStr part;
    EXPECT_TRUE(part.Copy(result, 12));
    SysFreeString(result);
    EXPECT_EQ(part.utf8(), "\u00E9wide narrow");

    const Guid guid = orx::err::winErrorDomain;
    EXPECT_EQ(guid.GetString(0), "54e100e8-2137-40b8-bcd8-00ac1d0baa16");
    EXPECT_EQ(guid.GetString(3), "{54E100E8-2137-40B8-BCD8-00AC1D0BAA16}");
}

TEST(Encoding, BytesSurviveTheWayToUtf16AndBack) {
    for (const std::string_view bytes : {"\xC3\x28\x80\xE2\x82"sv, "\xEF\xBF\xBF\U0001F600"sv, "a\0b"sv, ""sv}) {
        WString wide;
        String narrow;
        EXPECT_EQ(wide.CopyUtf8(bytes), ptrdiff_t(GetUtf16LengthOfUtf8(bytes)));
        EXPECT_EQ(narrow.CopyUtf16(wide), ptrdiff_t(GetUtf8LengthOfUtf16(wide)));
        EXPECT_EQ(narrow, bytes);
    }
}

TEST(Encoding, ConversionStopsBeforeWhatIsCutOffOrDoesNotFit) {
    const auto numbers = [](Conversion done) { return std::array{done.written, done.taken, done.tail}; };
    using Numbers = std::array<size_t, 3>;
    char16_t wide[3];
    char narrow[3];
    EXPECT_EQ(numbers(ConvertUtf8ToUtf16(wide, "\u00E9\xE2\x82")), (Numbers{1, 2, 3}));
    EXPECT_EQ(numbers(ConvertUtf8ToUtf16(wide, "\xE2(")), (Numbers{2, 2, 0}));
    EXPECT_EQ(numbers(ConvertUtf8ToUtf16(wide, "ab\U0001F600")), (Numbers{2, 2, 0}));
    EXPECT_EQ(numbers(ConvertUtf16ToUtf8(narrow, u"a\xD83D")), (Numbers{1, 1, 2}));
    EXPECT_EQ(numbers(ConvertUtf16ToUtf8(narrow, u"\u00E9\u00E9")), (Numbers{2, 1, 0}));
    EXPECT_EQ(DecodeUtf8({narrow, 2}), U'\u00E9');
}

TEST(Encoding, Escapes) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"(\x41\u00e9\q\xZ)", "A\xC3\xA9q?Z"},
        {R"(\0\a\b\e\f\n\r\t\v\\\")", "\0\a\b\x1B\f\n\r\t\v\\\""sv},
        {R"(\x4142\x7\n)", "A42\7\n"},
        {R"(\U0001F600\uFFFF)", "\U0001F600\xEF\xBF\xBF"},
        {R"(\UFFFFFFFF\ud800)", "\uFFFD\uFFFD"},
        {R"(\x-1\u+\xfF)", "?-1?+\xFF"},
        {R"(\u41)", "A"},
        {R"(\x)", "?"},
        {R"(a\)", "a"},
        {"", ""},
    };
    String decoded = "old";
    for (const auto& [source, result] : cases) {
        EXPECT_EQ(DecodeEscapeString(decoded, source), ptrdiff_t(result.size())) << source;
        EXPECT_EQ(decoded.GetView(), result) << source;
    }
}

TEST(Encoding, CaseFolding) {
    const std::pair<char32_t, char32_t> cases[] = {
        {'I', 'i'},       {'1', '1'},       {0xC4, 0xE4},     {0xDF, 0xDF},     {0x130, 0x130},       {0x131, 0x131},
        {0x17F, 's'},     {0x3C2, 0x3C3},   {0x1E9E, 0xDF},   {0x212A, 'k'},    {0x10400, 0x10428},   {0xB5, 0x3BC},
        {0xDC80, 0xDC80}, {0x13A0, 0x13A0}, {0xAB70, 0x13A0}, {0x13F8, 0x13F0}, {0x110000, 0x110000},
    };
    for (const auto& [codePoint, folded] : cases)
        EXPECT_EQ(uint32_t(FoldCase(codePoint)), uint32_t(folded)) << std::hex << uint32_t(codePoint);
}
