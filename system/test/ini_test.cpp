#include "system/ini.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(Ini, ValuesAreReadAsWritten) {
    const ini::File file = ini::File::parse("stray=1\r\n"
                                            "[ Project ]\r\n"
                                            "; name=comment\r\n"
                                            "Name\t =  demo  \r\n"
                                            "name=second\r\n"
                                            "quoted=\" a \"\r\n"
                                            "single='b'\n"
                                            "half=\"c\n"
                                            "equation=-dA=1 -dB=2\n"
                                            "empty=\n"
                                            "count= -12 pieces\n"
                                            "words=none\n"
                                            "[project]\n"
                                            "late=1\n"
                                            "[last[1]]\n"
                                            "end=no line feed");
    struct Case {
        const char *section, *key, *value;
    };
    for (const Case& each : {
             Case{"PROJECT", "NAME", "demo"},
             Case{"project", "quoted", " a "},
             Case{"project", "single", "b"},
             Case{"project", "half", "\"c"},
             Case{"project", "equation", "-dA=1 -dB=2"},
             Case{"project", "empty", ""},
             Case{"last[1]", "end", "no line feed"},
             Case{"project", "late", "missing"}, // only the first of two equal sections counts
             Case{"", "stray", "missing"},
             Case{"none", "name", "missing"},
         })
        EXPECT_EQ(file.text(each.section, each.key, "missing"), each.value) << each.key;

    EXPECT_EQ(file.number("project", "count", 7), -12);
    EXPECT_EQ(file.number("project", "words", 7), 0);
    EXPECT_EQ(file.number("project", "none", 7), 7);
}

TEST(Ini, ChangesLeaveEverythingElse) {
    ini::File file = ini::File::parse("\xEF\xBB\xBF; mine\r\n\r\n[A]\r\nx = 1\r\nnonsense\r\ny=2\r\n\r\n[b]\r\nz=3");
    file.set("a", "X", 5);
    file.set("a", "new", "n");
    file.set("a", "y", "2");
    file.remove("B", "z");
    file.set("c", "first", "1");
    EXPECT_EQ(file.content(), "\xEF\xBB\xBF; mine\r\n\r\n[A]\r\nx = 5\r\nnonsense\r\ny=2\r\nnew=n\r\n\r\n[b]\r\n"
                              "[c]\r\nfirst=1\r\n");
    file.removeSection("a");
    EXPECT_THAT(file.sections(), ElementsAre("b", "c"));
}

TEST(Ini, WrittenValuesComeBack) {
    const std::string values[] = {"",
                                  " blank ",
                                  "\"quoted\"",
                                  "'x'",
                                  "\"",
                                  "a\tb",
                                  "; no comment",
                                  "[x]",
                                  "\"-iC:\\my inc\" -dB=\"1\"",
                                  std::string(100'000, 'x')};
    ini::File file;
    for (const std::string& value : values) {
        file.set("s", "key", value);
        EXPECT_EQ(ini::File::parse(file.content()).find("s", "key"), value);
    }
    file.set("s", "key", "two\nlines=1");
    EXPECT_THAT(ini::File::parse(file.content()).keys("s"), ElementsAre("key"));
}
