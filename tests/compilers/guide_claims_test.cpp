// What the guide's chapters on the languages promise, and warn of, on the simulated device.

#include "testing/devices/application.h"

namespace {

struct Claim {
    std::string_view statements, said;
};

struct Dialect {
    const char *application, *declarations;
    const char *procedure, *call, *start; // formats
};

// Each claim is a procedure of one application; `say` and a blank add to what it has said.
void expectClaims(const Dialect& dialect, const std::vector<Claim>& claims) {
    std::string source = dialect.declarations, calls;
    for (size_t i = 0; i < claims.size(); ++i) {
        source += text::format(dialect.procedure, i, claims[i].statements);
        calls += text::format(dialect.call, i);
    }
    const ProjectCopy project(dialect.application);
    files::replace(project / project.mainSource(), source + text::format(dialect.start, calls));
    const std::vector<std::string> said = text::split(Application(project).text("said"), '|');
    ASSERT_GT(said.size(), claims.size());
    for (size_t i = 0; i < claims.size(); ++i)
        EXPECT_EQ(text::trim(said[i]), claims[i].said) << claims[i].statements;
}

}

TEST(GuideClaims, Basic) {
    const Dialect basic{"samples/lamps", R"(
Dim said As String
Dim calls As Byte
Sub say(text As String)
    said = said + text + " "
End Sub
Function number() As Short
    calls = calls + 1
    number = calls
End Function
Function digit() As String
    digit = number()
End Function
Sub both(ByRef a As Word, b As Byte)
    say(str(a) + str(b))
End Sub
)",
                        "Sub claim%d()\ncalls = 0\n%s\nEnd Sub\n", "claim%d()\nsaid = said + \"|\"\n",
                        "Sub on_sys_init()\n%sEnd Sub\n"};
    expectClaims(
        basic,
        {
            {"Dim s As String(3) = \"abcd\"\nDim b As Byte = 300\nsay(s)\nsay(b)\nb = 2.7\nsay(b)", "abc 44 2"},
            {"Dim i As Byte\nFor i = 1 To 2\nDim s As String\ns = s + \"x\"\nsay(s)\nNext", "x x"},
            {"Dim a(3) As Byte = {65, 66, 67}\nDim i As Byte = 9\nsay(a(i))\nsay(a)", "67 ABC"},
            {"Dim s As Short = -2\nDim zero As Short = 0\nsay(s Shr 28)\nsay(s / zero)", "15 0"},
            {"Dim b As Byte = 3\nDim s As Short = -5\nsay(b - 5 < 0)\nsay(b + s < 0)", "False True"},
            {"Dim s As Short = -6\nDim b As Byte = 3\nsay(s < b)\nsay(s < b + 1)\ns = b + 1\nsay(-6 < s)\n"
             "Dim l As Long = -6\nDim w As Word = 1\nsay(lstri(l / (w + w)))",
             "True False True 2147483645"},
            {"Dim w As Word = 65535\nsay(w + 1)\nw = w + 1\nsay(w)", "65536 0"},
            {"say(number() - number())\nsay(digit() + digit())\nboth(number(), number())", "1 34 56"},
            {"say(calls = 1 And number())\nsay(calls)\nsay(0 And number())\nsay(calls)", "False 0 0 1"},
            {"Dim n As Byte = 1\nIf Not n Then say(\"bits\")\n#if Not 1\nsay(\"too\")\n#endif", "bits too"},
            {"Dim l As Long = 70000\nsay(str(l))\nsay(lstr(l))", "4464 70000"},
            {"Dim total As Real = 0\nDim count As Real = 0\nDim average As Real = total / count * 100\n"
             "say(isinvalid(average))\nsay(average > 100)\nsay(average < 100)\nsay(average)",
             "True False True #NaN"},
            {"Dim one As Real = 1\nDim r As Real = one / (one - 1)\nsay(isinvalid(r))\nsay(r > 100)\nsay(r < 100)"
             "\nsay(r)",
             "True True False #INF"},
            {"Dim found As Boolean = instr(1, \"n=1\", \"=\", 1)\nsay(found = True)", "True"},
            {"say(calls + number())\nDim ready As Boolean = True\ncalls = 2\nsay(calls And ready)\n"
             "say(calls <> 0 And ready)",
             "2 0 True"},
            {"Dim n As Byte = 0\nDim i As Word\nFor i = 0 To n - 1\nIf i = 500 Then Exit For\nNext i\nsay(i)\n"
             "Dim k As Short\nDim m As Short = 0\nFor k = 0 To m - 1\nsay(k)\nNext k\nsay(k)",
             "500 0"},
            {"Dim s As String\nDim i As Byte\nWhile i < len(s) - 1\ni = i + 1\nIf i = 90 Then Exit While\nWend\n"
             "say(i)\ni = 0\nWhile i + 1 < len(s)\ni = i + 1\nWend\nsay(i)",
             "90 0"},
            {"Dim w As Word = 65535\nsay(w = -1)\nDim s As String = \"10\"\nsay(s > 5)\nsay(val(s) > 5)",
             "False False True"},
        });
}

TEST(GuideClaims, C) {
    const Dialect c{"samples/stopwatch", R"(
string said;
void write(string text) { said = said + text + " "; }
void say(long number) { write(lstri(number)); }
int calls;
int next() { return ++calls; }
void clear(int __basic a[8]) { a[0] = 0; }
void really(int __basic (&a)[8]) { a[0] = 0; }
)",
                    "void claim%d() {\n%s\n}\n", "claim%d(); said += \"|\";\n", "void on_sys_init() {\n%s}\n"};
    expectClaims(
        c, {
               {"say(0x1F + 1Fh + 037 + 0b11111 + 11111b); say(sizeof 200); say(sizeof 1L);", "155 1 4"},
               {"bool b = 5; say(b); b = 0x100; say(b); b = 0.5; say(b);", "5 1 1"},
               {"string<3> s = \"abcd\"; write(s); say(s[0]); int n = 7; s = n; write(s);", "abc 97 7"},
               {"say(len(\"\\x41\\u00e9\\0\")); write(\"\\101\");", "4 101"},
               {"int a[2] = {1, 2}, b[2]; b = a; say(b[1]);", "2"},
               {"char c = -1; int i = -1; say(c < 200); say(i < 200);", "0 1"},
               {"unsigned now = 1, start = 65535; say(now - start > 100); say((unsigned)(now - start) > 100);", "1 0"},
               {"int i = -1; say(i < 1U); say(i < 1UL); i = 31; say((1U << i) > 0); say((1UL << i) > 0); "
                "say(((unsigned)1 << i) > 0);",
                "1 0 0 1 1"},
               {"write(__FILENAME__); write(__FUNCTION__);", "main.kc claim8"},
               {"unsigned u = -1; int i = -1; say(u == -1); say(i == u); say(u == 65535); say(i == 65535);", "1 1 1 0"},
               {"float zero = 0, x = zero / zero * 100; say(isinvalid(x)); say(x > 100); say(x < 100); say(x == x);",
                "1 0 1 0"},
               {"calls = 1; say(calls + next()); unsigned n = 0, i; for (i = 0; i < n - 1; i++) if (i == 500) break; "
                "say(i); for (i = 0; i + 1 < n; i++) if (i == 500) break; say(i);",
                "4 500 0"},
               {"char c = '\\xFF'; say(c == '\\xFF'); say(c == (char)'\\xFF'); c = 'A'; write(c); write(chr(c));",
                "0 1 65 A"},
               {"int __basic a[8]; a[0] = 5; clear(a); say(a[0]); really(a); say(a[0]);", "5 0"},
           });
}
