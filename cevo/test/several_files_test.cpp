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
        {"struct S { int a; } s; void start() { }", "struct S { long a; } t;", "link size mismatch for 'S'"},
        {"static int n = 1; static int f() { return n; } void start() { extern int n; int f(); n += 5; write(f()); }",
         "int n = 70; int f() { return 80; }", "6"},
        {"static int f(); void start() { int f(); write(f()); } static int f() { extern int n; return n; }",
         "int n = 70; int f() { return 80; }", "70"},
        {"static int n; void start() { extern long n; }", "long n;",
         "program.kc(1) : error C1277: 'n': identifier redefinition\n"},
        {"int Twin; void start() { }", "int twin;", "address '?V:twin' is already defined"},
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
