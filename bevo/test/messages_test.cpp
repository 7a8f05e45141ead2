#include "system/process.h"
#include "system/text.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// What the platform declares, and the files that sources may ask for.
constexpr const char* platformHeader = R"(
Syscall(1) !initobj(ByRef item, ByRef layout)
Syscall(2) !strload(ByRef text As String, ByRef data)
Syscall(3) !strcpy(ByRef target As String, ByRef source As String)
Syscall(4) !gotoidx(ByRef base, count As Byte, i1 As Word, i2 As Word) As Word
Syscall(5) pause(ms As Word)
Syscall(6) !strcmp(ByRef a As String, ByRef b As String)
Syscall(9) str(value As Word) As String
Event(1) on_tick()
Property sys.time Get = Syscall(7) As Word End Property
Property sys.led Set = Syscall(8)(on As Byte) End Property
)";

class Messages : public testing::Test {
protected:
    Messages() {
        files::replace(folder_ / "test.kph", platformHeader);
        files::replace(folder_ / "constants.kh", "int x;\n#define FROM_C 5\n");
        files::replace(folder_ / "half.kbh", "Dim half As Byte\nDim other");
        files::replace(folder_ / "statement.kbh", "Dim n As Byte\nn = 1\n");
        files::replace(folder_ / "again.kbh", "Include \"again.kbh\"\n");
        files::makeFolders(folder_ / "folder");
    }

    // Everything that the compiler prints, without the sources' folder.
    std::string compile(const std::string& source, const std::vector<std::string>& options = {}) {
        files::replace(folder_ / "a.kbs", source);
        std::vector<std::string> command{programPath("bevo"), "a.kbs", "-ptest.kph"};
        command.insert(command.end(), options.begin(), options.end());
        const process::Result result = process::run(command, folder_ / "");
        const std::string output = text::replaceAll(result.output, folder_ / "", "");
        const bool failed = output.find(": error ") != output.npos;
        EXPECT_EQ(result.exitCode, failed ? -1 : 0) << source << "\n" << output;
        return output;
    }

    TemporaryFolder folder_;
};

struct Case {
    std::string source;
    int line;
    std::string message;
};

}

TEST_F(Messages, Declarations) {
    for (const Case& each : std::vector<Case>{
             {"Dim a As Byte\n@", 2, "C1001: invalid char '@' (40)"},
             {"Dim größe As Byte", 1, "C1001: invalid char 'ö' (c3)"},
             {"\xEF\xBB\xBF'\n@", 2, "C1001: invalid char '@' (40)"}, // after an editor's mark
             {"Dim s As String = \"a\n\"", 1, "C1002: newline in constant"},
             {"Const K = ``", 1, "C1003: empty char constant"},
             {"Const K = `ABCDE`", 1, "C1004: too many chars in constant"},
             {"Const K = 12abc", 1, "C1005: invalid numerical constant"},
             {"Const K = &Q1", 1, "C1005: invalid numerical constant: unknown base 'Q'"},
             {"Const K = 4294967296", 1, "C1005: integer constant is too big"},
             {"Const K = 1e39", 1, "C1005: floating-point constant is too big"},

             {"Const K 1", 1, "C1006: '=' expected"},
             {"Sub Main()\n\nEnd If", 3, "C1006: 'Sub' expected"},
             {"Sub Main()\n", 2, "C1006: 'End' expected"},
             {"Dim\n1 As Byte", 2, "C1006: identifier expected"},
             {"Dim a As 5", 1, "C1006: type expected"},
             {"Dim a As WString", 1, "C1006: type expected"},
             {"Declare 5", 1, "C1006: invalid declare syntax"},
             {"Function F()\nEnd Function", 1, "C1006: functions must have return values"},
             {"Sub F() As Byte\nEnd Sub", 1, "C1006: subroutines cannot have return values"},
             {"Sub F(ByRef ByVal a As Byte)\nEnd Sub", 1, "C1006: ByRef and ByVal cannot be applied simultaneously"},
             {"Sub F(ByRef a)\nEnd Sub", 1, "C1006: ByRef without type can only be used in platform headers"},
             {"Property o.p End Property", 1, "C1006: property 'p' has neither 'get' nor 'set' method"},
             {"Dim s As String = \"\\q\"", 1, "C1006: invalid escape sequence"},
             {"Include 5", 1, "C1006: 'string-literal' expected"},
             {"#endif", 1, "C1006: unexpected '#endif'"},
             {"#if 0\n\n", 3, "C1006: matching '#endif' not found"},
             {"#if 1\nDim a As Byte\n#else\n", 4, "C1006: matching '#endif' not found"},
             {"#if 1\n#else\n#else\n#endif", 3, "C1006: unexpected '#else'"},
             {"#if 0\n#else\n#elif 1\n#endif", 3, "C1006: unexpected '#elif'"},
             {"#define A A\n\nConst K = A", 3, "C1006: preprocessor loop detected for A"},
             {"#if 1 / 0\n#endif", 1, "C1006: division or modulo by zero"},
             {"#error \"no ports\"", 1, "C1006: \"no ports\""},

             {"Const K = &HFFFFFFFF * 2", 1, "C1007: integer constant is too big"},
             {"Const K = 1e30 * 1e30", 1, "C1007: floating-point constant is too big"},
             {"Dim s As String(256)", 1, "C1007: string capacity must not exceed 255"},
             {"Dim s As String(-1)", 1, "C1007: string capacity must not exceed 255"},

             {"Dim v As Byte\nConst K = v", 2, "C1008: constant expression expected"},
             {"Dim v As Byte\nDim a(v) As Byte", 2, "C1008: constant numeric expression expected (not constant)"},
             {"Dim a(\"3\") As Byte", 1, "C1008: constant numeric expression expected (not numeric)"},
             {"Const K = 7.5 Mod 2", 1,
              "C1009: type mismatch - unable to perform binary numeric operation with 'real'"},
             {"Const K = Not 7.5", 1, "C1009: type mismatch - unable to perform unary numeric operation with 'real'"},
             {"Const PORT = 80\nConst K = \"Port: \" + PORT", 2,
              "C1009: type mismatch - unable to perform binary numeric operation with 'string(6)'"},
             {"Const K = 2.5 * \"2\"", 1,
              "C1009: type mismatch - unable to perform binary numeric operation with 'string(1)'"},
             {"Const K = -\"x\"", 1,
              "C1009: type mismatch - unable to perform unary numeric operation with 'string(1)'"},
             {"Function F() As Byte(3)\nEnd Function", 1, "C1009: a function's result cannot be an array"},

             {"Const K = 1\nConst K = 2", 2, "C1010: 'K' is already defined"},
             {"Dim x As Byte\nDim X As Byte", 2, "C1010: 'X' is already defined"},
             {"Const K = 1\nDim K As Byte", 2, "C1010: 'K' is already defined (not variable)"},
             {"Dim o As Byte\nSub o.f()\nEnd Sub", 2, "C1010: 'o' is already defined (not object)"},
             {"Type T\n a As Byte\n A As Byte\nEnd Type", 3, "C1010: member 'A' is already defined"},
             {"Sub F(a As Byte, A As Byte)\nEnd Sub", 1, "C1010: 'A' is already defined"},
             {"Function F(f As Byte) As Byte\nEnd Function", 1, "C1010: 'F' is already defined"},
             {"Declare x As Word\nDim x As Byte", 2, "C1010: redefinition of 'x': type mismatch"},
             {"Property sys.time Get = Syscall(9) As Byte End Property", 1, "C1010: redefinition of identifier 'time'"},
             {"Dim f As Byte\nSub f()\nEnd Sub", 2, "C1010: redefinition of identifier 'f' (not a function)"},
             {"Syscall(6) pause(ms As Word)", 1, "C1010: redefinition of identifier 'pause' (different syscall index)"},
             {"Event(2) on_tick()", 1, "C1010: redefinition of identifier 'on_tick' (different event index)"},
             {"Property o.p\nGet = Syscall(1) As Byte\nGet = Syscall(2) As Byte End Property", 1,
              "C1010: 'get' method for property 'p' is already defined"},

             {"Sub F()\nEnd Sub\nSub F()\nEnd Sub", 3, "C1011: 'F' already has body"},
             {"Declare Sub F()\nSub F(a As Byte)\nEnd Sub", 2, "C1012: argument count mismatch for function 'F'"},
             {"Declare Sub F(a As Byte)\nSub F(a As Word)\nEnd Sub", 2,
              "C1012: argument 'a' mismatches previous declaration"},
             {"Declare Sub F(a As Byte)\nSub F()\nEnd Sub", 2, "C1012: function 'F' does not take 0 arguments"},
             {"Declare Sub F()\nFunction F() As Byte\nEnd Function", 2,
              "C1012: function 'F' previously declared as subroutine, now is seen as function"},
             {"Declare Function F() As Byte\nSub F()\nEnd Sub", 2,
              "C1012: function 'F' previously declared as function, now is seen as subroutine"},
             {"Declare Function F() As Byte\nFunction F() As Word\nEnd Function", 2,
              "C1012: retval of function 'F' mismatches previous declaration"},

             {"Dim a As Colour", 1, "C1013: undeclared identifier 'Colour'"},
             {"Enum E\n a = SizeOf(E(3))\n b = 300\nEnd Enum", 2, "C1013: undeclared identifier 'E'"},
             {"Const K = 1\nDim a As K", 2, "C1014: 'K' is not a type"},
             {"Enum E\n a\nEnd Enum\nDim t As Type E", 4, "C1014: 'E' type mismatch"},
             {"Dim a(1,1,1,1,1,1,1,1,1) As Byte", 1, "C1020: Too many array dimensions (8 max)"},
             {"x = 1", 1, "C1023: Unexpected at global scope"},
             {"Dim a As Byte : Dim b As Byte", 1, "C1023: Unexpected at global scope"},
             {"Function F() As Byte\nEnd Function\nDim b As Byte = F()", 3,
              "C1023: Only intrinsic function calls are allowed at global scope"},
             {"Include \"none.kbh\"", 1, "C1024: unable to find include file 'none.kbh'"},
             {"Include \"folder\"", 1, "C1024: unable to read file 'folder'"},
             {"Dim v As Byte\nDim r As Byte = Ref v", 2,
              "C1035: on the left of '= ref' there must be a reference to variable"},
             {"Function F(n As Byte) As Byte\nF = F(n - 1)\nEnd Function", 2,
              "C1038: recursive calls are not supported"},
             {"Sub S()\nDim b As Byte\nb = 1\n// one\nEnd Sub", 4, "C1006: invalid expression (unexpected '/')"},
             {"Enum E\none\ntwo = three\nEnd Enum", 3, "C1013: undeclared identifier 'three'"},
             {"Const K = 7 / 0", 1, "C1042: integer division by zero"},
             {"Const K = 7 / 0.0", 1, "C1042: floating point division by zero"},
         })
        EXPECT_EQ(compile(each.source), text::format("a.kbs(%d): error %s\n", each.line, each.message)) << each.source;

    EXPECT_EQ(compile("Include \"again.kbh\""), "again.kbh(1): error C0901: include depth limit exceeded (1024 max)\n");

    const std::string emptyLines(100'000, '\n');
    for (int header = 0; header < 40; ++header) {
        const std::string next = text::format("Include \"h%d.kbh\"\n", header + 1);
        files::replace(folder_ / text::format("h%d.kbh", header), next + next + emptyLines);
    }
    files::replace(folder_ / "h40.kbh", "");
    EXPECT_THAT(compile("Include \"h0.kbh\""), testing::EndsWith(": error C0901: files are included without end\n"));

    std::string includes; // of a large header, which a hundred others include as well
    files::replace(folder_ / "large.kbh", "#ifndef LARGE\n#define LARGE\n" + emptyLines + emptyLines + "#endif\n");
    for (int header = 0; header < 100; ++header) {
        files::replace(folder_ / text::format("part%d.kbh", header), "Include \"large.kbh\"\n");
        includes += text::format("Include \"part%d.kbh\"\n", header);
    }
    EXPECT_EQ(compile(includes), "");
}

TEST_F(Messages, Statements) {
    const std::string declarations = "Dim b As Byte Dim w As Word Dim s As String Dim r As Real Dim a(10) As Byte "
                                     "Dim Ref p As Word "
                                     "Type Spot m As Byte End Type Dim t As Spot Enum E one End Enum "
                                     "Declare Sub S1(x As Byte) Declare Sub S0() Declare Function F0() As Byte "
                                     "Declare Sub ByR(ByRef x As Word) ";
    struct Statement {
        const char* source;
        const char* message;
    };
    for (const Statement& each : std::vector<Statement>{
             {"Do Loop", "C1006: Invalid 'Do-Loop' syntax"},
             {"Exit Now", "C1006: Expected 'For', 'While', 'Do', 'Sub' or 'Function' in 'Exit' statement"},
             {"b = )", "C1006: invalid expression (unexpected ')')"},
             {"b = 1 < 2 < 3", "C1006: invalid expression (unexpected '<')"},
             {R"(s = "a""b")", R"(C1006: invalid expression (unexpected '"b"'))"},
             {"sys.led 5", "C1006: invalid expression (unexpected '5')"},
             {"If b Then 100", "C1006: invalid expression (unexpected '100')"},
             {"s = \"n=\" str(b)", "C1006: invalid expression (unexpected 'str')"},
             {"b = w b", "C1006: invalid expression (unexpected 'b')"},
             {"If b Then b = one w", "C1006: invalid expression (unexpected 'w')"},
             {"sys.led b", "C1006: invalid expression (unexpected 'b')"},
             {"Public x", "C1006: invalid expression (unexpected 'Public')"},
             {"S1 5", "C1006: '(' expected"},
             {"If b Or", "C1006: invalid expression (unexpected 'End')"},
             {"For b = 1 To 2 Step 2147483648", "C1007: Step constant too big"},
             {"For b = 1 To 2 Step b", "C1008: constant numeric expression expected (not constant)"},

             {"a = r", "C1009: type mismatch - unable to copy 'real' into 'byte(10)'"},
             {"b = a * 2", "C1009: type mismatch - unable to perform binary numeric operation with 'byte(10)'"},
             {"b = -a", "C1009: type mismatch - unable to perform unary numeric operation with 'byte(10)'"},
             {"If a = b Then", "C1009: type mismatch - unable to perform comparasion with 'byte(10)'"},
             {"s = \"r=\" + r", "C1009: type mismatch - unable to perform binary numeric operation with 'string(2)'"},
             {"If s Then", "C1009: type mismatch - 'string(255)' cannot be a condition"},
             {"If b = 1 And \"0\" Then", "C1009: type mismatch - 'string(1)' cannot be a condition"},
             {"If Not False And s Then", "C1009: type mismatch - 'string(255)' cannot be a condition"},
             {"b(1) = 2", "C1009: you can only index arrays"},
             {"b.m = 2", "C1009: you can only get member of structures"},
             {"b = S0() + 1", "C1009: subroutines cannot be used in expressions"},
             {"s = \"a\" + S0()", "C1009: subroutines cannot be used in expressions"},
             {"b = S0()", "C1009: subroutine cannot be r-value"},

             {"y = 1", "C1013: undeclared identifier 'y'"},
             {"b = sys.none", "C1013: 'none' is not member of 'sys' object"},
             {"b = Spot", "C1014: identifier 'Spot' is not constant, variable, property or function"},
             {"Goto b", "C1014: 'b' is not a label"},
             {"Exit For", "C1016: Incorrect 'Exit'"},
             {"Exit Function", "C1016: Incorrect 'Exit'"},
             {"1 = 2", "C1017: on the left of '=' there must be a variable or a property"},
             {"sys.time = 1", "C1021: property 'time' is read-only"},
             {"b = sys.led", "C1021: property 'led' is write-only"},
             {"DoEvents", "C1022: platform does not export '!doevents' syscall"},
             {"t.n = 1", "C1028: 'n' is not member of 'Spot'"},
             {"a(10) = 1", "C1029: array index '10' is out of bounds ('10' elements in array)"},
             {"a(-1) = 1", "C1029: array index '-1' is out of bounds ('10' elements in array)"},
             {"S1(1, 2)", "C1030: Function 'S1' expects 1 arguments (2 passed)"},
             {"on_tick()", "C1033: event handlers cannot be called"},
             {"Dim Ref q As Word = w", "C1006: 'Ref' expected"},
             {"Dim Ref q(2) As Byte = {1, 2}", "C1006: 'Ref' expected"},
             {"b = Ref w", "C1035: on the left of '= ref' there must be a reference to variable"},
             {"ByR(b)", "C1036: function 'ByR' byref argument type mismatch: required:'word', passed: 'byte'"},
             {"p = Ref b", "C1036: reference type mismatch: required:'word', passed: 'byte'"},
             {"p = Ref t.m", "C1036: reference type mismatch: required:'word', passed: 'byte'"},
             {"p = Ref a(9)", "C1036: reference type mismatch: required:'word', passed: 'byte'"},
             {"p = Ref s", "C1036: reference type mismatch: required:'word', passed: 'string(255)'"},
             {"p = Ref 5", "C1037: you can only get reference of variable"},
             {"Dim Ref f As Boolean = Ref (b = 1)", "C1037: you can only get reference of variable"},
             {"Main()", "C1038: recursive calls are not supported"},
             {"b = 1 Mod 0", "C1042: integer division by zero"},
         })
        EXPECT_EQ(compile(declarations + "\nSub Main()\n" + each.source + "\nEnd Sub"),
                  text::format("a.kbs(3): error %s\n", each.message))
            << each.source;
}

TEST_F(Messages, ArgumentsWithoutTypeCanOnlyBePassedOn) {
    for (const auto& [statement, message] : std::initializer_list<std::pair<const char*, const char*>>{
             {"x = now()", "error C1009: type mismatch - unable to copy 'word' into 'any'"},
             {"pause(x)", "error C1009: type mismatch - unable to copy 'any' into 'word'"},
             {"grow(x)", "error C1036: function 'grow' byref argument type mismatch: required:'word', passed: 'any'"},
         }) {
        files::replace(folder_ / "any.kph", text::format("Declare Function now() As Word Declare Sub grow(ByRef n As "
                                                         "Word)\nSub touch(ByRef x)\n%s\nEnd Sub",
                                                         statement));
        EXPECT_EQ(compile("", {"-pany.kph"}), text::format("any.kph(3): %s\n", message));
    }
}

TEST_F(Messages, WarningsAndMessages) {
    EXPECT_EQ(compile("#define A 1\n#define A 2\n#if (A)\n#endif\n#message \"built\"\nInclude \"constants.kh\""),
              "a.kbs(2): warning C1006: preprocessor redefinition of 'A'\n"
              "a.kbs(3): warning C1006: invalid preprocesor expression\n"
              "a.kbs(5): message: built\n"
              "a.kbs(6): warning C1040: including Kavor C header file into Kavor BASIC source file\n"
              "constants.kh(1): error C1023: Unexpected at global scope\n");
    EXPECT_EQ(compile("Dim s As String = \"\\n" + std::string(255, 'x') + "\""),
              "a.kbs(1): warning C1007: a string holds only 255 of these 256 bytes\n");
    files::replace(folder_ / "whole.kph", "Syscall(7) !objtostr(ByRef o, ByRef s As String)\n"
                                          "Syscall(8) !strtoobj(ByRef o, ByRef s As String)");
    EXPECT_EQ(compile("Dim s As String Dim a(150) As Word Dim b(127) As Word\nSub f()\ns = a\na = s\ns = b\nEnd Sub",
                      {"-pwhole.kph"}),
              "a.kbs(3): warning C1007: a string holds only 255 of these 300 bytes\n"
              "a.kbs(4): warning C1007: a string holds only 255 of these 300 bytes\n");
    EXPECT_EQ(compile("IncludePp \"constants.kh\"\nConst K = FROM_C\n#define K\n#define K", {"-w"}), "");
    // A declaration that goes on behind the end of its file is told even without warnings.
    EXPECT_EQ(compile("Include \"half.kbh\"\nAs Byte", {"-w"}),
              "half.kbh(2): warning C1006: global declaration is not complete before <eof>\n");
    files::replace(folder_ / "undeclared.kbh", "Sub f()\n");
    EXPECT_EQ(compile("Include \"undeclared.kbh\"\nSub g()\nEnd Sub"),
              "undeclared.kbh(1): warning C1006: global declaration is not complete before <eof>\n"
              "a.kbs(2): error C1006: invalid expression (unexpected 'Sub')\n");
    EXPECT_EQ(compile("Sub Main()\nInclude \"statement.kbh\"\nn = 2\nEnd Sub"), "");
}

// Nothing behind the "#if" is lost. Other files know nothing of it.
TEST_F(Messages, WarnOfAMissingEndif) {
    const std::string missing = "(1): warning C1006: matching '#endif' not found\n";
    EXPECT_EQ(compile("#if 1\nDim a As Byte\n"), "a.kbs" + missing);
    EXPECT_EQ(compile("#if 0\n#else\nDim a As Byte", {"-w"}), "");
    files::replace(folder_ / "open.kbh", "#ifndef OPEN\n#define OPEN\nConst A = 1");
    EXPECT_EQ(compile("Include \"open.kbh\"\n#if 0\n#else\nDim b(A) As Byte\n#endif"), "open.kbh" + missing);
    EXPECT_EQ(compile("\n#else", {"-popen.kbh"}), "open.kbh" + missing + "a.kbs(2): error C1006: unexpected '#else'\n");
}

TEST_F(Messages, DeepNestingIsAnOrdinaryError) {
    const auto repeat = [](const std::string& part) {
        std::string all;
        for (int count = 0; count < 50'000; ++count)
            all += part;
        return all;
    };
    const std::string start = "Dim a(2) As Byte\nDeclare Function f(x As Byte) As Byte\nSub Main()\n";
    for (const char* part : {"a(0) = (", "a(0) = Not ", "a(", "a(0) = f(", "a(0) = CountOf(", "If a(0) Then\n",
                             "If a(0) Then ", "For a(0) = 1 To 2\n", "Do\n", "Select Case a(0)\nCase 1\n"}) {
        const std::string_view text = part;
        const size_t expression = text.starts_with("a(0) = ") ? 7 : 0;
        EXPECT_THAT(
            compile(start + std::string(text.substr(0, expression)) + repeat(std::string(text.substr(expression)))),
            testing::HasSubstr("error C1006: nesting is too deep"))
            << part;
    }
}

// Each is the one before it twice, so sixty of them mean more than any computer holds.
TEST_F(Messages, DoublingWithoutEndIsAnOrdinaryError) {
    const auto doubled = [](const char* line) { // a format with three numbers
        std::string lines;
        for (int i = 1; i < 60; ++i)
            lines += text::format(line, i, i - 1, i - 1);
        return lines;
    };
    EXPECT_EQ(compile("#define A0 1\n" + doubled("#define A%d A%d + A%d\n") + "Const K = A59"),
              "a.kbs(61): error C1006: preprocessor loop detected for A1\n");
    EXPECT_EQ(compile("#define A0\n" + doubled("#define A%d A%d A%d\n") + "#if A59\n#endif"),
              "a.kbs(61): error C1006: preprocessor loop detected for A1\n");
    EXPECT_EQ(compile("Const C0 = \"text\"\n" + doubled("Const C%d = C%d + C%d\n")),
              "a.kbs(15): error C1007: string constant is too big\n");
}

TEST_F(Messages, APageHasNoValuesThatItWouldNotShow) {
    for (const std::string value : {"n", "str(n)", "7", "n + 1"})
        EXPECT_EQ(compile("<? Dim n As Byte ?><? " + value + " ?>", {"-h"}),
                  text::format("a.kbs(1): error C1006: invalid expression (unexpected '%s')\n",
                               value.substr(0, value.find_first_of(" ("))));
}

TEST_F(Messages, APageGoesOnOnlyWhereItsPlaceCanBeTold) {
    files::replace(folder_ / "pages.kph",
                   "Syscall(100) !gotohtml(at As Word)\nSyscall(101) !finalgotohtml(at As Word)");
    const auto page = [&](size_t before) {
        return compile(std::string(before, 'x') + "<? Dim n As Byte = 1 ?>" + std::string(70'000, 'x'),
                       {"-h", "-ppages.kph"});
    };
    EXPECT_EQ(page(65'530), ""); // and five bytes of marker
    EXPECT_EQ(page(65'531), "a.kbs(1): error C1007: the page is too long: no code can follow its first 65536 bytes\n");
}
