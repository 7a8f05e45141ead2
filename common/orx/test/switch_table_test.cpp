#include "common/orx/err/error.h"
#include "common/orx/sl/switch_table.h"

#include <gtest/gtest.h>

namespace {

using namespace orx::sl;

constexpr SwitchInfo rows[] = {
    {0, {}, nullptr, "General:"},
    {'y', {"y", "verbose"}, nullptr, "says more"},
    {'z', {"z"}, nullptr, "debugs"},
    {0, {}, nullptr, "Files:"},
    {'o', {"o", "output"}, "<file>", "writes there"},
    {'l', {"a-very-long-name-that-does-not-fit"}, "<text>", "stands below"},
};
constexpr SwitchTable table(rows);

struct Recorder final : SwitchParser {
    Recorder() : SwitchParser(table) {}
    void OnSwitch(uint32_t kind, std::string_view value) override { seen += text::format("%c(%s) ", kind, value); }
    void OnValue(std::string_view argument) override { seen += text::format("%s ", argument); }
    bool IsPath(std::string_view argument) const override { return argument.starts_with("/home/"); }
    std::string seen;
};

}

TEST(SwitchTable, ReportsSwitchesAndValuesInTheirOrder) {
    const struct {
        std::vector<const char*> arguments;
        const char* seen;
    } cases[] = {
        {{"a", "-yz", "-", "/"}, "a y() z() - / "},
        {{"-oa", "-o=b", "-o==c", "-yo", "d", "-o=", "e"}, "o(a) o(b) o(=c) y() o(d) o(e) "},
        {{"--output=a=b", "--output", "c", "--verbose"}, "o(a=b) o(c) y() "},
        {{"/o", "/z", "/y", "/home/a"}, "o(/z) y() /home/a "},
        {{"-o", "-y", "a"}, "y() o(a) "},
        {{"-o"}, "missing value for switch 'o'"},
        {{"--output", "-oa"}, "missing value for switch 'output'"},
        {{"-o", "--verbose", "a"}, "missing value for switch 'o'"},
        {{"-yq"}, "unknown switch -q"},
        {{"--help=1"}, "unknown switch --help"},
        {{"--y"}, "unknown switch --y"},
    };
    for (auto [arguments, seen] : cases) {
        arguments.insert(arguments.begin(), "program");
        Recorder parser;
        const bool parsed = parser.Parse(int(arguments.size()), arguments.data());
        EXPECT_EQ(parsed ? parser.seen : std::string(orx::err::GetLastErrorDescription().GetView()), seen);
    }
}

TEST(SwitchTable, HelpHasOneColumnForAllThatFit) {
    EXPECT_EQ(table.GetHelpString().GetView(), "General:\r\n"
                                               "  -y, --verbose        says more\r\n"
                                               "  -z                   debugs\r\n"
                                               "\r\n"
                                               "Files:\r\n"
                                               "  -o, --output=<file>  writes there\r\n"
                                               "  --a-very-long-name-that-does-not-fit=<text>\r\n"
                                               "                       stands below\r\n");
}
