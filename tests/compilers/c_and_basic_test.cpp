// C in whole applications: beside BASIC in one image, and on the device.

#include "testing/devices/application.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

struct File {
    std::string name, text;
};

// A project whose sources are linked in this order.
class Project : public ProjectCopy {
public:
    explicit Project(std::initializer_list<File> files) : ProjectCopy("samples/lamps") {
        std::string description = files::readText(file());
        description.erase(description.find("[file1]"));
        int number = 0;
        for (const auto& [name, text] : files) {
            files::replace(*this / name, text);
            const char* type = name.ends_with(".kc") ? "c" : name.ends_with(".kbs") ? "basic" : nullptr;
            if (type) description += text::format("[file%d]\npath=%s\ntype=%s\n", ++number, name, type);
        }
        files::replace(file(), description);
    }
};

const std::string sharedHeader = R"(
Type Parcel
    weight As Long
    label As String(6)
    sizes(3) As Short
End Type
Declare small As Char
Declare large As Dword
Declare ratio As Real
Declare title As String(8)
Declare squares(4) As Word
Declare parcels(2) As Parcel
Declare report As String

Declare Sub LookInC(at As Byte)
Declare Function RelabelInC(original As Parcel, label As String(6)) As Parcel
Declare Sub ChangeInC(ByRef number As Char, ByRef text As String, ByRef row(4) As Word, ByRef item As Parcel)
Declare Function SumInC(row(4) As Word, factor As Real) As Long
Declare Function QuoteInC(text As String) As String
Declare Function RelabelInBasic(original As Parcel, label As String(6)) As Parcel
Declare Sub ChangeInBasic(ByRef number As Char, ByRef text As String, ByRef row(4) As Word, ByRef item As Parcel)
Declare Function SumInBasic(row(4) As Word, factor As Real) As Long
Declare Function QuoteInBasic(text As String) As String
)";

const std::string sameDeclaredInC = R"(
__basic struct Parcel { long weight; string<6> label; __basic int sizes[3]; };
extern char small;
extern unsigned long large;
extern float ratio;
extern string<8> title;
extern __basic unsigned squares[4];
extern __basic Parcel parcels[2];
extern string report;
Parcel RelabelInBasic(Parcel original, string<6> label);
void ChangeInBasic(char& number, string& text, __basic unsigned (&row)[4], Parcel& item);
long SumInBasic(__basic unsigned row[4], float factor);
string QuoteInBasic(string text);
)";

const std::string definedInBasic = R"(
Dim small As Char = -3
Dim large As Dword = 4000000000
Dim ratio As Real = 1.5
Dim title As String(8) = "post"
Dim squares(4) As Word = {0, 1, 4, 9}
Dim parcels(2) As Parcel
Dim report As String
)";

const std::string definedInC = R"(
char small = -3;
unsigned long large = 4000000000;
float ratio = 1.5;
string<8> title = "post";
__basic unsigned squares[4] = {0, 1, 4, 9};
__basic Parcel parcels[2];
string report;
)";

const std::string codeInBasic = R"(
Public Function RelabelInBasic(original As Parcel, label As String(6)) As Parcel
    original.label = label
    RelabelInBasic = original
End Function
Public Sub ChangeInBasic(ByRef number As Char, ByRef text As String, ByRef row(4) As Word, ByRef item As Parcel)
    number = number * 2
    text = text + "B"
    row(0) = 100
    item.sizes(0) = -7
End Sub
Public Function SumInBasic(row(4) As Word, factor As Real) As Long
    row(0) = row(0) + row(3)
    SumInBasic = row(0) * factor
End Function
Public Function QuoteInBasic(text As String) As String
    QuoteInBasic = "<" + text + ">"
End Function

Sub Say(text As String)
    report = report + text + " "
End Sub
Sub on_sys_init()
    Dim at As Byte = 1
    parcels(at).weight = 70000
    parcels(at).label = "fragile"
    parcels(at).sizes(at + 1) = 30
    LookInC(at)

    Say("| " + stri(small) + " " + lstr(large) + " " + lstri(ratio * 100) + " " + title + " " + str(squares(at + 1)))
    Say(parcels(at - 1).label + " " + stri(parcels(at - 1).sizes(at)) + " " + lstri(parcels(0).weight))
    Dim copy As Parcel = RelabelInC(parcels(at), "by C")
    Say(copy.label + " " + parcels(at).label + " " + stri(copy.sizes(2)))
    ChangeInC(small, title, squares, copy)
    Say(stri(small) + " " + title + " " + str(squares(1)) + " " + stri(copy.sizes(1)))
    Say(lstri(SumInC(squares, 2.5)) + " " + str(squares(1)) + " " + QuoteInC(title))
End Sub
)";

const std::string codeInC = R"(
Parcel RelabelInC(Parcel original, string<6> label) { original.label = label; return original; }
void ChangeInC(char& number, string& text, __basic unsigned (&row)[4], Parcel& item) {
    number--;
    text += "C and more";
    row[1] = 200;
    item.sizes[1] = -8;
}
long SumInC(__basic unsigned row[4], float factor) { row[1] += row[0]; return row[1] * factor; }
string QuoteInC(string text) { return "[" + text + "]"; }

static void say(string text) { report += text + " "; }
void LookInC(unsigned char at) {
    say(stri(small) + " " + lstr(large) + " " + lstri(ratio * 100) + " " + title + " " + str(squares[at + 2]));
    say(parcels[at].label + " " + stri(parcels[at].sizes[at + 1]) + " " + lstri(parcels[1].weight));
    Parcel copy = RelabelInBasic(parcels[at], "by B");
    say(copy.label + " " + parcels[at].label + " " + stri(copy.sizes[2]));
    ChangeInBasic(small, title, squares, copy);
    say(stri(small) + " " + title + " " + str(squares[0]) + " " + stri(copy.sizes[0]));
    say(lstri(SumInBasic(squares, 2.0)) + " " + str(squares[0]) + " " + QuoteInBasic(title));

    large++;
    ratio /= 2;
    squares[at + 1] = 44;
    parcels[at - 1] = copy;
    parcels[at - 1].label += "ackhand";
    parcels[at - 1].sizes[at] = 20;
}
)";

TEST(CAndBasic, ShareTheirDataAndCallEachOther) {
    for (const bool cHasHeader : {true, false})
        for (const bool cDefines : {true, false})
            for (const bool cIsFirst : {true, false}) {
                SCOPED_TRACE(text::format("header %d, defined in C %d, C first %d", cHasHeader, cDefines, cIsFirst));
                const std::string declared = cHasHeader ? "#includeb \"shared.kbh\"\n" : sameDeclaredInC;
                const File c{"look.kc", declared + (cDefines ? definedInC : "") + codeInC};
                const File basic{"main.kbs",
                                 "Include \"shared.kbh\"\n" + (cDefines ? "" : definedInBasic) + codeInBasic};
                Application application(
                    Project({{"shared.kbh", sharedHeader}, cIsFirst ? c : basic, cIsFirst ? basic : c}));
                EXPECT_EQ(
                    application.text("report"),
                    "-3 4000000000 150 post 9 fragil 30 70000 by B fragil 30 -6 postB 100 -7 218 100 <postB> | "
                    "-6 4000000001 75 postB 44 by Bac 20 70000 by C fragil 30 -7 postBC a 200 -8 750 200 [postBC a] ");
            }
}

// Neither the lengths of arrays nor those of their rows and texts have to be the parameter's.
TEST(CAndBasic, PassArraysOfOtherSizes) {
    const std::string header = R"(
Declare report As String
Declare Sub SayInC(names(2) As String(6))
Declare Sub ChangeInC(ByRef names(2) As String(6), ByRef table(2, 2) As Short, ByRef labels(2, 2) As String(3), at As Byte)
Declare Sub CopyInC(ByRef names(2) As String(6), ByRef others(2) As String(6), ByRef numbers(2) As Word)
Declare Sub CopyInBasic(ByRef names(2) As String(6), ByRef others(2) As String(6), ByRef numbers(2) As Word)
)";
    const std::string c = R"(
#includeb "shared.kbh"
static void say(string text) { report += text + " "; }
static void add(string& text) { text += "+"; }
void SayInC(__basic string<6> names[2]) { say(names[1]); }
void ChangeInC(__basic string<6> (&names)[2], __basic int (&table)[2][2], __basic string<3> (&labels)[2][2],
               unsigned char at) {
    names[at] = names[at - 1] + "!";
    names[at - 1][0] = 'Z';
    add(names[at]);
    table[at][at] = table[at - 1][at] + 1;
    labels[at][at] += labels[0][0] + "x";
    labels[0] = labels[at];
    say(at ? names[at] : "none");
}
void CopyInC(__basic string<6> (&names)[2], __basic string<6> (&others)[2], __basic unsigned (&numbers)[2]) {
    string<6> __basic own[2];
    unsigned __basic few[2];
    few = numbers;
    few[1] *= 2;
    numbers = few;
    own = names;
    names = others;
    others = own;
    say(own[1]);
    SayInC(names);
}
)";
    const std::string basic = R"(
Include "shared.kbh"
Dim report As String
Dim before As Word = 1111
Dim names(3) As String(20)
Dim after As Word = 2222
Dim short_names(3) As String(4)
Dim last As Word = 3333
Dim table(3, 4) As Short
Dim labels(3, 3) As String(5)
Dim numbers(3) As Word = {1, 2, 3}
Dim behind As Word = 4444
Sub Say(text As String)
    report = report + text + " "
End Sub
Sub CopyInBasic(ByRef names(2) As String(6), ByRef others(2) As String(6), ByRef numbers(2) As Word)
    Dim own(2) As String(6)
    own = names
    names = others
    others = own
    Say(own(1))
    SayInC(names)
End Sub
Sub SayAll()
    Say(names(0) + "," + names(1) + "," + names(2) + ";" + short_names(0) + "," + short_names(1) + "," + short_names(2))
End Sub
Sub on_sys_init()
    names(0) = "a long name"
    names(2) = "third"
    short_names(0) = "abcd"
    short_names(2) = "s"
    table(0, 1) = 7
    labels(0, 0) = "l"
    labels(1, 2) = "third"
    ChangeInC(names, table, labels, 1)
    SayAll()
    Say(stri(table(1, 1)) + labels(0, 1) + labels(0, 2))
    ChangeInC(short_names, table, labels, 2)
    SayAll()
    CopyInC(names, short_names, numbers)
    SayAll()
    CopyInBasic(short_names, names, numbers)
    SayAll()
    Say(str(numbers(1)) + str(numbers(2)) + str(CountOf(numbers)))
    Say(str(before) + str(after) + str(last) + str(behind))
End Sub
)";
    EXPECT_EQ(Application(Project({{"shared.kbh", header}, {"more.kc", c}, {"main.kbs", basic}})).text("report"),
              "a long name!+ Z long name,a long name!+,third;abcd,,s 8lxthird "
              "!+ Z long name,a long name!+,third;abcd,,!+ a long  abcd,,!+;Z lo,a lo,!+ "
              "a lo  Z lo,a lo,!+;abcd,,!+ 433 1111222233334444 ");
}

TEST(CAndBasic, HaveTheSameConstants) {
    const std::string names[] = {"A", "B", "C", "D", "E", "F", "G", "H"}, texts[] = {"S", "T", "U"};
    const std::string header = R"(
Const A = &HFFFFFFFF
Const B = -2147483648
Const C = &B1010 + &17 + 017
Const D = `\` Shl 8 + `AB`
Const E = 4000000000
Const F = -1.5e-3
Const G = 0.1 * 3
Const H = 16777217
Const S = "\x41\e\\n\n" + "\x22"
Const T = "C:\\dir\\new"
Const U = "Gr\xC3\xB6\0ss"
Declare inBasic As String
Declare inC As String
Declare number As Real
Declare Sub AddInC()
)";
    std::string basic = "Include \"shared.kbh\"\nDim inBasic, inC As String\nDim number As Real\nSub on_sys_init()\n";
    std::string c = "#includeb \"shared.kbh\"\nvoid AddInC() {\n";
    for (const std::string& name : names) {
        basic += "number = " + name + "\ninBasic = inBasic + lstri(number * 10000) + \" \"\n";
        c += "number = " + name + "; inC += lstri(number * 10000) + \" \";\n";
    }
    for (const std::string& name : texts) {
        basic += "inBasic = inBasic + " + name + "\n";
        c += "inC += " + name + ";\n";
    }
    Application application(
        Project({{"shared.kbh", header}, {"more.kc", c + "}\n"}, {"main.kbs", basic + "AddInC()\nEnd Sub\n"}}));
    EXPECT_EQ(application.text("inC"), application.text("inBasic"));
    EXPECT_THAT(application.text("inC"), HasSubstr("A\x1B\\n\n\"C:\\dir\\newGr\xC3\xB6"));
}

TEST(CAndBasic, ResultsThatBasicHasNotSetAreEmptyInC) {
    const std::string header =
        "Type Item\nname As String(5)\ncounts(2) As Word\nEnd Type\n"
        "Declare Function found(n As Byte) As Boolean\nDeclare Function line(n As Byte) As String\n"
        "Declare Function part(n As Byte) As Item\n";
    const std::string basic = "Include \"shared.kbh\"\n"
                              "Function found(n As Byte) As Boolean\nIf n = 1 Then found = True\nEnd Function\n"
                              "Function line(n As Byte) As String\nIf n = 1 Then line = \"one\"\nEnd Function\n"
                              "Function part(n As Byte) As Item\nIf n = 1 Then part.name = \"first\"\n"
                              "If n < 2 Then part.counts(n) = 7\nEnd Function\n";
    const std::string c = R"(
#includeb "shared.kbh"
string report;
void on_sys_init() {
    bool hit; string text; Item all;
    for (unsigned char n = 1; n < 3; n++) {
        hit = found(n); text = line(n); all = part(n);
        report += str(hit) + text + "," + all.name + "," + str(all.counts[0]) + str(all.counts[1]) + " ";
    }
})";
    EXPECT_EQ(Application(Project({{"shared.kbh", header}, {"main.kc", c}, {"more.kbs", basic}})).text("report"),
              "1one,first,07 0,,00 ");
}

TEST(CAndBasic, ChangedHeadersCompileTheirReadersAgain) {
    const Project project(
        {{"limits.kh", "#define LIMIT 7\nthis line is for nobody\n"},
         {"shared.kbh", "Const factor = 2\n"},
         {"one.kc", "#includepp \"limits.kh\"\n#includeb \"shared.kbh\"\nint inC = LIMIT * factor;\n"},
         {"other.kc", "int apart;\n"},
         {"main.kbs", "IncludePp \"limits.kh\"\nDim inBasic As Short = LIMIT\n"}});
    EXPECT_EQ(Application(project).value<int16_t>("inC"), 14);

    project.change("shared.kbh", "2", "3");
    EXPECT_THAT(make(project.file()).output, HasSubstr("Compiling one.kc...\nSkipping other.kc...\n"));
    EXPECT_EQ(Application(project).value<int16_t>("inC"), 21);

    project.change("limits.kh", "7", "8");
    Application application(project);
    EXPECT_EQ(application.value<int16_t>("inC"), 24);
    EXPECT_EQ(application.value<int16_t>("inBasic"), 8);
}

TEST(COnTheDevice, HearsKeysAndSetsProperties) {
    Application application(Project({{"main.kc", R"(
string report;
unsigned day, minute = 9999, second = 99; // which the clock writes as a byte
void on_sys_init() {
    keypad.panel = true; keypad.nokey = 255; keypad.enabled = true;
    sock.protocol = PROTOCOL_TCP; sys.note = 40; sys.note += 2; net.ip = "10.9.8.2"; clock.now(day, minute, second);
    report = str(sock.protocol == PROTOCOL_TCP) + " " + str(sys.note) + " " + net.ip;
}
void on_key(unsigned char action, unsigned char key) {
    if (action == KEY_PRESSED) report += " key " + str(key);
})"}}));
    application.press(11);
    EXPECT_EQ(application.text("report"), "1 42 10.9.8.2 key 11");
    EXPECT_GT(application.value<uint16_t>("day"), 0);
    EXPECT_LT(application.value<uint16_t>("minute"), 24 * 60);
    EXPECT_LT(application.value<uint16_t>("second"), 60);
}

TEST(COnTheDevice, LetsTheTimerInWhileItWaits) {
    Application application(Project({{"main.kc", R"(
int ticks, seen;
void on_sys_timer() { ticks++; }
void on_sys_init() {
    int kept = 100;
    sys.timer = 5;
    while (ticks < 3) doevents;
    seen = kept + ticks;
})"}}));
    EXPECT_EQ(application.value<int16_t>("seen"), 0);
    application.run(80);
    EXPECT_EQ(application.value<int16_t>("seen"), 103);
}

TEST(COnTheDevice, GetsTheFlashDiskByAskingForIt) {
    const std::string source = R"(
string report = "no disk";
void on_sys_init() {
    if (fd.format(fd.availablesectors, 4) != FD_OK) return;
    fd.mount(); fd.create("a"); fd.open("a"); fd.write("kept"); fd.seek(2);
    report = fd.read(9);
})";
    EXPECT_EQ(Application(Project({{"main.kc", source}})).text("report"), "no disk");
    EXPECT_EQ(Application(Project({{"main.kc", "#define __cfgstr \"<FD>\"" + source}})).text("report"), "ept");
}

}
