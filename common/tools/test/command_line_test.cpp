#include "common/tools/command_line.h"

#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

// "o=a.obj y 0=x.kbs": every value with its letter
std::string parse(const std::vector<std::string>& arguments, const CCommandLine::Table* table) {
    std::vector<const char*> vector{"program"};
    for (const std::string& argument : arguments)
        vector.push_back(argument.c_str());
    CCommandLine line;
    line.Parse(int(vector.size()), vector.data(), table);
    std::string result;
    for (int letter = 0; letter < 256; ++letter)
        if (const auto* values = line.GetValues(static_cast<unsigned char>(letter)))
            for (const std::string& value : *values)
                result += (letter ? std::string(1, char(letter)) : "0") + "=" + value + " ";
    return result;
}

}

TEST(CommandLine, OptionsValuesAndPaths) {
    const TemporaryFolder folder;
    const std::string source = folder / "a.kbs", object = folder / "new.obj";
    files::replace(source, "");

    CCommandLine::Table table{};
    for (const char letter : {'o', 'd', 'i', 'b'})
        table[size_t(letter)] = optionTakesValue;
    table['s'] = optionTakesValue | optionDash; // neither "/s" nor an attached value
    table['w'] = optionSlash;

    struct Case {
        std::vector<std::string> arguments;
        std::string expected;
    };
    for (const Case& each : std::vector<Case>{
             {{source}, "0=" + source + " "},
             {{object}, "0=" + object + " "}, // not there yet, but its folder is
             {{"/dX=1", "/dP=a/b", "/iinc", "/y"}, "d=X=1 d=P=a/b i=inc y= "},
             {{"-b", "/tmp"}, "b=/tmp "},
             {{"/tmp"}, "t= "}, // a folder is only a value
             {{"-o", object, "-o" + object}, "o=" + object + " o=" + object + " "},
             {{"-b", "-x"}, "b= x= "},
             {{"-b", "/y"}, "b= y= "},
             {{"-ofile.obj", "/ofile.obj", "-o", "file.obj"}, "o=file.obj o=file.obj o=file.obj "},
             {{"-o"}, "o= "},
             {{"-", "/", "x.kbs", "y.kbs"}, "0=x.kbs 0=y.kbs "},
             {{"/s", "x", "-sx", "y"}, "0=x s=y "},
             {{"-w", "/w"}, "w= "},
             {{"-yignored"}, "y= "},
         })
        EXPECT_EQ(parse(each.arguments, &table), each.expected) << each.arguments[0];

    EXPECT_EQ(parse({"-ofile", "next"}, nullptr), "0=next o= ");
}
