// Programs that lean on the code generator's economies: registers, shared room, merged instructions, dropped blocks.

#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

TEST(GeneratedCode, KeepsAResultThatIsStillInItsRegister) {
    expectAllInC("int a = 5, b = 7, i = 1; int v[3] = {10, 20, 30}; int seven() { return 7; }",
                 {
                     {"float f = a + b; printReal(f);", "12"},
                     {"int* p = &v[2]; print(*(p - i)); print(*(p - (i + i)));", "20 10"},
                     {"print((a + b) + seven()); print((a + b) * (seven() - i));", "19 72"},
                     {"print((a + b) + (i ? 100 : 200)); print((a - b) + (a < b));", "112 -1"},
                     {"int* p = v; print(a - *p); print(a - p[i]); print(a - v[i + i]);", "-5 -15 -25"},
                     {"v[i] += v[i + 1]; v[i]++; print(v[1]);", "51"},
                     {"long l = a - b; print(l); print(100000 + (a + b));", "-2 100012"},
                 });
}

TEST(GeneratedCode, ReloadsWhatHasChanged) {
    expectAllInC("union U { long l; int i; unsigned char b[4]; }; void both(long& r, long& s) { long x = 9 - r; s = 2; "
                 "print(x); print(9 - r); }",
                 {
                     {"int x = 9, a = 1, y, z; y = x - a; a = 5; z = x - a; print(y); print(z);", "8 4"},
                     {"long x = 9, a = 1, y, z; y = x - a; a = 5; z = x - a; print(y); print(z);", "8 4"},
                     {"long n = 1; both(n, n);", "8 7"},
                     {"U u; u.l = 0; u.b[1] = u.i = 1; print(u.i);", "257"},
                     {"int i; float f; i = 1; f = 1.0; printReal(f); f = 2.0; i = 2; print(i);", "1 2"},
                 });
}

TEST(GeneratedCode, JumpsWhereItsConditionsSay) {
    expectAllInC("int n; void mixed(int a, int b, int c) { if (!(a || b) && c) print(1); else print(0); }\n"
                 "int late() { goto b; a: n++; goto c; b: goto a; c: return n; }\n"
                 "int less(int c, int a, int b) { if (c) return a < b; return 7; }\n"
                 "int both(int a, int b) { if (a > 5) return a && b; return !a; }",
                 {
                     {"int a = 3, b = 0; do { a--; n++; } while (a || b); print(n);", "3"},
                     {"mixed(0, 0, 1); mixed(1, 0, 1); mixed(0, 1, 1); mixed(0, 0, 0);", "1 0 0 0"},
                     {"print(late());", "1"},
                     {"print(less(1, 2, 3)); print(less(1, 3, 2)); print(less(0, 2, 3));", "1 0 7"},
                     {"print(both(6, 1)); print(both(6, 0)); print(both(0, 0));", "1 0 1"},
                     {"if (0.5) print(1); if (!0.5) print(2); if (0.0) print(3); while (-0.0) print(4);", "1"},
                     {"if (!n && \"why\") print(1); print(!\"a\"); print(\"\" || n);", "1 0 1"},
                     {"for (int i = 0; i < 2 || n; i += n ? 5 : 1) print(i);", "0 1"},
                 });
}

TEST(GeneratedCode, InitialisersMayJump) {
    expectAllInC("int a = 1, b = 2; int x = a < b ? 5 : 6; int y = a > b || a == 1;", {{"print(x); print(y);", "5 1"}});
}

TEST(GeneratedCode, MergesNeitherLoseNorSpoilAValue) {
    expectAllInC(
        "struct S { float f; string<9> name; }; S s; void lead(string& r, string& t) { r = \"a\" + t; }",
        {
            {"long l = 3; float x; x = s.f = l; printReal(x); printReal(s.f);", "3 3"},
            {"s.name = \"b\"; s.name = \"a\" + s.name; write(s.name);", "ab"},
            {"string t = \"b\"; t = \"a\" + t + t; write(t); t = t + \"c\" + t; write(t);", "abb abbcabb"},
            {"string t = \"b\"; lead(t, t); write(t);", "ab"},
            {"S* p = &s; s.name = \"b\"; s.name = \"a\" + p->name; p->name = \"c\" + s.name; write(s.name);", "cab"},
            {"string t, u = \"x\"; t = s.name = u + \"y\"; write(t); write(s.name);", "xy xy"},
        });
}

TEST(GeneratedCode, StringsTakeAnyWay) {
    expectAllInC(
        "string r; void keep(string& s) { r = s; } void both(string& s, string<3> t) { r = s + t; } "
        "string name = \"x\"; property title { string get(); void set(string s); } "
        "string get() { return name; } void set(string s) { name = s; } char k[3] = {'x', 'y', 'z'};",
        {
            {"lamp.name = \"lamp\"; keep(lamp.name); write(r); keep(title); write(r);", "lamp x"},
            {"lamp.name = \"lamp\"; both(title, lamp.name); write(r); both(lamp.name, title); write(r);", "xlam lampx"},
            {"name = \"<\" + title; write(name); name = \"(\" + title + title; write(name); title += \"!\"; "
             "write(name);",
             "<x (<x<x (<x<x!"},
            {"string* p = &name; *p = \"<\" + title; write(name); string s = \"<\" + title; write(s);", "<x <<x"},
            {"write(\"<\" + k + \">\"); write(k + k); string s = k + \"!\"; write(s); print(sizeof(k + \"ab\"));",
             "<xyz> xyzxyz xyz! 7"},
        });
    const std::string basic = "Public Sub show(ByRef s As String)\nwrite(s)\nEnd Sub\n";
    const std::string c = "void show(string& s); void start() { lamp.name = \"lamp\"; show(lamp.name); }";
    EXPECT_EQ(ProgramMachine(16, 16).runMixed({{Language::c, c}, {Language::basic, basic}}), "lamp");
}

TEST(GeneratedCode, ABasicFunctionDoesNotSeeItsOwnResult) {
    const std::string basic =
        "Public Dim total As Word\n"
        "Public Function more() As Word\nmore = 1\nmore = more + total\nEnd Function\n"
        "Public Function plus(ByRef n As Word) As Word\nplus = 1\nplus = plus + n\nEnd Function\n";
    const std::string c = "extern unsigned total; unsigned more(); unsigned plus(unsigned& n);\n"
                          "void start() { total = 10; total = more(); write(total);\n"
                          "unsigned n = 20; n = plus(n); write(n); unsigned* p = &n; n = plus(*p); write(n); }";
    EXPECT_EQ(ProgramMachine(16, 16).runMixed({{Language::c, c}, {Language::basic, basic}}), "11 21 22");

    const std::string texts = "Public Function rows(n As Byte) As String\nWhile n > 0\nrows = rows + \"-\" n = n - 1\n"
                              "Wend\nEnd Function\n"
                              "Public Function padded(n As Byte) As String(8)\npadded = \"00000\" + str(n)\n"
                              "If padded = \"0000042\" Then padded = \"id42\"\nEnd Function\n";
    const std::string line =
        "string rows(unsigned char n); string<8> padded(unsigned char n);\n"
        "void start() { string line; for (int i = 0; i < 2; i++) { line = rows(2); write(line); }\n"
        "string<4> id = padded(42); write(id); write(rows(1) + rows(2)); }";
    EXPECT_EQ(ProgramMachine(16, 16).runMixed({{Language::c, line}, {Language::basic, texts}}), "-- -- id42 ---");
}

TEST(GeneratedCode, WhatAFunctionWritesReachesAVariableOfAnotherType) {
    expectAllInC(
        "enum Mode { OFF, SLOW, FAST }; struct S { int low : 4; int bits : 4; Mode mode; } s; int v[2] = {1, 2}, "
        "wide;\n"
        "void add(long& n) { n += 2; } void next(unsigned char& c) { c++; } void twice(float& f) { f *= 2; }\n"
        "void end(string<3>& t) { t = t + \"!\"; } int sum(long& a, long& b) { a++; return a + b; }\n"
        "void litter() { unsigned n = 0x1200; wide = n; } void zero(unsigned char& c) { c = 0; }\n"
        "void look() { unsigned n; zero(n); print(n); }\n"
        "void clear(unsigned char (&first)[2]) { first[1] = 0; } bool isLow(unsigned char& c) { return c < 50; } void "
        "widen(unsigned char& c) { wide = 500 + (c == 0); } void count(int (&all)[3]) { for (int i = 0; i < 3; i++) "
        "all[i]++; }",
        {
            {"int i = 5, k = 1; add(i); add(v[k]); twice(i); print(i); print(v[1]);", "14 4"},
            {"s.low = 1; s.bits = 2; next(s.bits); S* p = &s; p->mode = OFF; add(p->mode); print(s.low); "
             "print(s.bits); "
             "print(s.mode);",
             "1 3 2"},
            {"int i = 300; if (isLow(i)) print(i); next(i); print(i); wide = 3; widen(wide); print(wide);",
             "300 45 500"},
            {"int i = 5; print(sum(i, v[1]) + i); i = sum(i, i); print(i);", "14 13"},
            {"char a[4] = {'a', 'b', 'c', 'd'}; end(a); write(a); char b[2] = {'a', 'b'}; end(b); write(b);",
             "abcd ab"},
            {"litter(); look();", "0"},
            {"char row[3] = {'a', 'b', 'c'}; clear(row); print(row[1]); print(row[2]);", "0 99"},
            {"count(v); print(v[0]); print(v[1]); print(wide);", "2 3 0"}, // shorter than the parameter
            {"string t = \"41\"; next(t); write(t); for (int i = 0; i < 5; add(i)) print(i);", "42 0 2 4"},
            {"lamp.level = 7; add(lamp.level); int n = 7; end(n); print(lamp.level); print(n);", "7 7"}, // stay copies
        });
    const std::string basic = "Public Sub now(ByRef day As Word, ByRef second As Byte)\nday = 1 second = 2\nEnd Sub\n";
    const std::string c =
        "void now(unsigned& day, unsigned char& second);\n"
        "void start() { unsigned day, second; now(day, second); write(str(day)); write(str(second)); }";
    EXPECT_EQ(ProgramMachine(16, 16).runMixed({{Language::c, c}, {Language::basic, basic}}), "1 2");
}

TEST(GeneratedCode, ATextThatIsNoVariableHasRoomToGrowBehindAReference) {
    expectAllInC(
        "void either(string<3>& s, int i) { write(i ? s : \"no\"); } string<6> pad(string<4>& s) { for (int n = 0; n < "
        "2; n++) s = \"0\" + s; return s; }\n"
        "void frame(string<5>& s = \"x\") { s = \"[\" + s + \"]\"; write(s); } string<2> two() { return \"ab\"; }\n"
        "struct S { string<2> name; }; S make() { S s; s.name = \"cd\"; return s; }\n"
        "property title { string get(); void set(string<5>& s); } string get() { return \"\"; } void set(string<5>& s) "
        "{ frame(s); }",
        {
            {"write(pad(\"42\")); write(pad(str(7)));", "0042 007"},
            {"string<2> s = \"s\"; frame(\"abc\"); frame(s + s); frame(two()); frame(); frame(make().name);",
             "[abc] [ss] [ab] [x] [cd]"},
            {"title = \"gh\"; frame(\"0123456789\"); string t = \"98765432\"; frame(t); either(t, 1);",
             "[gh] [012345678 [98765432] [98765432]"},
        });
}

TEST(GeneratedCode, AnOperandThatChangesNothingStillGivesACopy) {
    expectAllInC(
        "void up(int& n) { n++; }",
        {
            {"int x = 5; up(x + 0); up(0 + x); up(x * 1); up(x / 1); up(x | 0); up(x ^ 0); up(+x); print(x);", "5"},
            {"int x = 5, *p = &x; int* q = p + 0; up(*(p + 0)); print(x + 0 + *q); *&(x * 1) = 9; print(x);", "12 6"},
            {"long x = 70000; print((x + 0) * 2); print(x * 1 - x / 1); if (x | 0) print(1);", "140000 0 1"},
        });
}

TEST(GeneratedCode, BitFieldsLeaveTheirNeighboursAlone) {
    expectAllInC("struct S { int low : 4; int bits : 4; int high : 8; }; S s; int three() { return 3; }\n"
                 "int twice(int& n) { return n + n; }\n"
                 "void show() { print(s.low); print(s.bits); print(s.high); } void fill() { s.low = 1; s.high = 2; }",
                 {
                     {"fill(); s.bits = three(); show();", "1 3 2"},
                     {"fill(); S* p = &s; p->bits = three(); show();", "1 3 2"},
                     {"fill(); float f = 5.5; s.bits = f; show();", "1 5 2"},
                     {"fill(); string t = \"6\"; s.bits = t; show();", "1 6 2"},
                     {"fill(); s.bits = -2; print(twice(s.bits)); print(100000 + s.bits);", "-4 99998"},
                 });
}

TEST(GeneratedCode, ATemporaryIsConstructedAndLivesAsLongAsItIsNeeded) {
    expectAllInC(
        "struct P { int x; int v[2]; string<5> name; }; int a = 3, b = 4, i = 1; string<5> s = \"ab\", t = \"cd\";\n"
        "P f() { P p; p.x = 50; p.v[0] = 60; p.v[1] = 70; p.name = \"pq\"; return p; }\n"
        "int sum(char* p, int n) { return p[0] + p[3] + n; } char* second(char* p) { return p + 1; }\n"
        "struct Tiny { string<2> s; }; Tiny tiny() { Tiny x; x.s = \"ok\"; return x; }",
        {
            {"print(f().x - a * b); print(f().v[i] - a * b - a * a); print(f().name[i] + a * b);", "38 49 125"},
            {"write(f().name + s); write(s + f().name);", "pqab abpq"},
            {"print(sum(s + t, 0)); print(sum(s + t, a * b + a * a)); print(sum((char*)(s + t), a * b + a * a));",
             "197 218 218"},
            {"char* p = s + t; write(t + s); print(p[0]);", "cdab 97"},
            {"print(*second(s + t) + (a * b + a * a));", "119"},
            {"for (int k = 0; k < 2; k++) write(k ? s : t + t);", "cdcd ab"},
            {"char v[5] = \"vwxyz\"; write(i ? v : \"no\"); write(i ? \"no\" : v);", "vwxyz no"},
            {"Tiny x, y; x.s = \"no\"; y = i ? tiny() : x; write(y.s); y = i ? x : tiny(); write(y.s);", "ok no"},
        });
}

TEST(GeneratedCode, WhatACopyPointsToIsNoCopy) {
    expectAllInC("struct S { int n; int* to; int v[2]; } s; S* self() { return &s; }\n"
                 "struct Link { S* to; int* n; }; Link link() { Link x; x.to = &s; x.n = s.v; return x; }",
                 {
                     {"self()->n = 1; self()->n++; (*self()).v[1] = 3; self()[0].v[0] = 4; print(s.n); print(s.v[0]); "
                      "print(s.v[1]);",
                      "2 4 3"},
                     {"link().to->n = 5; link().to->v[1] = 6; *link().n = 7; link().n[1]++; (*link().to).n++; "
                      "print(s.n); print(s.v[0]); print(s.v[1]);",
                      "6 7 7"},
                     {"*&link().to->n = 8; (s.n ? link() : link()).to->v[0] += 2; print(s.n); print(s.v[0]);", "8 2"},
                 });
}

TEST(GeneratedCode, CallsPassEveryKindOfArgument) {
    expectAllInC(
        "struct P { long x; string<4> name; }; int digits(char a, int b, long c) { return a * 100 + b * 10 + c; }\n"
        "void swap(int& a, int& b) { int t = a; a = b; b = t; }\n"
        "string<8> twice(string<3> s) { s = s + \"!\"; return s + s; } string<2> two() { return \"abc\"; }\n"
        "P moved(P p, float by) { p.x += by; p.name = p.name + \"+\"; return p; }",
        {
            {"float f = 2.5; print(digits(1, f, digits(0, 0, 3)));", "123"},
            {"int a = 1, v[2] = {2, 3}; swap(a, v[a]); swap(v[0], 9); print(a); print(v[0]); print(v[1]);", "3 9 1"},
            {"string s = \"ab\"; write(twice(s)); write(s); write(twice(\"abcd\")); write(twice(s[0] - 90));",
             "ab!ab! ab abcabc 7!7!"},
            {"string s = two(); write(s); string<1> t = two(); write(t);", "ab a"},
            {"P p; p.x = 1; p.name = \"p\"; P q = moved(moved(p, 1), 2); print(q.x); write(q.name); write(p.name);",
             "4 p++ p"},
            {"lamp.level = 2; lamp.level += 3; print(digits(1, lamp.level, lamp.level)); write(lamp.level);", "155 5"},
        });
}

TEST(GeneratedCode, ArgumentsOfSystemCallsDontOverwriteEachOther) {
    expectAllInC("float f = 2.5; string s = \"ab\";",
                 {
                     {"repeat(s, f);", "abab"},
                     {"repeat(\"too long\", 1);", "too lo"},
                     {"lamp.level = 3; repeat(f, lamp.level);", "2.52.52.5"},
                     {"caption(1, f, \"x\", s + s, f + 1);", "1,2,x,abab,3"},
                     {"caption(f, 7, s, \"yz\", 9); caption(1, 2, s[0], f, 4);", "2,7,ab,yz,9 1,2,97,2.5,4"},
                 });
}

TEST(GeneratedCode, AJumpTableReachesEachCaseTheDefaultAndTheEnd) {
    expectAllInC(
        "void with(int n) { switch (n) { case 300: print(1); default: print(2); break; case -1: print(3); case 0: "
        "print(4); } }\n"
        "void without(int n) { switch (n + 1) { case 1: print(1); break; case 2: return; } print(9); }\n"
        "void first(char n) { switch (n) { default: print(0); break; case -5: print(5); } }",
        {
            {"with(300); with(-1); with(0); with(7);", "1 2 3 4 4 2"},
            {"without(0); without(1); without(2);", "1 9 9"},
            {"first(-5); first(5);", "5 0"},
            {"int n = 1; switch (n) { } print(n);", "1"},
            {"int n = 1; goto in; switch (n) { case 1: print(1); case 2: in: print(2); }", "2"},
            {"int n = 2; switch (n) { again: print(0); case 1: print(1); break; case 2: goto again; }", "0 1"},
        });
}

TEST(GeneratedCode, ConstantsGetAPlaceWhereOneIsNeeded) {
    expectAllInC("struct S { long a; int m; }; int n = 11;",
                 {
                     {"print(\"0123456789ABCDEF\"[n]); print(\"0123\"[n - 10] + \"AB\"[1]);", "66 115"},
                     {"print((long)&((struct S*)0)->m); print((long)((int*)100 + n)); print((long)&((int*)100)[2]);",
                      "4 122 104"},
                     {"*(char*)10 = 42; int x = *(char*)10, y = ((char*)8)[n - 9]; print(x); print(y);", "42 42"},
                 });
}

TEST(GeneratedCode, CopiesAndPointersKeepToTheirBounds) {
    expectAllInC(
        "struct S { char a[3]; char guard; char b[9]; }; long v[4] = {1, 2, 3, 4}; int i = 2;",
        {
            {"S s; s.guard = 7; s.b[2] = 8; s.a = \"x\"; s.b = \"x\"; print(s.a[0]); print(s.guard); print(s.b[2]);",
             "120 7 8"},
            {"print(*(v + i)); long *p = v + 3, *q = p - 1; print(q - p); print(p[-i]);", "3 -1 2"},
            {"i = 5; printReal(i * 1.0 / 2); int a = 300, b = 400; print(a * 1L * b);", "2.5 120000"},
            {"print(100 - 200); print(-1 < 200); print(-6 % 200); printUnsigned(~0x80000000UL);",
             "-100 1 -6 2147483647"},
        });
}

TEST(GeneratedCode, TheSystemFindsTextsAndRowsOfPassedArrays) {
    expectAllInC(
        "string<5> __basic names[3]; int __basic table[2][3]; int i = 1; int one() { return 1; }\n"
        "string<9> joined(string a, string b) { return a + b; }\n"
        "void fill(string<5> __basic (&a)[3], int __basic (&m)[2][3]) {\n"
        "    a[0] = \"x\"; a[i] = a[i - 1] + a[0]; a[one() + i] = joined(a[i], a[i - one()]); a[2L][0] = 'y';\n"
        "    m[i][i + 1] = 7; m[0][m[1][2] - 5] = m[i][one() * 2] * 3 + m[i][i + i]; m[i - 1][0]--; }\n"
        "void copy(string<5> __basic (&a)[3]) { string<5> __basic own[3]; own = a; own[0] = \"own\"; a = own; }",
        {
            {"fill(names, table); write(names[1] + names[2]);", "xxyxx"},
            {"fill(names, table); print(table[0][2]); print(table[0][0]); print(table[1][2]);", "28 -1 7"},
            {"fill(names, table); copy(names); write(names[0] + names[1]);", "ownxx"},
        });
}

TEST(GeneratedCode, BasicFindsItsWayInArraysAndStructuresThatCHasMade) {
    const std::string header = "Type entry\nid As Word\nname As String(5)\nmarks(3) As Byte\nEnd Type\n"
                               "Declare Sub show(ByRef e As entry, i As Word)\n"
                               "Declare Function made() As entry\n";
    const std::string basic = "Include \"entry.kbh\"\n"
                              "Public Sub show(ByRef e As entry, i As Word)\nDim copy As entry\ncopy = e\n"
                              "write(copy.name)\nwrite(str(e.marks(i)))\nEnd Sub\n"
                              "Public Function made() As entry\nDim i As Word = 1\nmade.name = \"new\"\n"
                              "made.marks(i) = 3\nEnd Function\n";
    const std::string c =
        "#includeb \"entry.kbh\"\nentry kept;\n"
        "void start() { entry all[2]; all[1].name = \"local\"; all[1].marks[2] = 9; show(all[1], 2);\n"
        "kept.name = \"global\"; kept.marks[0] = 7; show(kept, 0); show(made(), 1); }";
    for (const int dataBits : {16, 32}) {
        ProgramMachine machine(dataBits == 16 ? 16 : 24, dataBits);
        machine.addFile("entry.kbh", header);
        EXPECT_EQ(machine.runMixed({{Language::c, c}, {Language::basic, basic}}), "local 9 globa 7 new 3");
    }
}
