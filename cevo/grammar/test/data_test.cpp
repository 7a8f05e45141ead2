#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

static const std::string offsets = "#define OFFSET(type, member) print((int)&((type*)0)->member)\n";

TEST(Data, StructuresArePackedUnlessAPragmaSaysOtherwise) {
    expectAllInC(offsets +
                     "struct Packed { char c; long l; int i; };\n"
                     "#pragma pack(4)\nstruct Wide { char c; long l; int i; }; struct __basic B { char c; long l; };\n"
                     "#pragma pack(2)\nstruct Even { char c; long l; char d; };\n#pragma pack(1)\n",
                 {
                     {"OFFSET(Packed, l); print(sizeof(Packed)); OFFSET(Wide, l); print(sizeof(Wide)); OFFSET(Even, "
                      "l); print(sizeof Even);",
                      "1 7 4 12 2 8"},
                     {"OFFSET(B, c); OFFSET(B, l); print(sizeof(B)); print(sizeof(struct { })); print(sizeof(struct "
                      "__basic { }));",
                      "2 3 7 1 2"},
                     {"struct A { union { int a; long b; }; char c; }; OFFSET(A, b); OFFSET(A, c); print(sizeof(union "
                      "{ char c[5]; int i; }));",
                      "0 4 5"},
                     {"print(sizeof(struct { int a : 3; int b : 5; int c : 9; })); print(sizeof(struct { char a : 1; "
                      "int i; char b : 1; }));",
                      "4 3"},
                     {"__basic int a[3]; int __basic b[2][3]; print(sizeof a); print(sizeof b); print(sizeof(signed "
                      "short) + sizeof(unsigned));",
                      "6 12 4"},
                 });
}

// As for (i = 0; i < sizeof t / sizeof t[0]; i++) wants it.
TEST(Data, SizeofCountsTheElementsOfArraysInBasicsLayout) {
    expectAllInC(
        "struct __basic Point { int x, y; }; __basic int t[5]; Point __basic p[4]; string<5> __basic s[3]; "
        "long __basic grid[3][2]; struct __basic Log { char n; int t[6]; Point at[2]; } log, __basic logs[2]; "
        "int count(int __basic (&r)[7]) { return sizeof r / sizeof r[0]; } int __basic seven[7]; "
        "int rest, after = 5;",
        {
            {"print(sizeof t / sizeof t[0]); print(sizeof t / sizeof(int)); print(sizeof(int __basic[5])); "
             "print(sizeof p / sizeof(Point)); print(sizeof s / sizeof s[0]); print(count(seven));",
             "5 5 10 4 3 7"},
            {"print(sizeof grid / sizeof grid[0]); print(sizeof grid[0] / sizeof grid[0][0]); print(sizeof "
             "log.t / sizeof log.t[0]); print(sizeof logs[1].at / sizeof logs[1].at[0]); print(sizeof logs / "
             "sizeof logs[0]);",
             "3 2 6 2 2"},
            {"print(sizeof(Point)); print(sizeof log); char room[sizeof t]; print(sizeof room);", "6 27 10"},
            {"int i; for (i = 0; i < sizeof t / sizeof t[0]; i++) t[i] = 7; print(t[4]); print(after);", "7 5"},
        });
}

TEST(Data, MembersAndBitFields) {
    expectAllInC(
        "struct Bits { int a : 3; unsigned b : 5; unsigned c : 9; bool d : 1; } bits, *p = &bits; "
        "union Word { unsigned whole; struct { unsigned char low, high; } half; unsigned nibble : 4; } word; "
        "struct Outer { char tag; struct Inner { string<4> name; int t[2]; } in[2]; } outer; int i = 1;",
        {
            {"bits.a = 5; bits.b = 31; bits.c = 300; bits.d = 1; bits.b -= 2; p->c++; print(bits.a); print(p->b); "
             "print(bits.c); print(bits.d);",
             "-3 29 301 1"},
            {"word.whole = 0x1234; print(word.half.low); print(word.half.high); word.nibble = 15; print(word.whole);",
             "52 18 4671"},
            {"outer.in[i].name = \"abcdef\"; outer.in[i].t[i] = 7; Inner copy = outer.in[1]; write(copy.name); "
             "print(copy.t[1]);",
             "abcd 7"},
            {"struct __basic B { int n; string<3> s; long t[2]; } a, b[2]; a.n = 1; a.s = \"xyzw\"; a.t[i] = 5; b[i] = "
             "a; write(b[1].s); print(b[1].t[1]);",
             "xyz 5"},
        });
}

TEST(Data, EnumerationsGrowWithTheirMembers) {
    expectAllInC("enum Small { A, B = 5, C, }; enum Signed { M = -2, N, BIG = 200 }; enum Large { L = 70000 }; "
                 "enum Huge { ONE = 1, H = 4000000000, TOP = 0xFFFFFFFF }; typedef enum { X = C * 2 } Named;",
                 {
                     {"print(A); print(C); print(N); print(X); print(L); printUnsigned(H); print(TOP > 0);",
                      "0 6 -1 12 70000 4000000000 1"},
                     {"print(sizeof(Small)); print(sizeof(enum Signed)); print(sizeof(Large)); print(sizeof(Huge)); "
                      "print(sizeof BIG);",
                      "1 2 4 4 1"},
                     {"Signed s = M; print(s); s = BIG; print(s + 1); enum Huge h = H; print(h > ONE); Named n = X; "
                      "n++; print(n);",
                      "-2 201 1 13"},
                     {"Signed s = M; Signed* p = &s; *p = BIG; print(s);", "200"},
                 });
}

TEST(Data, GlobalsAreInitialisedInTheirOrder) {
    expectAllInC("int a=5, b=7, c=1, d=2; int x = (a+b) - (c+d); int z; extern int e; "
                 "int twice(int n) { return n * 2; } int e = twice(x), f = a < b ? 5 : 6; static long g = e && f; "
                 "string s = \"n\" + stri(a); float r = 1; int* p = &b;",
                 {
                     {"print(a); print(b); print(c); print(d); print(x); print(z);", "5 7 1 2 9 0"},
                     {"print(e); print(f); print(g); write(s); printReal(r); print(*p);", "18 5 1 n5 1 7"},
                     {"extern int b; b++; print(*p);", "8"},
                 });
}

TEST(Data, InitialisersInBraces) {
    expectAllInC(
        "#define ALL(t) for (int i = 0; i < sizeof t / sizeof t[0]; i++) print(t[i])\n"
        "void soil() { char dirt[80]; for (int i = 0; i < 80; i++) dirt[i] = 99; }\n"
        "void clean() { char a[4] = \"x\"; int b[3] = {1}; ALL(a); ALL(b); }",
        {
            {"int t[] = {1, -2, 3.9,}; ALL(t); char one[] = {5}; ALL(one); char two[2] = {300, 2}; ALL(two);",
             "1 -2 3 5 44 2"},
            {"int m[2][2] = {{1, 2}, {3}}; ALL(m[1]); long n[][2] = {{1}, {}, {70000, 2}}; print(sizeof n); ALL(n[2]);",
             "3 0 24 70000 2"},
            {"char a[] = \"ab\"; unsigned char b[] = \"\\xFF\"; char c[2] = \"abc\"; ALL(a); ALL(b); ALL(c);",
             "97 98 0 255 0 97 98"},
            {"soil(); clean();", "120 0 0 0 1 0 0"},
            {"char names[][3] = {\"a\", \"abc\"}; ALL(names[0]); ALL(names[1]);", "97 0 0 97 98 99"},
            {"struct { int a : 3; int b : 5; int c : 8; float f; int* p; } s = {-1, 9, 100, 2, 0}; print(s.a); "
             "print(s.b); print(s.c); printReal(s.f); print(!s.p);",
             "-1 9 100 2 1"},
            {"struct { string<3> a, b, c; int n; } s = {\"abcdef\", \"x\"}; write(s.a); s.b += \"yzw\"; write(s.b); "
             "s.c = \"long\"; write(s.c); print(s.n);",
             "abc xyz lon 0"},
            {"string<9> t[] = {\"a\", \"b\" + \"c\"}; t[0] += t[1]; write(t[0]); union { int i; char c; } u = {258}; "
             "print(u.c);",
             "abc 2"},
            {"for (int k = 0; k < 2; k++) { static int t[2] = {1, 2}; static string s; s += \"s\"; write(s); "
             "print(t[0]++); }",
             "s 1 ss 2"},
        });
}

// BASIC finds the elements by the headers.
TEST(Data, InitialisersKeepTheHeadersOfBasicArrays) {
    const std::string basic =
        "Declare grid(2, 3) As Short\nDeclare names(2) As String(3)\n"
        "Public Sub show(ByRef row(3) As Short, i As Byte)\nwrite(stri(row(i)))\nEnd Sub\n"
        "Sub start()\nDim i As Byte\ni = 1\nwrite(stri(grid(i, i)))\nwrite(stri(grid(0, i + 1)))\n"
        "names(i) = \"long\"\nwrite(names(0) + names(i))\nEnd Sub\n";
    const std::string c = "__basic int grid[2][3] = {{1, 2, 3}, {4, 5}}; string<3> __basic names[2] = {\"a\"};"
                          "void show(int __basic (&row)[3], unsigned char i);"
                          "void tick() { __basic int t[] = {7, 8, 9}; show(t, 2);"
                          "  struct { char c; __basic int row[3]; } s = {1}; s.row[1] = 6; show(s.row, 1); }";
    for (const auto& [code, data] : {std::pair(16, 16), {24, 32}}) {
        ProgramMachine machine(code, data);
        ASSERT_EQ(machine.runMixed({{Language::c, c}, {Language::basic, basic}}), "5 3 alon");
        EXPECT_EQ(machine.call("tick"), "9 6");
    }
}
