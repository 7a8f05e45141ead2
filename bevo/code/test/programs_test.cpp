#include "testing/machine/program_machine.h"

#include <gmock/gmock.h>

TEST(Programs, Numbers) {
    expectAll(
        "Dim b As Byte = 200 Dim c As Char = -5 Dim w As Word = 60000 Dim s As Short = -300 Dim d As Dword = "
        "4000000000 Dim l As Long = -70000 Dim r As Real = 2.5 Dim t As Boolean = True",
        {
            {"print(b) print(c) print(w) print(s) print(d) print(l) print(r) print(t)",
             "200 -5 60000 -300 4000000000 -70000 2.5 True"},
            {"print(b + c) print(s / 7) print(s Mod 7) print(w / 7) print(w Mod 7)", "195 -42 -6 8571 3"},
            {"print(l + 1) print(l - b) print(l * 3) print(l / 7) print(l Mod 7)", "-69999 -70200 -210000 -10000 0"},
            {"print(d + 1) print(d / 3) print(d Mod 7) print(d Shr 4)", "4000000001 1333333333 3 250000000"},
            {"print(r * 2) print(r + b) print(r - s) print(r / 0.5) print(-r)", "5 202.5 302.5 5 -2.5"},
            {"print(b And 15) print(b Or 7) print(b Xor 255) print(b Shl 1) print(b Shr 3)", "8 207 55 400 25"},
            {"print(-c) print(-s) print(-l) print(Not s)", "5 300 70000 299"},
            {"print(1 + 2 * 3 - 4 / 2) print((1 + 2) * 3) print(2 * (b - (s + 350)))", "5 9 300"},
            {"b = s print(b) w = l print(w) s = w print(s) l = b print(l) l = c print(l) d = w print(d)",
             "212 61072 -4464 212 -5 61072"},
            {"r = l print(r) l = r * 2 print(l) r = b print(r) b = r / 3 print(b)", "-70000 -140000 200 66"},
            {"l = 5 l = l + l * l print(l) d = 7 d = d * (d - 2) print(d)", "30 35"},
        });
}

TEST(Programs, Conditions) {
    expectAll(
        "Dim a As Byte = 3 Dim b As Byte = 4 Dim c As Char = -1 Dim w As Word = 65535 Dim s As Short = -1 "
        "Dim l As Long = -100000 Dim r As Real = 0.5 Dim t As Boolean Dim f As Boolean Dim z As String = \"abc\"\n"
        "Function told(x As Byte) As Boolean\n print(x) told = x > 5\nEnd Function\n"
        "Dim flags(2) As Boolean\nSub tell(x As Boolean)\nprint(x)\nEnd Sub",
        {
            {"If a < b Then print(1) Else print(2)\nIf a >= b Then print(3) Else print(4)\nIf a <> b Then print(5)",
             "1 4 5"},
            {"If c < 0 Then print(1)\nIf s < 0 Then print(2)\nIf w > 0 Then print(3)\nIf l < 0 Then print(4)\n"
             "If r < 1 Then print(5)\nIf z = \"abc\" And z < \"abd\" Then print(6)",
             "1 2 3 4 5 6"},
            {"If a = 3 And b = 4 And c = 0 Then print(1) Else print(2)", "2"},
            {"If a = 0 Or b = 4 Or c = 0 Then print(1) Else print(2)", "1"},
            {"If (a = 3 Or b = 0) And Not (c = 0 Or a = 4) Then print(1) Else print(2)", "1"},
            {"If told(1) And told(9) Then print(2) Else print(3)", "1 3"},
            {"If told(9) Or told(8) Then print(2) Else print(3)", "9 2"},
            {"If 1 = 2 And told(9) Then print(1)\nw = a * 2 + (False And told(b) And b * a > 2) print(w)", "6"},
            {"w = (1 = 1) Or b print(w)", "5"},
            {"t = a < b print(t) f = Not t print(f) t = a > 5 Or b > 3 print(t) If Not f Then print(1)",
             "True False True 1"},
            {"t = a > 1 Xor b > 1 print(t) t = a > 1 And b > 1 print(t)", "False True"},
            {"print(a < b) print(Not True) print(a = 3 And b = 5)", "True False False"},
            {"If a Then print(1)\nIf a - 3 Then print(2) Else print(3)", "1 3"},
            // No flag is lost.
            {"t = w And &h100 print(t) t = w print(t) t = w + 1 And 1 print(t) t = &h4000 print(t) t = l + 100000 "
             "print(t)",
             "True True False True False"},
            {"flags(1) = w And &h8000 print(flags(1)) flags(a - 3) = l print(flags(0)) tell(w And 512) tell(l) "
             "tell(512)",
             "True True True True True"},
            {"caption(1, 2, \"a\", \"b\", 3) turn(l, 512) turn(s + 1, l)", "1,2,a,b,3 1,1 0,1"},
            // What was found is True, not 3.
            {"t = a print(t = True) flags(0) = a + 1 print(flags(0) = True) t = a - 3 print(t = False) tell(b) t = 1 "
             "print(t = True)",
             "True True True True True"},
        });
}

TEST(Programs, Loops) {
    expectAll("Dim i As Short Dim j As Byte Dim l As Long Dim r As Real",
              {
                  {"For i = 1 To 3\nprint(i)\nNext i", "1 2 3"},
                  {"For i = 3 To 1 Step -1 print(i) Next\nprint(i)", "3 2 1 0"},
                  {"For i = 2 To 1\nprint(i)\nNext\nprint(i)", "2"},
                  {"For i = 1 To 2 print(i) Next print(7) For i = 1 To 2 print(i) Next i = 9 print(i)", "1 2 7 1 2 9"},
                  {"For l = 99999 To 100001\nprint(l)\nNext", "99999 100000 100001"},
                  {"For r = 0 To 1 Step 1 print(r) Next", "0 1"},
                  {"For i = 1 To 9\nFor j = 1 To 9\nIf j = 2 Then Exit For\nprint(i * 10 + j)\nNext\n"
                   "If i = 2 Then Exit For\nNext",
                   "11 21"},
                  {"i = 3\nWhile i > 0\ni = i - 1\nIf i = 1 Then Exit While\nprint(i)\nWend", "2"},
                  {"Do While i < 3\ni = i + 1\nLoop\nprint(i)\nDo Until i = 0\ni = i - 1\nLoop\nprint(i)", "3 0"},
                  {"Do\ni = i + 1\nLoop While i < 3\nprint(i)\nDo\ni = i - 1\nIf i = 1 Then Exit Do\nLoop Until i = 0\n"
                   "print(i)",
                   "3 1"},
                  {"Do\nWhile i < 3\ni = i + 1\nWend\nprint(i)\ni = i + 5\nLoop Until i > 9", "3 8"},
                  {"Do 'as long as\nWhile i < 3\ni = i + 1\nIf i = 2 Then Exit Do\nLoop\nprint(i)", "2"},
                  {"Do\nWhile i < 3 i = i + 1 Wend : print(i)\nLoop While i < 3", "3"},
                  {"again:\ni = i + 1\nIf i < 3 Then Goto again\nGoto done\nprint(0)\ndone:\nprint(i)", "3"},
                  {"print(1) Exit Sub\nprint(2)", "1"},
              });
}

TEST(Programs, Branches) {
    const std::string function = "Function named(n As Short) As String\n"
                                 "If n < 0 Then\nnamed = \"negative\"\n"
                                 "Else If n = 0 Then\nnamed = \"none\"\n"
                                 "Else If n = 1 Then named = \"one\"\n"
                                 "Else\nSelect Case n\nCase 2, 3: named = \"few\"\nCase 4 named = \"four\"\n"
                                 "Case Else\nnamed = \"many\"\nEnd Select\nEnd If\nEnd Function";
    expectAll(function,
              {
                  {"print(named(-1)) print(named(0)) print(named(1)) print(named(2)) print(named(3)) "
                   "print(named(4)) print(named(5))",
                   "negative none one few few four many"},
                  {"Select Case named(2)\nCase \"a\": print(1)\nCase \"few\": print(2)\nEnd Select", "2"},
                  {"Dim i As Byte\nFor i = 1 To 3\nSelect Case i\nCase 2\nExit For\nEnd Select\nNext\nprint(i)", "2"},
              });
}

// There a breakpoint stops.
TEST(Programs, TheLineOfAnElseIfOrCaseBeginsWithItsCondition) {
    ProgramMachine device(24, 32);
    device.atLine[5] = [&] { device.output += " ?"; };
    for (const std::string branches : {"If i = 1 Then\nwrite(\"a\")\nElse If i = 2 Then\nwrite(\"b\")\nEnd If",
                                       "Select Case i\nCase 1 write(\"a\")\nCase 2\nwrite(\"b\")\nEnd Select"})
        EXPECT_EQ(device.run("Sub start()\nDim i As Byte For i = 1 To 3\n" + branches + "\nNext i\nEnd Sub"),
                  "a ? b ?");
}

// Nothing of a line is lost, and what it includes belongs to it.
TEST(Programs, OneLineIfs) {
    ProgramMachine device(24, 32);
    device.addFile("part.kbh", "write(\"1\")\nIf off Then write(\"2\")\nInclude \"inner.kbh\"\nwrite(\"4\")");
    device.addFile("inner.kbh", "Dim n As Byte = 3\nwrite(str(n))\n");
    device.addFile("empty.kbh", "");
    device.addFile("shared.kbh", "#ifndef SHARED\n#define SHARED\nConst FIVE = 5\nDeclare Sub tell(n As Byte)\n"
                                 "Declare total As Byte\nType Pair\na As Byte\nEnd Type\n#endif");
    device.addFile("one.kbh", "Include \"shared.kbh\"\nDim i As Byte = 1\ntell(i)");
    device.addFile("two.kbh", "Include \"shared.kbh\"\nDim i As Byte = 2\ntell(i)");
    for (const Case& each : std::initializer_list<Case>{
             {"If off Then Include \"part.kbh\"\nwrite(\"x\")", "x"},
             {"If on Then Include \"part.kbh\"\nwrite(\"x\")", "1 3 4 x"},
             {"If off Then Include \"part.kbh\" : write(\"y\")\nwrite(\"x\")", "x"},
             {"If on Then Include \"part.kbh\" : write(\"y\") Else write(\"z\")\nwrite(\"x\")", "1 3 4 y x"},
             {"If off Then Include \"part.kbh\" Else Include \"inner.kbh\" write(\"z\")\nwrite(\"x\")", "3 z x"},
             {"If off Then Include \"empty.kbh\"\nwrite(\"x\")", "x"},
             {"If off Then If on Then Include \"part.kbh\" Else write(\"y\") Else write(\"z\")", "z"},
             // Its variables are its own, but what it declares is known from there on.
             {"If off Then Include \"shared.kbh\"\nDim p As Pair\np.a = FIVE\ntotal = 1\ntell(p.a + total)", "6"},
             {"If off Then Include \"one.kbh\" Else Include \"two.kbh\"\ntell(FIVE)", "2 5"},
             {"If on Then Include \"one.kbh\"\nIf on Then Include \"two.kbh\"\nDim i As Byte = 3\ntell(i)", "1 2 3"},
         }) {
        const std::string source = "Sub start()\nDim on As Boolean = True Dim off As Boolean = False\n";
        const std::string others = "\nEnd Sub\nDim total As Byte\nSub tell(n As Byte)\nwrite(str(n))\nEnd Sub";
        EXPECT_EQ(device.run(source + each.statements + others), each.printed) << each.statements;
    }
    const std::string twice = "Sub start()\nConst FIVE = 6\nIf 1 = 2 Then Include \"shared.kbh\"\nEnd Sub";
    EXPECT_THAT(device.run(twice), testing::EndsWith("(3): error C1010: 'FIVE' is already defined\n"));
}

TEST(Programs, Strings) {
    expectAll(
        "Const AB = \"ab\" Dim s As String Dim t As String(5) Dim n As Word = 7 Dim b As Boolean = True Dim r As Real "
        "= 1.5",
        {
            {R"(s = "a\tb\x21" print(s))", "a\tb!"},
            {R"(t = "abcdefgh" print(t) s = t + "x" + t print(s) s = s + s print(s))",
             "abcde abcdexabcde abcdexabcdeabcdexabcde"},
            {R"(s = "x" s = "a" + s + "b" + s print(s) t = s + t print(t))", "axbx axbx"},
            {R"(s = n print(s + "!") n = "41" + "0" print(n) n = "12" print(n) r = "2.5" print(r))", "7! 410 12 2.5"},
            {R"(s = "n=" + str(n) + "!" print(s) s = b print(s) s = r print(s))", "n=7! True 1.5"},
            {R"(print(chr(65) + str(12) + "é"))", "A12é"},
            {R"(print(AB + "c" + AB + "d") print(AB))", "abcabd ab"},
            {R"(If s = "" Then print("empty") print(SizeOf(String(9))) print(CountOf(t)))", "empty 9 5"},
        });
}

TEST(Programs, ArraysAndStructures) {
    expectAll(
        "Type Point x As Word y As Word End Type\n"
        "Type Shape name As String(8) corners(3) As Point scale As Real End Type\n"
        "Dim a(4) As Word = {1, 2, , 4} Dim m(2, 3) As Byte Dim p As Point = {7, 8} Dim q As Point Dim s As Shape "
        "Dim v(2) As Shape Dim i As Byte Dim j As Byte Dim names(2) As String(4)",
        {
            {"For i = 0 To 3 print(a(i)) Next", "1 2 0 4"},
            {"For i = 0 To 1\nFor j = 0 To 2\nm(i, j) = i * 10 + j\nNext\nNext\nprint(m(1, 2)) print(m(0)(1))", "12 1"},
            {"q = p print(q.x) q.y = q.x + p.y print(q.y) print(p.y)", "7 15 8"},
            {"s.name = \"triangle\" s.corners(2).y = 5 i = 2 print(s.corners(i).y) print(s.name) s.scale = 0.5 "
             "print(s.scale)",
             "5 triangle 0.5"},
            {"i = 1 v(i).corners(i).x = 9 v(i).name = \"b\" v(0) = v(1) print(v(0).corners(1).x) print(v(0).name)",
             "9 b"},
            {"i = 1 a(i) = a(i) + a(i + 2) print(a(1)) a(a(0)) = 3 print(a(1))", "6 3"},
            {"i = 1 names(i) = \"ab\" names(i) = \"c\" + names(i) print(names(1))", "cab"},
            {"a(0) = 5 If a(i) > 4 And a(i) < 6 Then print(1)", "1"},
            {"Dim k(2) As Word = {5, 6}\nprint(k(0) + k(1)) print(CountOf(a)) print(SizeOf(Point))", "11 4 4"},
        });
}

// Each runs twice: the second time finds in memory what the first one has left there. Some platforms can't load many
// zeros at once.
TEST(Programs, WhatBracesLeaveOutOfANewVariableIsEmpty) {
    const std::string header = ProgramMachine::platformHeader();
    const size_t line = header.rfind('\n', header.find("!load("));
    ProgramMachine small(16, 16), large(24, 32), smallOld(16, 16), largeOld(24, 32);
    for (ProgramMachine* old : {&smallOld, &largeOld})
        old->addFile("platform.kph", header.substr(0, line) + header.substr(header.find('\n', line + 1)));

    for (const Case& each : std::initializer_list<Case>{
             {"Dim k(4) As Word = {one}\nprint(k(0)) print(k(1)) print(k(3)) k = {9, 9, 9, 9}", "1 0 0"},
             {"Dim k(3) As Byte = {}\nprint(k(0)) print(k(2)) k = {9, 9, 9}", "0 0"},
             {"Dim k(3) As Word = {sum(1, 2), , sum((3), one)}\nprint(k(0)) print(k(1)) print(k(2)) k = {9, 9, 9}",
              "3 0 4"},
             {"Dim k(2, 2) As Long = {PAIR}\nprint(k(0, 0)) print(k(0, 1)) print(k(1, 1)) k = {{9, 9}, {9, 9}}",
              "5 0 0"},
             {"Dim k(3) As Word = {one REST\nprint(k(0)) print(k(2)) k = {9, 9, 9}", "1 0"},
             {"Dim k(2) As Point = {, {, 3}}\nprint(k(0).x) print(k(1).x) print(k(1).y) k = {p, p}", "0 0 3"},
             {"Dim k As Shape = {, {{one}, p}}\nshow(k)", ". 1 0 7 8 0 ."},
             {"Dim k As Shape = {\"{,\"}\nshow(k)", "{,. 0 0 0 0 0 ."},
             {"Dim k As Shape = made()\nshow(k) k = made() show(k)", ". 0 4 0 0 0 . . 0 4 0 0 0 ."},
             {"Dim k(700) As Word = {, 2}\nprint(k(1)) print(k(256)) print(k(699)) k(256) = 9 k(699) = 9", "2 0 0"},
             // Statements leave alone what they don't name.
             {"Dim k(3) As Word = {one}\nk = {, 6} k = {, , 7} print(k(0)) print(k(1)) print(k(2))", "1 6 7"},
         }) {
        const std::string source =
            "Sub print(text As String)\nwrite(text)\nEnd Sub\n"
            "Type Point x As Word y As Word End Type\n"
            "Type Shape name As String(3) corners(2) As Point scale As Real tags(2) As String(2) End Type\n"
            "#define PAIR {5, }\n#define REST , , }\n"
            "Dim one As Word = 1 Dim p As Point = {7, 8}\n"
            "Function sum(a As Word, b As Word) As Word\nsum = a + b\nEnd Function\n"
            "Sub show(ByRef s As Shape)\nprint(s.name + \".\") print(s.corners(0).x) print(s.corners(0).y) "
            "print(s.corners(1).x) print(s.corners(1).y) print(s.scale) print(s.tags(1) + \".\")\n"
            "s = {\"ab\", {{1, 2}, {3, 4}}, 5, {\"c\", \"d\"}}\nEnd Sub\n"
            "Function made() As Shape\nmade.corners(0).y = 4\nEnd Function\n"
            "Sub start()\nDim i As Byte\nFor i = 1 To 2\n" +
            std::string(each.statements) + "\nNext\nEnd Sub";
        const std::string twice = std::string(each.printed) + " " + each.printed;
        for (ProgramMachine* machine : {&small, &large, &smallOld, &largeOld})
            EXPECT_EQ(machine->run(source), twice) << each.statements;
    }
}

TEST(Programs, Procedures) {
    expectAll(
        "Dim w As Word = 5 Dim l As Long = 6 Dim a(3) As Word = {1, 2, 3} Type P x As Byte End Type Dim g As P\n"
        "Dim bytes(3) As Byte = {1, 2, 3} Type Packet data(5) As Byte tail As Byte End Type Dim packets(2) As Packet\n"
        "Declare Function twice(number As Word) As Word\n"
        "Sub grow(ByRef n As Word, by As Byte)\nn = n + by\nEnd Sub\n"
        "Function twice(n As Word) As Word\ntwice = n * 2\nEnd Function\n"
        "Function sum(x As Long, y As Long) As Long\nsum = x + y\nEnd Function\n"
        "Function join(x As String, y As String) As String\njoin = x + \"-\" + y\nEnd Function\n"
        "Sub shift(ByRef values(3) As Word)\nDim i As Byte\nFor i = 0 To 1\nvalues(i) = values(i + 1)\nNext\nEnd Sub\n"
        "Function half(n As Real) As Real\nhalf = n / 2\nEnd Function\n"
        "Sub mark(ByRef it As P)\nit.x = 9\nEnd Sub\n",
        {
            {"grow(w, 3) print(w) grow(a(1), 10) print(a(1)) w = 2 grow(a(w), 1) print(a(2))", "8 12 4"},
            {"print(twice(twice(3))) print(twice(w) + twice(w + 1))", "12 22"},
            {"print(sum(l, 1)) print(sum(sum(l, l), sum(1, 2))) print(sum(w, twice(w)))", "7 15 15"},
            {"print(join(\"a\", join(\"b\", w)))", "a-b-5"},
            {"shift(a) print(a(0)) print(a(1)) print(a(2))", "2 3 3"},
            {"print(half(3)) print(half(half(w)))", "1.5 1.25"},
            {"mark(g) print(g.x)", "9"},
            {"Dim Ref r As Word\nr = Ref w r = 7 print(w) r = Ref a(2) r = r + 1 print(a(2))", "7 4"},
            {"Dim Ref r As Word = Ref bytes(1)\nprint(r) r = &h102 print(bytes(1)) print(bytes(2))", "770 2 1"},
            {"w = 1 Dim Ref r As Dword = Ref packets(w).data(w)\nr = 0 r = r - 1 print(packets(1).data(1)) "
             "print(packets(1).data(4)) print(packets(1).tail)",
             "255 255 0"},
            {"lamp.level = 3 lamp.level = lamp.level * 2 + 1 print(lamp.level) If Not (lamp.level = 7) Then print(0)",
             "7"},
            {"DoEvents print(1)", "1"},
        });
}

TEST(Programs, Pages) {
    ProgramMachine small(16, 16), large(24, 32);
    for (const Case& each : std::initializer_list<Case>{
             {"plain ~ text", "plain &#126; text"},
             {"<? write(\"1\") ?> and <? write(\"2\") ?>", "1 and 2"},
             {"a<? ?>b<? Dim i As Byte ?>c", "abc"},
             {"<? Dim i As Byte For i = 1 To 3 ?><li><? write(str(i)) ?></li><? Next ?>end",
              "<li>1</li><li>2</li><li>3</li>end"},
             {"x<? If 1 = 2 Then ?>no<? Else ?>yes<? End If ?>", "xyes"},
             {"<? Dim i As Byte For i = 1 To 2 Dim k(2) As Byte = {i} write(str(k(1))) k(1) = 5 Next ?>", "00"},
             // A one-line If ends with its block.
             {"<? Dim n As Byte = 7 ?><? If n > 10 Then write(\"!\") ?><? write(str(n)) ?>", "7"},
             {"<? If 1 = 1 Then write(\"a\") ?><? Else write(\"b\") ?><? write(\"c\") ?>", "ac"},
             {"<? If 1 = 2 Then write(\"a\") : write(\"b\") ?><? Else write(\"c\") ?>d", "cd"},
             {"<? If 1 = 1 Then ?>a<? If 1 = 2 Then write(\"b\") ?><? Else ?>c<? End If ?>d", "ad"},
             {"<? If 1 = 1 Then write(\"a\") Else ?>b<? End If ?>c", "ac"},
             {"<? Dim i As Byte ?>\n<? If 1 = 2 Then For i = 1 To 2 ?>a<? Next : write(\"b\") ?><? write(\"c\") ?>",
              "\nc"},
             // One that began behind a "?>" has the rest of the line.
             {"<? If 1 = 2 Then ?><? write(\"a\") ?><? write(\"b\") ?>c", "c"},
             {"<? #define A write(\"a\") ?><? write(\"b\") ?><? A ?>", "ba"},
             {"<? Dim i As Byte = 0 ?><? Do ?><? While i < 2 ?><? i = i + 1 ?>x<? Wend ?>y<? Loop Until i = 2 ?>",
              "xxy"},
             {"<li>a<? Dim i As Byte = 1 ' it's the first ?></li>\n<? ' no end\nwrite(\"b\") '?>", "<li>a</li>\nb"},
         }) {
        EXPECT_EQ(small.serve(each.statements), each.printed) << "16 bits: " << each.statements;
        EXPECT_EQ(large.serve(each.statements), each.printed) << "32 bits: " << each.statements;
    }
}
