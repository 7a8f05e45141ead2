#include "cevo/test/workbench.h"

using Headers = Workbench;

TEST(SeveralFiles, ShareWhatIsPublicAndNothingElse) {
    const struct {
        const char *first, *second, *printed;
    } cases[] = {
        {"extern int n; int more(int by); void start() { n = 1; write(more(2)); }",
         "int pad = 9, n; int more(int by) { return n + by; }", "3"},
        {"static int n = 1; static int f(int a) { x: return a + n; } int g(); void start() { write(f(1)); write(g()); "
         "}",
         "static int n = 5; static int f(int a) { x: return a * n; } int g() { return f(2); }", "2 10"},
        {"struct S; struct S* make(); int read(struct S*); void start() { struct S* p = make(); write(read(p)); }",
         "struct S { long a; int b; } s = {1, 2}; S* make() { return &s; } int read(S* p) { return p->b; }", "2"},
        {"void g(); void start() { struct L { char c; } l, *p; enum E { A } e; g(); }",
         "void g() { struct L { long c; } l, *p; enum E { A = 300 } e = A; write(e); }", "300"},
        {"struct S { int a; } s; void start() { }", "struct S { long a; } t;",
         "link size mismatch for 'S' in 'program.kc'"},
        {"static int n = 1; static int f() { return n; } void start() { extern int n; int f(); n += 5; write(f()); }",
         "int n = 70; int f() { return 80; }", "6"},
        {"static int f(); void start() { int f(); write(f()); } static int f() { extern int n; return n; }",
         "int n = 70; int f() { return 80; }", "70"},
        {"static int n; void start() { extern long n; }", "long n;",
         "program.kc(1) : error C1277: 'n': identifier redefinition\n"},
        {"int Twin; void start() { }", "int twin;", "address '?V:twin' is already defined in 'program.kc'"},
    };
    ProgramMachine small(16, 16, Language::c), large(24, 32, Language::c);
    for (const auto& [first, second, printed] : cases) {
        EXPECT_EQ(small.run(first, {second}), printed) << first;
        EXPECT_EQ(large.run(first, {second}), printed) << first;
    }
    EXPECT_THAT(small.run("void start() { start(); }"), testing::HasSubstr("ecurs"));
}

TEST(SeveralFiles, CDefinesAndUsesWhatABasicHeaderDeclares) {
    ProgramMachine machine(24, 32);
    machine.addFile("shared.kbh", "Type Pair\nn As Short\nname As String(4)\nEnd Type\nDeclare pairs(2) As Pair\n"
                                  "Declare count As Word\nDeclare Function InC(p As Pair) As Long\n"
                                  "Declare Sub InBasic(ByRef p As Pair)\n");
    EXPECT_EQ(machine.runMixed(
                  {{Language::basic, "Include \"shared.kbh\"\nDim pairs(2) As Pair\n"
                                     "Sub InBasic(ByRef p As Pair)\np.name = \"basic\"\nwrite(InC(p))\nEnd Sub\n"},
                   {Language::c, "#includeb \"shared.kbh\"\n"
                                 "void start() { pairs[count].n = 7; InBasic(pairs[1]); write(pairs[1].name); }"
                                 "unsigned count = 1; long InC(Pair p) { return p.n + count; }"}}),
              "8 basi");
}

TEST_F(Headers, EachSeesAllBeforeItAndTheCommandLine) {
    write("a.kbh", "#define FROM_A &h10\n#define GONE 1\nConst A = 1\n");
    write("b.kbh", "#if WANTED = 2\nConst B = A + FROM_A\n#endif\n#define FROM_B 3\n");
    write("c.kbh", "Const C = A + B + FROM_A + FROM_B\n");
    write("empty.kbh", "");
    write("d.kbs", "Dim x As Byte\n  #define FROM_D 5\nx = 1");
    ASSERT_EQ(
        compile("#undef GONE\n#includeb \"b.kbh\"\n#includeb \"empty.kbh\"\n#includeb <c.kbh>\n#includepp \"d.kbs\"\n"
                "char GONE, sizes[C + FROM_A + FROM_B + FROM_D + MASK];",
                {"-pa.kbh", "-dWANTED=2", "-dMASK=0x100"}),
        "0 ");
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_GlobalAllocSize), 1 + 37 + 16 + 3 + 5 + 256);
}

TEST_F(Headers, TakeTheMacrosOfCThatAreBasic) {
    const std::string sized =
        "#ifndef SLOTS\n#define SLOTS 2\n#endif\nConst LAST = SLOTS - 1\nDeclare slots(SLOTS) As Word\n";
    write("config.kbh", "#define SLOTS 8\n");
    write("guarded.kbh", "#ifndef GUARD\n#define GUARD\nConst Q = 3\n#endif\n");
    const struct {
        std::string header, source;
        int size; // of the array that is made of the header's constants
    } cases[] = {
        {sized, "#includepp \"config.kbh\"\n#includeb \"h.kbh\"\nchar a[LAST * 10 + SLOTS];", 78},
        {sized, "#define BASE 4\n#define SLOTS (BASE * 0x2)\n#includeb \"h.kbh\"\nchar a[LAST * 10 + SLOTS];", 78},
        {sized, "#includeb \"h.kbh\"\nchar a[LAST * 10 + SLOTS];", 12},
        {"#if SLOTS > 4\nConst MANY = 5\n#endif\n", "#define SLOTS 8\n#includeb \"h.kbh\"\nchar a[MANY];", 5},
        {"#ifdef MAX\nConst A = 4\n#endif\n", "#define MAX(a, b) a\n#includeb \"h.kbh\"\nchar a[A];", 4},
        {"#undef SLOTS\nConst A = 4\n", "#define SLOTS 1\n#includeb \"h.kbh\"\n#ifndef SLOTS\nchar a[A];\n#endif", 4},
        {"Declare x As READING\nConst A = SizeOf(READING)\n", "#define READING Dword\n#includeb \"h.kbh\"\nchar a[A];",
         4},
        // What a header declares or defines itself is never C's.
        {"#ifdef __KAVOR_C__\nConst A = 1\n#else\nConst A = 2\n#endif\n", "#includeb \"h.kbh\"\nchar a[A];", 2},
        {"Enum E\n OK = 3\n End Enum\nType T\n OK As Byte\nEnd Type\nDeclare Sub f(OK As Byte)\nConst A = OK\n",
         "#define OK 0\n#includeb \"h.kbh\"\nchar a[A + OK];", 3},
        {"Include \"guarded.kbh\"\nConst R = Q\n", "#includepp \"guarded.kbh\"\n#includeb \"h.kbh\"\nchar a[R];", 3},
        {"Const A = X\n", "#define X X\n#includeb \"a.kbh\"\n#includeb \"h.kbh\"\nchar a[A];", 6},
    };
    write("a.kbh", "Const X = 6\n");
    for (const auto& [header, source, size] : cases) {
        write("h.kbh", header);
        ASSERT_EQ(compile(source), "0 ") << source;
        EXPECT_EQ(com::get(*object(), &IMofaFile::get_GlobalAllocSize), size) << source;
    }
}

// BASIC finds its headers in the project's folder first, which is the current one, and C beside the file that asks.
TEST_F(Headers, AreTheSameForBothLanguages) {
    write("lib/lib.kbh", "Include \"config.kbh\"\n");
    write("lib/config.kbh", "Const A = 4\n");
    write("config.kbh", "Const A = 9\n");
    write("lib/lib.kh", "#includeb \"config.kbh\"\n");
    ASSERT_EQ(compile("#includeb \"lib/lib.kbh\"\nchar a[A];"), "0 ");
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_GlobalAllocSize), 9);
    ASSERT_EQ(compile("#include \"lib/lib.kh\"\nchar a[A];"), "0 ");
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_GlobalAllocSize), 4);
}
