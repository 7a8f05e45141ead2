#include "system/process.h"
#include "system/text.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

#include <clocale>

using namespace std::string_literals;

TEST(Text, EveryByteSurvivesTheWayToUtf16AndBack) {
    struct {
        std::string utf8;
        std::u16string utf16;
    } const cases[] = {
        {"", u""},
        {"plain ASCII, longer than a machine word", u"plain ASCII, longer than a machine word"},
        {"Gr\xC3\xBC\xC3\x9F"
         "e \xE2\x82\xAC",
         u"Gr\u00FC\u00DFe \u20AC"},
        {"\xF0\x9F\x98\x80", u"\U0001F600"},
        {"a\0b"s, u"a\0b"s},
        {"\xFC"
         "ber",
         u"\xDCFC"
         u"ber"},                                                              // Latin-1
        {"cut \xE2\x82", u"cut \xDCE2\xDC82"},                                 // a character's beginning
        {"\xC0\xAF", u"\xDCC0\xDCAF"},                                         // longer than needed
        {"\xED\xA0\x80\xED\xB0\x80", u"\xDCED\xDCA0\xDC80\xDCED\xDCB0\xDC80"}, // surrogates
        {"\xF4\x90\x80\x80", u"\xDCF4\xDC90\xDC80\xDC80"},                     // beyond U+10FFFF
        {"\xF0\x9F\x98\x80\x80", u"\U0001F600\xDC80"},                         // an escaped byte after a pair
    };
    for (const auto& [utf8, utf16] : cases) {
        EXPECT_EQ(text::widen(utf8), utf16) << utf8;
        EXPECT_EQ(text::narrow(utf16), utf8) << utf8;
    }
    std::string noise;
    for (int i = 0; i < 4096; ++i)
        noise += char(i * i * 7 >> 3);
    EXPECT_EQ(text::narrow(text::widen(noise)), noise);
    EXPECT_EQ(text::narrow(u"\xD800x\xDC00"), "\uFFFDx\uFFFD"); // halves of pairs have no bytes
}

TEST(Text, FormatsPrintAsTheirMessagesWereWritten) {
    struct {
        std::string printed, expected;
    } const cases[] = {
        {text::format("%s(%d) : error C%04d: %S", "a.c", 7, 51, u"caf\u00E9"), "a.c(7) : error C0051: caf\u00E9"},
        {text::format("100%% of %s", "it"), "100% of it"},
        {text::format("%08X %x %lX", int32_t(-1), int8_t(-1), uint64_t(0x123456789A)), "FFFFFFFF ffffffff 123456789A"},
        {text::format("%d %u %i", uint32_t(0xFFFFFFFF), int32_t(-1), int64_t(-5'000'000'000)),
         "-1 4294967295 -5000000000"},
        {text::format("%hhx %hu", 0x1234, 0x12345), "34 9029"},
        {text::format("[%5d|%-5d|%05d|%+d|% d]", 42, 42, -42, 42, 42), "[   42|42   |-0042|+42| 42]"},
        {text::format("[%#x|%#06X|%#o|%.3d|%5.3d|%.0d]", 255, 255, 8, 5, 5, 0), "[0xff|0X00FF|010|005|  005|]"},
        {text::format("[%5s|%-5s|%.2s|%*s|%-*s|%.*s]", "ab", "ab", "abc", 4, "x", 3, "y", 1, "zz"),
         "[   ab|ab   |ab|   x|y  |z]"},
        {text::format("[%-3s|%.1s]", "\u00E9", "\u00E9t"), "[\u00E9  |\u00E9]"}, // characters, not bytes
        {text::format("%c%c%c", 'a', u'\u00E9', "b"[0]), "a\u00E9b"},
        {text::format("%.2f %g %5.1e %08.3f", 1.005, 0.5, 12345.0, -3.14159), "1.00 0.5 1.2e+04 -003.142"},
        {text::format("%I64d %I32u %lld %zu", int64_t(1) << 40, 7, 8LL, size_t(9)), "1099511627776 7 8 9"},
        {text::format("%s %s", static_cast<const char*>(nullptr), 5), "(null) 5"},
        {text::format("%d and %s", "text"), "text and "}, // a wrong type and a missing argument do no harm
        {text::format("%5", 1) + text::format("%y", 1), "%5%y"},
        {text::format("%s", std::string(100'000, 'x')), std::string(100'000, 'x')},
    };
    for (const auto& [printed, expected] : cases)
        EXPECT_EQ(printed, expected);
    EXPECT_EQ(text::formatWide("%s %S", u"\u20AC", "\u20AC"), u"\u20AC \u20AC");
}

TEST(Text, NamesIgnoreTheCaseOfAToZOnly) {
    EXPECT_TRUE(text::sameName("KvOS.Obj", "kvos.OBJ"));
    EXPECT_FALSE(text::sameName(u"\u00C9", u"\u00E9"));
    EXPECT_LT(text::compareNames("ab", "ABC"), 0);
    EXPECT_GT(text::compareNames("\xC3\xA9", "z"), 0); // bytes compare as unsigned
}

TEST(Text, LeadingNumbersStopAtTheFirstOtherCharacter) {
    const std::pair<const char*, int64_t> cases[] = {
        {"12", 12},
        {" \t-7px", -7},
        {"+3", 3},
        {"", 0},
        {"x1", 0},
        {"+-1", 0},
        {"0x10", 0},
        {"99999999999999999999", INT64_MAX},
        {"-99999999999999999999", INT64_MIN},
    };
    for (const auto& [text, number] : cases)
        EXPECT_EQ(text::leadingNumber(text), number) << text;
}

TEST(Text, PiecesAreJoinedAndReplaced) {
    EXPECT_EQ(text::join({"", "a", "", "b"}, ", "), ", a, , b");
    EXPECT_EQ(text::join({}, ","), "");
    EXPECT_EQ(text::replaceAll("aaaba", "aa", "aaa"), "aaaaba");
    EXPECT_EQ(text::replaceAll("a$b$", "$", ""), "ab");
    EXPECT_EQ(text::replaceAll("ab", "", "x"), "ab");
}

TEST(Text, RealsHaveAPointInEveryLocale) {
    const TemporaryFolder folder;
    files::replace(folder / "source",
                   "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n");
    process::run({"/usr/bin/localedef", "--force", "-i", folder / "source", folder / "comma"});
    setenv("LOCPATH", (folder / "").c_str(), true);
    const bool hasComma = std::setlocale(LC_NUMERIC, "comma");
    unsetenv("LOCPATH");
    if (!hasComma) GTEST_SKIP() << "This machine can't make a locale.";
    EXPECT_EQ(text::format("%.1f %g", 1.5, 0.25), "1.5 0.25");
    EXPECT_EQ(std::to_string(1.5), "1,500000");
    std::setlocale(LC_NUMERIC, "C");
}
