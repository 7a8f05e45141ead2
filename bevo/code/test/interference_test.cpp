#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

// Values that share the registers, the flags, memory or a name must not disturb each other.

TEST(Interference, Conditions) {
    expectAll(
        "Dim a As Byte = 3 Dim b As Byte = 4 Dim i As Byte = 1 Dim ok(3) As Boolean Dim flag As Boolean\n"
        "Const YES = True Const NO = Not YES Const BOTH = Not NO And 7 Const ANY = NO Or 0\n"
        "Function next1(n As Byte) As Byte\nnext1 = n + 1\nEnd Function\n"
        "Function twice(n As Byte, really As Boolean) As Byte\nIf really Then twice = n * 2 Else twice = n\n"
        "End Function\n"
        "Sub grow(ByRef n As Word)\nn = n + 1\nEnd Sub\n"
        "Function half(r As Real) As Real\nhalf = r / 2\nEnd Function",
        {
            {"print(a > 1 Xor b > 1) print(a > 1 Xor b > 9)", "0 1"},
            {"print(twice(next1(1), a > 1 And b > 1)) print(twice(next1(1), a > 1 And b > 9))", "4 2"},
            {"ok(i) = a > 1 And b > 1 print(ok(0)) print(ok(1)) ok(i) = a > 1 And b > 9 print(ok(1))",
             "False True False"},
            {"print(a + 1 + twice(1, NO Or b > 1)) print(a + 1 + twice(1, YES And b > 9))", "6 5"},
            {"If Not flag Then print(1)\nflag = Not flag\nIf Not flag Then print(2)", "1"},
            {"print(BOTH) print(ANY) print(Not YES And next1(1)) print(Not YES Or next1(1)) print(Not NO Or b / 0)",
             "True False False True True"},
            {"If Not YES Then print(1)\nIf NO Then print(2)\nIf Not (1 = 2) Then print(3)", "3"},
            {"If (a = 3 Or flag) And Not (b = 3 And flag) And (a = 1 Or Not flag) Then print(1)", "1"},
            {"grow(a > 1) print(half(a > 1)) print(half(a > 9))", "0.5 0"},
        });
}

TEST(Interference, Calls) {
    expectAll(
        "Dim r As Real = 2.6 Dim l As Long = 100000 Dim a(3) As Byte = {1, 2, 3} Dim i As Byte = 1\n"
        "Dim s As String = \"abc\" Dim m(2, 2) As Byte\n"
        "Function place(n As Byte) As Byte\nprint(n) place = n\nEnd Function\n",
        {
            {"print(r + r * 2 - r / 2) print(l - (l * 2 - l / 2))", "6.5 -50000"}, // one call's arguments from others
            {"repeat(s, 2) repeat(\"xy\", r) repeat(i, 1) repeat(s + \"defghi\", i)", "abcabcxyxy1abcdef"},
            {"a(place(1)) = a(i) + a(place(2)) print(a(1))", "2 1 5"},
            {"a(i) = CountOf(place(1)) + i + CountOf(s) print(a(1))", "1"},
            {"i = i + CountOf(place(1)) * 2 print(i)", "3"},
            {"For a(i + 1) = 1 To 2\nprint(a(2))\nNext", "1 2"},
            {"For a(place(1)) = 5 To 5 print(a(1)) Next", "1 5"},
            {"m(place(1)) = {7, 8} print(m(1, 0)) print(m(1, 1))", "1 7 8"},
            {"a = {4, , 6} print(a(0)) print(a(1)) print(a(2))", "4 2 6"},
        });
}

TEST(Interference, Results) {
    expectAll(
        "Type Two\na As Byte\nb As Byte\nEnd Type\n"
        "Dim best As Byte = 9 Dim all(2) As Byte = {9, 9} Dim i As Byte = 1 Dim pair As Two = {1, 2}\n"
        "Dim wide As Long = 70000 Dim text As String = \"old\"\n"
        "Function higher(v As Byte) As Byte\nhigher = v\nIf best > v Then higher = best\nEnd Function\n"
        "Function highest(v As Byte) As Byte\nhighest = v\nIf all(1) > v Then highest = all(1)\nEnd Function\n"
        "Function passedOn(v As Byte) As Byte\npassedOn = higher(v)\nEnd Function\n"
        "Sub raise(ByRef n As Byte)\nn = higher(4)\nEnd Sub\n"
        "Function swapped() As Two\nswapped.a = pair.b\nswapped.b = pair.a\nEnd Function\n"
        "Function framed(n As Byte) As String\nframed = \"<<<<\"\nIf framed = \"<<<<\" Then framed = n\nEnd Function\n"
        "Function doubled(ByRef n As Byte) As Byte\ndoubled = 0 doubled = doubled + n * 2\nEnd Function\n"
        "Function turned(ByRef p As Two) As Two\nturned.a = p.b\nturned.b = p.a\nEnd Function",
        {
            {"best = higher(4) print(best) best = passedOn(4) print(best) raise(best) print(best)", "9 9 9"},
            {"all(1) = highest(4) print(all(1)) all(i) = highest(4) print(all(1))", "9 9"},
            {"pair = swapped() print(pair.a) print(pair.b)", "2 1"},
            {"Dim s As String(3) = framed(42) print(s)", "42"},
            {"Dim n As Byte = 5\nDim Ref r As Byte = Ref n\nn = doubled(r) print(n) n = doubled(n) print(n)", "10 20"},
            {"Dim p As Two = {3, 4}\nDim Ref r As Two = Ref p\np = turned(r) print(p.a) print(p.b)", "4 3"},
            {"Dim p As Two = {3, 4}\nDim Ref r As Two = Ref p\np.a = doubled(r.a) print(p.a)", "6"},
        });
    expectAll("Dim Ref chosen As Byte\n"
              "Function doubled() As Byte\ndoubled = 0 doubled = doubled + chosen * 2\nEnd Function",
              {{"Dim n As Byte = 5\nchosen = Ref n\nn = doubled() print(n)", "10"}});
}

TEST(Interference, ResultsThatTheFunctionHasNotSet) {
    expectAll(
        "Type Inner\nname As String(3)\nvalues(2) As Word\nEnd Type\n"
        "Type Mixed\nnumber As Long\ninner As Inner\nratio As Real\nflag As Boolean\nEnd Type\n"
        "Dim a(3) As Byte = {4, 5, 6} Dim m As Mixed Dim ok As Boolean = True Dim wide As Long = 70000 Dim r As Real = "
        "1.5 Dim text As String = \"old\"\n"
        "Function found(n As Byte) As Boolean\nDim i As Byte\nFor i = 0 To 2\nIf a(i) = n Then found = True\nNext\n"
        "End Function\n"
        "Function number() As Long\nEnd Function\nFunction ratio() As Real\nEnd Function\n"
        "Function noText() As String\nEnd Function\n"
        "Function part(n As Byte) As Mixed\nIf n = 1 Then part.inner.name = \"abcd\"\nIf n = 2 Then part.number = 7\n"
        "End Function\n"
        "Sub show(ByRef m As Mixed)\nprint(m.number) print(m.inner.name + \".\") print(m.inner.values(1)) "
        "print(m.ratio) "
        "print(m.flag)\nEnd Sub\n",
        {
            {"Dim i As Byte\nDim hit As Boolean\nFor i = 4 To 7\nhit = found(i) print(hit)\nNext",
             "True True True False"},
            {"print(found(4)) print(found(1)) If found(9) Then print(0)", "True False"},
            {"wide = number() print(wide) r = ratio() print(r) text = noText() print(text + \".\")", "0 0 ."},
            {"m.number = 5 m.inner.values(1) = 6 m.ratio = 2.5 m.flag = True m.inner.name = \"x\" show(m) m = part(1) "
             "show(m)",
             "5 x. 6 2.5 True 0 abc. 0 0 False"},
            {"Dim l As Mixed\nl.inner.values(1) = 6 l.inner.name = \"x\" l = part(2) show(l) l = part(1) show(l)",
             "7 . 0 0 False 0 abc. 0 0 False"},
        });
}

TEST(Interference, Texts) {
    const std::string longText(250, 'x');
    expectAll(
        "Dim s As String Dim names(2) As String(6) Dim i As Byte = 1 Dim t As String = \"" + longText + "\"\n" +
            "Function both(a As String, b As String) As String\nboth = a + b\nEnd Function\n"
            "Function padded(ByRef a As String) As String\npadded = \"-\" padded = padded + a\nEnd Function",
        {
            {"names(i) = \"ab\" names(i) = \"c\" + names(i) + names(i) print(names(1))", "cabab"},
            {"s = \"a\" s = padded(s) print(s) names(i) = s names(i) = padded(names(i)) print(names(1))", "-a --a"},
            {"s = \"a\" s = \"b\" + (s + \"c\") print(s) s = s + s print(s)", "bac bacbac"},
            {"s = t + \"12345678\" + t If s = t + \"12345\" Then print(CountOf(s))", "255"},
            {"s = both(t, both(\"123\", \"45678\")) If s = t + \"12345\" Then print(1)", "1"},
        });
}

// Behind ByRef stands a copy, with the room that a variable would have; or a text that is longer than the type says.
TEST(Interference, TextsBehindReferences) {
    expectAll(
        "Dim g As String Dim n As Word = 42 Dim many(2) As String(10) = {\"abcdefghij\", \"0123456789\"} "
        "Dim i As Byte = 1\n"
        "Sub frame(ByRef s As String(6))\ns = \"[\" + s + \"]\" print(s)\nEnd Sub\n"
        "Sub show(ByRef s As String(3))\nprint(s) g = \"<\" + s + \">\" print(g)\nEnd Sub\n"
        "Function digits() As String(8)\ndigits = \"12345678\"\nEnd Function\n"
        "Sub showAll(ByRef a(2) As String(3))\ng = a(0) + a(i) print(g)\n"
        "Select Case a(i)\nCase \"0123456789\": print(\"whole\")\nEnd Select\nEnd Sub",
        {
            {"frame(\"abc\") frame(str(42)) frame(str(n)) frame(\"a\" + str(n)) frame(7)", "[abc] [42] [42] [a42] [7]"},
            {"show(\"0123456789\") show(many(i)) show(digits())",
             "0123456789 <0123456789> 0123456789 <0123456789> 12345678 <12345678>"},
            {"show(many(i) + \"!\")", "0123456789! <0123456789!>"},
            {"showAll(many) Dim Ref r As String(2) = Ref many(0)\nprint(r + \"k\")",
             "abcdefghij0123456789 whole abcdefghijk"},
        });
}

TEST(Interference, VariablesNamedLikeConversions) {
    expectAll("", {{"Dim val As Word\nDim str As String = \"12\"\nval = str\nstr = val + 1\nprint(str)", "13"}});
}

TEST(Interference, AGotoPastADim) {
    expectAll("Sub past(way As Byte)\n"
              "If way = 1 Then Goto behind\n"
              "Dim s As String(3) = \"a\"\n"
              "If way = 2 Then Goto behind\n"
              "Dim t(2) As String(2)\n"
              "behind:\n"
              "Dim guard As Long = 77\n"
              "s = s + \"bcdefgh\"\nt(way And 1) = s\nprint(s) print(t(way And 1)) print(guard)\n"
              "End Sub\n"
              "Sub soil()\nDim i As Byte\nDim all As String = \"zzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzzz\"\nEnd Sub",
              {
                  {"soil() past(0)", "abc ab 77"},
                  {"soil() past(1)", "bcd bc 77"},
                  {"soil() past(2)", "abc ab 77"},
              });
}

TEST(Interference, Initialisation) {
    // Jumps, and temporaries whose memory a later variable must not find used; the same in two files.
    const std::string first = "Dim a As Long = 5\nDim more As Boolean = a > 4 And a < 6\nDim r As Real = a * 2\n"
                              "Dim zero As Long\nDim text As String(3)\nDim none As Word\n"
                              "Sub print(text As String)\nwrite(text)\nEnd Sub\n"
                              "Declare Function other(n As Long) As Long\n"
                              "Sub start()\nprint(more) print(r) print(zero) print(text) print(none) print(other(a))\n"
                              "End Sub";
    const std::string second = "Dim c As Long = 7\nDim odd As Boolean = c Mod 2 = 1\nDim d As Real = c * 2\n"
                               "Function other(n As Long) As Long\nIf odd Then other = n * 2 + d\nEnd Function";
    EXPECT_EQ(ProgramMachine(16, 16).run(first, {second}), "True 10 0  0 24");
    EXPECT_EQ(ProgramMachine(24, 32).run(first, {second}), "True 10 0  0 24");
}

TEST(Interference, LocalTypesOfOneName) {
    const std::string first =
        "Sub print(text As String)\nwrite(text)\nEnd Sub\n"
        "Declare Function other() As Long\nDeclare Function own() As Long\nSub start()\n"
        "Type Item\na As Byte\nEnd Type\nEnum Sort\nlow = 1\nEnd Enum\nDim i, many(2) As Item\nDim e As Sort\n"
        "i.a = 5 many(1) = i\nprint(many(1).a) print(own()) print(other())\nEnd Sub\n"
        "Function own() As Long\nType Item\na As Long b(3) As Word\nEnd Type\n"
        "Dim i, many(2) As Item\ni.b(2) = 6 many(1) = i\nown = many(1).b(2)\nEnd Function";
    const std::string second = "Function other() As Long\nType Item\ns As String(9)\nEnd Type\nEnum Sort\n"
                               "high = 700\nEnd Enum\nDim i, many(2) As Item\nDim e As Sort\n"
                               "e = high many(1) = i\nother = e\nEnd Function";
    EXPECT_EQ(ProgramMachine(16, 16).run(first, {second}), "5 6 700");
}
