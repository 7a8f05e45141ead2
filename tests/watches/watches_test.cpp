// Watches as the debugger uses them: on the database that the linker wrote, read through the device object from a
// device that stands at a breakpoint.

#include "common/device/device_object.h"
#include "interfaces/basko.h"
#include "interfaces/celko.h"
#include "testing/code/watches.h"
#include "testing/devices/device_client.h"
#include "testing/devices/simulated_device.h"
#include "testing/projects/project_copy.h"

#include <random>

namespace {

struct Language {
    CLSID compiler, formatter;
};
constexpr Language basic{CLSID_KvBasicWatchCompiler, CLSID_KvBasicLangFormatter},
    c{CLSID_KvCWatchCompiler, CLSID_KvCLangFormatter};

class Debugger {
public:
    // The text takes the place of the source's own, if there is one.
    Debugger(const std::string& project, const std::string& source, Language language, const std::string& text = {})
        : language(language), project_(project), source_(project_ / source) {
        if (!text.empty()) files::replace(source_, text);
        const std::string settings = files::readText(project_.file());
        if (settings.find("debug=off") != settings.npos) project_.change(project_.name() + ".kpr", "off", "on");
        if (const process::Result result = make(project_.file()); result.exitCode)
            throw std::runtime_error(result.output);
        const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
        com::check(file->Load(Bstr(project_.database())));
        com::check(database_->Load(file.get()));
        client_->connect("0.1.2.3.4.5");
        client_->load(project_.image());
        client_->stateAfter(client_->debuggee->BeginDebug());
    }
    ~Debugger() { client_->leave(); }

    // To the line that ends with this comment.
    void runTo(std::string_view comment) { runTo(comment, source_); }
    void runIn(std::string_view file, std::string_view comment) { runTo(comment, project_ / file); }
    void runTo(std::string_view comment, const std::string& source) {
        const std::vector<std::string> lines = text::split(files::readText(source), '\n');
        const auto line = std::ranges::find_if(lines, [&](const std::string& text) { return text.ends_with(comment); });
        const auto info = com::call(*com::get(*database_, &IKvModule::get_LineInfoMgr),
                                    &IKvLineInfoMgr::FindLineInfoBySrcPos, Bstr(source), LONG(line - lines.begin()), 0);
        stop_ = ULONG(com::get(*info, &IKvLineInfo::get_Address));
        com::check(client_->debuggee->SetCodeBreakpoints(&stop_, 1));
        EXPECT_EQ(client_->pcAfter(client_->debuggee->Run()), stop_);
    }

    void write(ULONG address, uint16_t word) {
        client_->outcome(client_->debuggee->WriteMemory(address, sizeof word, &word));
    }

    ULONG_PTR addressOf(const std::string& expression) {
        return com::get(*prepare(expression), &IKvWatchValue::get_Address);
    }

    void expectShown(std::initializer_list<std::pair<std::string, std::string>> rows) {
        for (const auto& [expression, expected] : rows)
            EXPECT_EQ(shown(expression), expected) << expression;
    }

    std::string shown(const std::string& expression) try {
        prepare(expression);
        return fetchedText(*watch, *database_, *com::make<LateReader>(),
                           [&](const auto& request) { return client_->bytesAfter(read(request)); });
    } catch (const com::ComError& error) {
        return error.what();
    }

    Language language;
    const Ref<IKvWatch> watch = com::create<IKvWatch>(CLSID_KvWatch);

private:
    Ref<IKvWatchValue> prepare(const std::string& expression) {
        watch->put_LangFormatter(com::create<IKvLangFormatter>(language.formatter).get());
        com::check(com::create<IKvWatchCompiler>(language.compiler)
                       ->Compile(Bstr(expression), com::get(*database_, &IKvModule::get_TypeMgr).get(),
                                 watch.as<IKvWatchProgram>().get()));
        return com::call(*watch, &IKvWatch::Prepare, database_.get(), stop_);
    }

    HRESULT read(const LateReader::Request& request) {
        IKvDebuggee& device = *client_->debuggee;
        const ULONG address = ULONG(request.address), size = ULONG(request.size);
        const bool isString = size == LateReader::wholeString;
        if (request.getter == LateReader::noGetter)
            return isString ? device.ReadString(address, 0) : device.ReadMemory(address, size, 0);
        return isString ? device.ReadStringProperty(request.getter, address, 0)
                        : device.ReadProperty(request.getter, address, size, 0);
    }

    const ProjectCopy project_;
    const std::string source_;
    const Ref<IKvModule> database_ = com::create<IKvModule>(CLSID_KvModule);
    SimulatedDevice simulator_;
    const Ref<Client> client_ = com::make<Client>(
        com::make<CNorikDevice>(DeviceTransport{"UDP", [this] { return std::vector{simulator_.adapter()}; }}));
    ULONG stop_ = 0;
};

TEST(Watches, ShowWhatABasicProgramHolds) {
    Debugger debugger("tests/watches/basic", "main.kbs", basic);
    debugger.runTo("' inside");
    ASSERT_GT(debugger.addressOf("total"), 0xFFFFu);
    debugger.expectShown({{"total", "-100000"},
                          {"hidden", "1000"},
                          {"ratio * 3", "7.5"},
                          {"i", "1"},
                          {"title", "\"title\""},
                          {"count", "30"},
                          {"text", "\"hello\""},
                          {"center.x + center.y", "7"},
                          {"Center.X", "3"},
                          {"a(3)", "40"},
                          {"5 - a(i)", "-15"},
                          {"-a(i)", "-20"},
                          {"a(b(i))", "30"},
                          {"m(0, 1)", "12"},
                          {"m(i, i + 1)", "60000"},
                          {"shapes(1).name", "\"box\""},
                          {"shapes(i).corners(i).y", "-9"},
                          {"greeting = \"hello\"", "true"},
                          {"text < title", "true"},
                          {"greeting + \", \" + shapes(i).name", "\"hello, box\""},
                          {"flag", "true"},
                          {"Not flag", "false"},
                          {"Not True", "false"},
                          {"Not (flag And False)", "true"},
                          {"flag = True", "true"},
                          {"True + True - i * 5", "-3"},
                          {"Not (flag And i > 1)", "true"},
                          {"state = STATE_IDLE", "false"},
                          {"state = state_busy", "true"},
                          {"STATE_LOST", "-300"},
                          {"LIMIT", "identifier 'LIMIT' not found"},
                          {"Sys.Timer", "20"},
                          {"net.ip", "\"10.9.8.2\""},
                          {text::format("{%d}, word", debugger.addressOf("m(1, 2)")), "60000"},
                          {text::format("({p + %d}, point).y", debugger.addressOf("origin")), "4"},
                          {text::format("{%d}, string(4)", debugger.addressOf("greeting")), "\"hell\""},
                          {"{p}, point", "{6}"}});

    debugger.runTo("' outside");
    debugger.expectShown({{"hidden", "7"}, {"total", "-99000"}, {"center", "identifier 'center' not found"}});

    debugger.runTo("' before the Dim");
    debugger.expectShown({{"late", "\"\xC8\xC8\xC8\""}});
    debugger.write(66000, 4321);
    debugger.expectShown({{"{66000}, word", "4321"}});

    debugger.language = c;
    debugger.expectShown({{"total + sys.timer", "-98980"},
                          {"origin.x", "3"},
                          {"a[1] + m[1][2]", "60020"},
                          {"shapes[1].name", "\"box\""}});
}

TEST(Watches, ShowWhatACProgramHolds) {
    Debugger debugger("tests/watches/c", "main.kc", c);
    debugger.runTo("// inside");
    ASSERT_GT(debugger.addressOf("total"), 0xFFFFu);
    debugger.expectShown({{"total", "-100000"},
                          {"hidden", "1000"},
                          {"calls", "1"},
                          {"ratio * 3", "7.5"},
                          {"center->x + center->y", "7"},
                          {"5 - a[i]", "-15"},
                          {"-a[i]", "-20"},
                          {"hidden + (total, a[0, i])", "1020"},
                          {"a[b[i]]", "30"},
                          {"m[0][1]", "12"},
                          {"m[i][i + 1]", "60000"},
                          {"p->next->value", "9"},
                          {"p->next->next->value", "8"},
                          {"p->next == &nodes[2] && !nodes[1].next", "1"},
                          {"p[i].value", "8"},
                          {"q[i]", "30"},
                          {"*(q - i)", "10"},
                          {"&a[i]", text::format("&%d", debugger.addressOf("a[1]"))},
                          {"q + i", text::format("&%d", debugger.addressOf("a[2]"))},
                          {"bits.low", "5"},
                          {"bits.middle", "-3"},
                          {"bits.high + bits.middle", "197"},
                          {"either.bytes[i]", "18"},
                          {"greeting", "\"hello\""},
                          {"greeting == \"hello\"", "true"},
                          {"letters == \"hi\"", "true"},
                          {"state == STATE_BUSY ? a[i] : -1", "20"},
                          {"STATE_LOST", "-300"},
                          {"sizeof m + sizeof *p", "18"},
                          {"sizeof point", "4"},
                          {"sys.timer", "20"},
                          {"net.ip", "\"10.9.8.2\""},
                          {"Total", "identifier 'Total' not found"}});

    debugger.runTo("// outside");
    debugger.expectShown({{"hidden", "7"}, {"i", "3"}, {"center", "identifier 'center' not found"}});
}

// Both files have a `count`, a `table` and a LIMIT of their own.
TEST(Watches, AreAboutTheFileInWhichTheProgramStands) {
    Debugger debugger("tests/watches/files", "main.kbs", c);
    debugger.runIn("counter.kh", "// counted");
    debugger.expectShown({{"calls", "10"}});
    debugger.runIn("first.kc", "// first");
    debugger.expectShown({{"count", "14"},
                          {"table[1]", "13"},
                          {"calls", "10"},
                          {"level", "4"},
                          {"phase == BUSY && phase != IDLE", "1"},
                          {"IDLE", "'IDLE' has several values in this program, such as 0 and 70"},
                          {"LIMIT + 1", "'LIMIT' has several values in this program, such as 5 and 9"},
                          {"sizeof Entry", "6"},
                          {"SHARED", "3"}});
    debugger.runIn("second.kc", "// spare");
    debugger.expectShown(
        {{"level", "50"},
         {"count", "129"},
         {"calls", "20"},
         {"table[0]", "17"},
         {"stage == BUSY", "true"},
         {"sizeof Entry",
          "several files or procedures have a 'Entry' of their own, but no variable here tells which"}});
    debugger.runIn("second.kc", "// second");
    debugger.expectShown({{"sizeof Entry", "1"}});

    debugger.runTo("' main");
    debugger.expectShown(
        {{"Total", "143"},
         {"level", "4"},
         {"count", "several files have a 'count' of their own, but not the one where the program stands"}});
    debugger.language = basic;
    debugger.expectShown({{"level", "4"}, {"total", "143"}});
}

TEST(Watches, TellTheNamesakesOfAProjectApart) {
    Debugger debugger("tests/many_files", "main.kbs", c);
    debugger.runIn("inlet.kc", "put_slot(count);");
    debugger.expectShown(
        {{"count", "110"}, {"Total", "30"}, {"LIMIT", "'LIMIT' has several values in this program, such as 50 and 5"}});
    debugger.runIn("outlet.kc", "put_slot(count);");
    debugger.expectShown({{"count", "201"}});
    debugger.language = basic;
    debugger.runIn("ring/ring.kbs", "Mod SLOTS");
    debugger.expectShown({{"count", "3"}, {"Total", "25"}});
}

// The caller's array may have more elements than the parameter, and strings of another capacity.
TEST(Watches, FindTheElementsOfAPassedArray) {
    const std::string program = R"(Type point
    x As Short
    marks(3) As Byte
End Type
Dim names(3) As String(6)
Dim wide(2) As String(40)
Dim m(2, 5) As Short
Dim points(4) As point
Dim empty As Short
Sub inspect(i As Byte, ByRef a(3) As String, ByRef w(2) As String(3), ByRef m(2, 2) As Word, ByRef p(2) As point)
    Dim Ref late(3) As String
    Dim Ref r(1) As String = Ref names
    names(2) = "two"
    empty = i ' here
    late = Ref names
End Sub
Sub on_sys_init()
    names(0) = "zero"
    names(1) = "one"
    wide(1) = "a long name"
    m(1, 1) = 11
    m(1, 4) = 14
    points(1).x = 7
    points(1).marks(2) = 9
    inspect(1, names, wide, m, points)
End Sub
)";
    Debugger debugger("tests/watches/basic", "main.kbs", basic, program);
    debugger.runTo("' here");
    debugger.expectShown({{"a(1)", "\"one\""},
                          {"a(i)", "\"one\""},
                          {"a(i + 1)", "\"two\""},
                          {"a(0) + a(i)", "\"zeroone\""},
                          {"w(1)", "\"a long name\""},
                          {"m(1, 1)", "11"},
                          {"m(i, i)", "11"},
                          {"m(1, 4)", "14"},
                          {"m(i, 5)", "index 5 is out of range: the array has 5 elements"},
                          {"p(1).x + p(i).marks(2)", "16"},
                          {"r(2)", "\"two\""},
                          {"a(3)", "index 3 is out of range: the array has 3 elements"},
                          {"late(0)", "it refers to no array yet"}});
}

TEST(Watches, FindTheElementsOfAnArrayThatBasicHasPassedToC) {
    Debugger debugger("tests/watches/files", "main.kbs", c);
    debugger.runIn("second.kc", "// passed");
    debugger.expectShown({{"names[1]", "\"a long name!\""},
                          {"names[i - 1]", "\"a long name\""},
                          {"table[i][i] + table[0][1]", "15"},
                          {"numbers[i]", "7"},
                          {"names[3]", "index 3 is out of range: the array has 3 elements"}});
}

struct Computed {
    std::string type, expression;
};

// The program stores each expression in a variable of that type, and the watch must show the same.
void expectTheProgramsAnswers(bool isC, const std::string& declarations, const std::vector<Computed>& rows) {
    std::string variables, assignments;
    for (size_t row = 0; row < rows.size(); ++row) {
        const auto& [type, expression] = rows[row];
        variables += isC ? text::format("%s r%d;\n", type, row) : text::format("Dim r%d As %s\n", row, type);
        assignments += text::format(isC ? "r%d = %s;\n" : "r%d = %s\n", row, expression);
    }
    const std::string program =
        isC ? declarations + variables + "void on_sys_init() {\n" + assignments + "here = 0; // here\n}\n"
            : declarations + variables + "Sub on_sys_init()\n" + assignments + "here = 0 ' here\nEnd Sub\n";
    Debugger debugger(isC ? "tests/watches/c" : "tests/watches/basic", isC ? "main.kc" : "main.kbs", isC ? c : basic,
                      program);
    debugger.runTo(isC ? "// here" : "' here");
    for (size_t row = 0; row < rows.size(); ++row)
        EXPECT_EQ(debugger.shown(rows[row].expression), debugger.shown(text::format("r%d", row)))
            << rows[row].expression;
}

TEST(Watches, ComputeAsABasicProgramDoes) {
    expectTheProgramsAnswers(false, R"(Dim here As Byte
Dim nl As String = "a\r\n"
Dim t As Boolean = True
Dim zero As Byte
Dim five As Byte = 5
Dim many As Byte = 200
Dim cold As Char = -100
Dim i As Short = -30000
Dim w As Word = 50000
Dim l As Long = -100000
Dim d As Dword = 4000000000
)",
                             {{"Boolean", "nl = \"a\\r\\n\""},
                              {"Boolean", "t And 2"},
                              {"Boolean", "zero > 0 And 100 / zero > 5"},
                              {"Long", "True And 2"},
                              {"Long", "(t Xor t) Or five"},
                              {"Long", "five - many"},
                              {"Boolean", "five - many < 0"},
                              {"Boolean", "many < cold"},
                              {"Long", "(i + 1) / w"},
                              {"Long", "l * w"},
                              {"Long", "40000 / cold"},
                              {"Real", "(five - many) * 0.5"},
                              {"Dword", "d * 3"},
                              {"Dword", "70000 * 40000"},
                              {"Dword", "d - d + 3000000000 / -2"},
                              {"Boolean", "-1 < 3000000000"},
                              {"Long", "-2147483648"},
                              {"Boolean", "(Not True) Or five"},
                              {"Boolean", "(Not False) And five"},
                              {"Boolean", "((Not True) Or 2) And many"},
                              {"Boolean", "(Not t) Or five"}});
}

TEST(Watches, ComputeAsACProgramDoes) {
    expectTheProgramsAnswers(true, R"(char here;
string s = "abc";
char letters[4] = {'a', 'b'};
unsigned char one = 1, five = 5, many = 200, none;
char cold = -100;
int i = -30000;
unsigned u = 65535, v = 35536;
long l = -100000;
unsigned long d = 4000000000;
int a[2] = {3, 4};
)",
                             {{"float", "(one ? 1 : 2.5) / 2"},
                              {"char", "s[0]"},
                              {"char", "s[one]"},
                              {"unsigned", "none ? 100 / none : -1"},
                              {"int", "many < 2 ? a[many] : a[one]"},
                              {"bool", "five - many < 0"},
                              {"long", "five - many"},
                              {"float", "(five - many) * 1.5"},
                              {"bool", "cold < many"},
                              {"bool", "u == -1"},
                              {"bool", "i == v"},
                              {"bool", "many * 400 > v"},
                              {"bool", "v - u == cold + 101"},
                              {"bool", "none - one == u"},
                              {"bool", "u <= -2"},
                              {"bool", "((one & 1) | u) <= i"},
                              {"bool", "u + v > 60000"},
                              {"bool", "~u == 0"},
                              {"unsigned long", "l * d"},
                              {"int", "(1 ? one : 2.5) / 2"},
                              {"bool", "letters == s"},
                              {"unsigned long", "d * 3"}});
}

// Comparisons of integers of all widths and signs: (u & v) < i, -c >= 200, ~l == (d ^ 1).
class Comparisons {
public:
    Comparisons(bool isC, uint32_t seed) : isC_(isC), random_(seed) {}

    std::string next() { return joined(2, isC_ ? relationsOfC : relationsOfBasic); }

    std::string declarations() {
        std::string text = isC_ ? "char here;\n" : "Dim here As Byte\n";
        for (const Variable& variable : variables)
            text += isC_ ? text::format("%s %s = %s;\n", variable.c, variable.name, pick(variable.values))
                         : text::format("Dim %s As %s = %s\n", variable.name, variable.basic, pick(variable.values));
        return text;
    }

private:
    using Choice = std::vector<std::string>;
    struct Variable {
        std::string name, c, basic;
        Choice values;
    };
    static inline const std::vector<Variable> variables{{"c", "char", "Char", {"-128", "-1", "0", "1", "127"}},
                                                        {"b", "unsigned char", "Byte", {"0", "1", "200", "255"}},
                                                        {"i", "int", "Short", {"-32768", "-300", "-1", "0", "32767"}},
                                                        {"j", "int", "Short", {"-2", "5", "30000"}},
                                                        {"u", "unsigned", "Word", {"0", "1", "50000", "65535"}},
                                                        {"v", "unsigned", "Word", {"3", "32768", "65534"}},
                                                        {"l", "long", "Long", {"-100000", "-1", "65535", "2147483647"}},
                                                        {"d", "unsigned long", "Dword", {"0", "65536", "4294967295"}}};
    static inline const Choice relationsOfC{"==", "!=", "<", "<=", ">", ">="},
        relationsOfBasic{"=", "<>", "<", "<=", ">", ">="}, operatorsOfC{"+", "-", "*", "&", "|", "^"},
        operatorsOfBasic{"+", "-", "*", "And", "Or", "Xor"}, withConstantsOfC{"/", "%", "<<", ">>"},
        withConstantsOfBasic{"/", "Mod"}, prefixesOfC{"-", "~"}, prefixesOfBasic{"-", "Not "},
        constants{"0", "1", "2", "100", "200", "300", "40000", "65535", "70000", "(-1)", "(-200)", "(-40000)"};

    const std::string& pick(const Choice& choice) { return choice[random_() % choice.size()]; }
    std::string operand(int depth) { // which is no constant
        const uint32_t form = depth ? random_() % 8 : 0;
        if (form < 3) return variables[random_() % variables.size()].name;
        if (form == 3) return "(" + pick(isC_ ? prefixesOfC : prefixesOfBasic) + operand(depth - 1) + ")";
        if (form > 4) return "(" + joined(depth - 1, isC_ ? operatorsOfC : operatorsOfBasic) + ")";
        const std::string& operation = pick(isC_ ? withConstantsOfC : withConstantsOfBasic);
        return "(" + operand(depth - 1) + " " + operation + " " + pick({"1", "3"}) + ")";
    }
    std::string joined(int depth, const Choice& operators) {
        const std::string first = operand(depth), second = random_() % 4 ? operand(depth) : pick(constants);
        const std::string operation = " " + pick(operators) + " ";
        return random_() % 2 ? first + operation + second : second + operation + first;
    }

    const bool isC_;
    std::mt19937 random_;
};

// More of them: KAVOR_SEEDS=100-150 build/tests/tests_watches_test --gtest_filter='*Generated*'
TEST(Watches, DecideGeneratedComparisonsAsTheProgramsDo) {
    uint32_t first = 1, last = 2;
    if (const char* seeds = getenv("KAVOR_SEEDS")) {
        ASSERT_EQ(sscanf(seeds, "%u-%u", &first, &last), 2);
    }
    for (uint32_t seed = first; seed <= last; ++seed)
        for (const bool isC : {true, false}) {
            Comparisons comparisons(isC, seed);
            const std::string declarations = comparisons.declarations();
            SCOPED_TRACE(declarations);
            std::vector<Computed> rows(300);
            for (Computed& row : rows)
                row = {isC ? "bool" : "Boolean", comparisons.next()};
            expectTheProgramsAnswers(isC, declarations, rows);
        }
}

}
