#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

// Conditions of project items, as the make utility has them evaluated.
TEST(BuildConditions, ExitCodesAndMessages) {
    const TemporaryFolder folder;
    files::makeFolders(folder / "inc");
    files::replace(folder / "inc/more.kbh", "#define MORE 7\nDim x As Byte");
    files::replace(folder / "p.kph", "#define PORTS 4\nInclude \"more.kbh\"\n#if MORE = 7\n#define SEVEN\n#endif");
    files::replace(folder / "empty.kph", "");
    const std::string path = folder / "";

    struct Case {
        std::vector<std::string> arguments;
        int exitCode;
        std::string output;
    };
    for (const Case& each : std::vector<Case>{
             {{"-xPORTS = 4", "-pp.kph", "-iinc"}, 1, ""},
             {{"-xMORE = 8", "-pp.kph", "-iinc"}, 0, ""},
             {{"-xDEBUG", "-z"}, 0, ""},
             {{"-xA", "-dA"}, 0, ""}, // an empty macro counts as 0
             {{"-xA = 3", "-d", "A=2", "/dA=3", "-pempty.kph"}, 1, ""},
             {{"-xTrue", "-dDEBUG=1", "-dDEBUG=1"}, 1, ""},
             {{"-x1/0"}, -1, "pp_condition(1): error C1006: division or modulo by zero\n"},
             {{"-x(1)", "-w"}, 0, "pp_condition(1): warning C1006: invalid preprocesor expression\n"},
             {{"-x1 2"}, -1, "pp_condition(1): error C1023: Unexpected at global scope\n"},
             {{"-x1", "-pnone.kph"}, -1, "none.kph(0): error C1024: unable to find include file 'none.kph'\n"},
             {{"-x1", "-pinc"}, -1, "inc(0): error C1024: unable to read file '" + path + "inc'\n"},
             {{"-x1", "-pp.kph"}, -1, path + "p.kph(2): error C1024: unable to find include file 'more.kbh'\n"},
         }) {
        std::vector<std::string> command{programPath("bevo")};
        command.insert(command.end(), each.arguments.begin(), each.arguments.end());
        const process::Result result = process::run(command, path);
        EXPECT_EQ(result.exitCode, each.exitCode) << each.arguments[0];
        EXPECT_EQ(result.output, each.output) << each.arguments[0];
    }
}
