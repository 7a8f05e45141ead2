// For a debugger, a line begins with all variables in memory: it may change any of them there, or go on elsewhere.

#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

namespace {

// What the program writes when `act` stands in for a debugger that stops at that line.
template <class Act> void expectOutput(const std::string& source, LONG line, const char* written, Act act) {
    for (const auto& [code, data] : {std::pair(16, 16), {24, 32}}) {
        ProgramMachine device(code, data, Language::c);
        device.atLine[line] = [&] { act(device); };
        EXPECT_EQ(device.run(source), written) << data << " bits: " << source;
    }
}

TEST(DebugBuilds, ALineSeesWhatHasBeenChangedBeforeIt) {
    const std::string head = "long n; int a, b, *p; void show() { write(n); write(a); write(b); } void start() {\n";
    const struct {
        const char *before, *line, *changed;
        const char *byDebugger, *untouched;
    } cases[] = {
        {"n = 7;", "n = n + 1;", "n", "1001 0 0", "8 0 0"},
        {"a = 7;", "b = a;", "a", "0 1000 1000", "0 7 7"},
        {"a = b = 7;", "if (a == b) n = 1;", "b", "0 7 1000", "1 7 7"},
        {"a = 7; b = 5;", "n = a * 3 +\n b;", "a", "3005 1000 5", "26 7 5"},
    };
    for (const auto& [before, line, changed, byDebugger, untouched] : cases) {
        const std::string source = head + before + "\n" + line + "\nshow(); }";
        expectOutput(source, 3, byDebugger, [&](ProgramMachine& device) {
            device.machine->memory.write<uint16_t>(device.addressOf(changed), 1000);
        });
        expectOutput(source, 3, untouched, [](ProgramMachine&) {});
    }
    expectOutput(head + "p = &a;\n*p = 5;\nshow(); }", 3, "0 0 5", [](ProgramMachine& device) {
        device.machine->memory.write(device.addressOf("p"), uint16_t(device.addressOf("b")));
    });
}

TEST(DebugBuilds, ALineThatIsJumpedOverLeavesNothingBehind) {
    const auto jumpTo4 = [](ProgramMachine& device) { device.machine->registers.pc = device.addressOf(LONG(4)); };
    expectOutput("int x, y = 9; void start() {\nx = 7;\nx = 0;\ny = 0;\nwrite(x); write(y); }", 3, "7 0", jumpTo4);
    expectOutput("string s = \"a\"; void start() {\ns += \"b\";\ns += \"c\";\ns = s + s;\nwrite(s); }", 3, "abab",
                 jumpTo4);
}

TEST(DebugBuilds, TheLineOfAnElseIfBeginsWithItsCondition) {
    expectOutput(
        "void start() { for (int i = 1; i < 4; i++)\nif (i == 1) {\nwrite(i);\n} else if (i == 2) {\nwrite(i);\n} }", 4,
        "1 ? 2 ?", [](ProgramMachine& device) { device.output += " ?"; });
}

}
