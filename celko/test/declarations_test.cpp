#include "celko/test/parsing.h"

namespace {

void expectAll(std::initializer_list<Case> cases) {
    for (const Case& one : cases)
        EXPECT_EQ(Parsing().parse(one.text).outcome(), one.outcome) << one.text;
}

std::vector<Ref<IKvDecl>> declsOf(const Ref<IKvSrcItem>& item) {
    return itemsOf(com::get(*item, &IKvSrcItem::get_DeclList));
}

// "declared 0:7, defined 1:7"
std::string historyOf(const Ref<IKvSrcItem>& item) {
    Words words;
    for (const Ref<IKvDecl>& decl : declsOf(item)) {
        EXPECT_EQ(com::get(*decl, &IKvDecl::get_Language), EKvLang_C);
        const Ref<IKvSrcPos> place = com::get(*decl, &IKvDecl::get_SrcPos);
        words.push_back(text::format("%s %d:%d",
                                     com::get(*decl, &IKvDecl::get_Kind) == EKvDecl_Definition ? "defined" : "declared",
                                     com::get(*place, &IKvSrcPos::get_Line), com::get(*place, &IKvSrcPos::get_Col)));
    }
    return join(words, ", ");
}

TEST(Declarations, HaveTheirTypes) {
    expectAll({
        {"", ""},
        {"int x, *p, a[3];;", "int x; int* p; int a[3];"},
        {"signed a; unsigned b; signed char c; unsigned short d; long e; unsigned long f; bool g; float h; void* i;",
         "int a; unsigned int b; char c; unsigned int d; long e; unsigned long f; bool g; float h; void* i;"},
        {"typedef unsigned char BYTE; BYTE static b;", "typedef unsigned char BYTE; unsigned char b;"},
        {"int a[__KAVOR_C__], r[__KAVOR_C_REVISION__];", "int a[1284]; int r[50];"},
        {"string s; string<16> t; string<2 * (4 - 1)> u; string<4 v;", "string s; string <16> t; string <6> u;"},
        {"int (*fp)(int);", "int (int)* fp;"},
        {"int *a[2][3], (*p)[3], *&r;", "int* a[2][3]; int[3]* p; int*& r;"},
        {"void f(void), g(int a[4], char = 3), h();", "void f(); void g(int* a, char); void h();"},
        {"int (*f(char c))(long l);", "int (long)* f(char c);"},
        {"typedef int F(long); F f;", "typedef int (long) F; int f(long);"},
        {"int __syscall((1) + 2, \"x\" +) f();", "int __syscall f();"},
        {"int a[] = {1, 2, 3,}, b[][2] = {{1}, {2, 3,}}; char s[] = \"a\\n\" \"b\";",
         "int a[3]; int b[2][2]; char s[4];"},
        {"struct S { struct T { int i; } t; enum { A = 2 } e; }; T u[A];",
         "struct S; struct T; enum <unnamed>; A = 2 struct T u[2];"},
    });
}

TEST(Declarations, ThatFailAreMarkedOrPassedOverAndTheNextOneCounts) {
    expectAll({
        {"int a;\nWORD w;\nint b = zz + 1;\nint c\nint d;\n", "int a; int w; int b; int c; int d; ! 1:0+4 2:8+2 4:0+3"},
        {"WORD f(const int a, W* b) { b = a; }\ng() { int c; }\nint d;",
         "int f(int a, int* b); int d; ! 0:0+4 0:7+5 0:20+1 1:0+1"},
        {"const W a = 1;\nstruct S { int b;\nvoid f() {\nvoid g() {}",
         "int a; struct S; void f(); void g(); ! 0:0+5 0:6+1"},
        {"struct S { int a;; zz; int b } s;\nenum E { A B, C } e;",
         "struct S; struct S s; enum E; A = 0 B = 1 C = 2 enum E e; ! 0:19+2 0:29+1 1:11+1"},
        {"int a;\nvoid f() { a =\nint b;\nb = 1; }", "int a; void f();"},
        {"long int a;", "int a;"},
        {"void f(int, ...); int b;", "int b;"},
        {"int a[0]; int b[-1]; int c[2][]; int d[1 / 0]; int e[1.5]; int f;", "int f;"},
        {"int a[zz]; int b[zz - 1];", "int a[]; int b[]; ! 0:6+2 0:17+2"},
        {"int S; struct S *p; enum E { A }; union E u; int b;", "int S; enum E; A = 0 int b; ! 0:17+1 0:42+1"},
        {"enum E { A,\nint x;", "enum E; A = 0 int x; ! 1:0+3"},
        {"int a[1] = {1, 2}; int b;", "int a[1]; int b;"},
        {"int a;\n#error stop\nint b;", "int a; ! 1:0+11"},
        {"int a = \"open", "int a; ! 0:8+5"},
        {"void f() { g(\"open", "void f(); ! 0:11+1 0:13+5"},
        {"#line\nint a;", "int a; ! 1:0+3"},
        {"enum { A, B = 0, A = 0, B }; enum T { T };",
         "enum <unnamed>; A = 0 B = 0 A = 0 B = 1 enum T; T = 0 ! 0:24+1"},
        {"struct { int a; union { int b; }; long a, b; };", "struct <unnamed>; union <unnamed>; ! 0:39+1 0:42+1"},
        {"int f(int a, int a);", "int f(int a, int a); ! 0:17+1"},
        {"#line 20:5\nWORD", " ! 19:4+4"},
    });
}

TEST(Declarations, OfConstantsHaveTheCompilersNumbers) {
    EXPECT_EQ(Parsing().parse("enum N { A = 0x1F, B = 101b, C = 1Fh, D = 017, F = 09, G };").outcome(),
              "enum N; A = 31 B = 5 C = 31 D = 15 F = 9 G = 10");
    const std::string before = "struct S { char c; long l; int b : 3; } s, *p; long n; char c; int f();\n"
                               "property o::level { long __syscall(1) get(); }\n";
    for (const Case& one : std::initializer_list<Case>{
             {"-1", "-1"},
             {"2 + 3 * 4 - (10 >> 1) % 3", "12"},
             {"1 | 6 ^ 3 & 2", "5"},
             {"(1 < 2) + (2 == 3) + 'a'", "98"},
             {"(char)300", "44"},
             {"0.5 ? 1 : n", "1"},
             {"0 ? n : (n, 2)", "2"},
             {"4000000000", "4000000000"},
             {"sizeof(S) + sizeof s.l * 10", "47"},
             {"sizeof(c + c) + sizeof(c + n) * 10 + sizeof(c < n) * 100", "142"},
             {"sizeof(c ? 1 : 200) + sizeof(c ? n : c) * 10", "42"},
             {"sizeof *p + sizeof(&c) * 10 + sizeof f() * 100", "247"},
             {"sizeof \"a\\0b\" + sizeof 1L * 10", "44"},
             {"sizeof o.level", "4"},
             {"~sizeof(char[300])", "-301"},
             {"n + 1", "0"}, // no constant, and no mark
             {"-s", "0"},
             {"1 / 0", "0"},
         }) {
        Parsing parsing;
        EXPECT_EQ(parsing.parse(before + "enum { X = " + one.text + " };").marks(), "") << one.text;
        EXPECT_EQ(valueOf(parsing.item("X")), one.outcome) << one.text;
    }
}

TEST(Declarations, OfOneThingShareItsItemAndOnlyABodyDefines) {
    Parsing parsing;
    parsing.parse("struct S;\nstruct S { long a; };\nstruct S *p;\nenum E { A };\nenum E e;\nextern int n;\nint n;\n"
                  "void f();\nvoid f() { struct S s; struct S { char c; }; }\nchar size[sizeof(S)];");
    EXPECT_EQ(historyOf(parsing.item("S")), "declared 0:7, defined 1:7, declared 2:7, declared 8:18");
    EXPECT_EQ(historyOf(parsing.item("E")), "defined 3:5, declared 4:5");
    EXPECT_EQ(historyOf(parsing.item("n")), "declared 5:11, defined 6:4");
    EXPECT_EQ(historyOf(parsing.item("f")), "declared 7:5, defined 8:5");
    EXPECT_EQ(servedC.formatItem(parsing.item("size")), "char size[4];");
}

TEST(Declarations, ASecondBodyReplacesTheFirst) {
    EXPECT_THAT(Parsing()
                    .parse("struct S { long a; }; struct S { char b; }; enum E { A = 70000 }; enum E { B };"
                           "char s[sizeof(S)], e[sizeof(E)]; void f() {} void f() {}")
                    .outcome(),
                testing::EndsWith("char s[1]; char e[1]; void f(); void f();"));
}

TEST(Declarations, OfObjectsHoldTheirFunctionsAndProperties) {
    Parsing parsing;
    parsing.parse("object a, b;\nint __syscall(2 * 3) a::f(int x); // of f\n"
                  "property a::p { long __syscall(7) get(); void __syscall(8) set(long v); }\n"
                  "property q { WORD get(); char get(); }\nvoid c::g();");
    EXPECT_EQ(parsing.outcome(), "object a; object b; char property q; object c; ! 3:13+4");
    EXPECT_EQ(servedC.formatItem(parsing.item("a.p")), "long property a.p;");
    EXPECT_EQ(com::get(*parsing.item("a.f").as<IKvFunction>(), &IKvFunction::get_Syscall), 6);
    EXPECT_EQ(com::get(*declsOf(parsing.item("a.f"))[0], &IKvDecl::get_Comment), "of f");

    Parsing importer(parsing.module);
    EXPECT_EQ(importer.parse("void a::h();\nvoid main() { a.h(); a.f(a.p); }").marks(), "");
    EXPECT_TRUE(importer.item("a.h") && importer.item("a.f"));
    EXPECT_FALSE(parsing.item("a.h"));
}

TEST(Declarations, TakeTheCommentBehindThemOrAloneBelowThem) {
    for (const Case& one : std::initializer_list<Case>{
             {"int a; // one\r\n  // two\r\n\r\n// three", "one two"},
             {"int b, a /* block */;", "block"},
             {"int a;\n\t// below", "below"},
             {"// above\nint a;", ""},
             {"int a;\nint b; // of b", ""},
             {"int a; // of a\nint b; // of b", "of a"},
             {"int a;\n#define N 1 // of N\nint b;", ""},
             {"int a;\n\n// too far", ""},
             {"enum { a // last\n};", "last"},
             {"void a(int x /* of x */) // of a\n{}", "of a"},
             {"void __event(3) A(); // of the event\nvoid a() {} // own", "of the event"},
         }) {
        const Ref<IKvSrcItem> item = Parsing().parse(one.text).item("a");
        EXPECT_EQ(com::get(*declsOf(item).back(), &IKvDecl::get_Comment), one.outcome) << one.text;
    }
}

TEST(Declarations, OfParametersAreArgumentsWithTheirComments) {
    Parsing parsing;
    parsing.parse("void f(int a, // of a\n int b /* of b */) { int c; extern int d; }");
    Words variables;
    for (const auto& variable :
         itemsOf(com::get(*com::get(*parsing.module, &IKvModule::get_VariableMgr), &IKvVariableMgr::get_VariableList)))
        for (const Ref<IKvDecl>& decl : declsOf(variable))
            variables.push_back(text::format("%s %d %s", com::get(*variable, &IKvSrcItem::get_Name),
                                             com::get(*variable, &IKvVariable::get_VariableKind),
                                             com::get(*decl, &IKvDecl::get_Comment)));
    EXPECT_EQ(variables, (Words{"a 2 of a", "b 2 of b", "c 1 ", "d 0 "}));
    EXPECT_THAT(servedC.formatItem(parsing.item("f"), EKvFormat_Tooltip, 1),
                testing::HasSubstr("</font> a, <b><font color=#0000ff>int</font> b</b>)"));
}

TEST(Declarations, OfHandlersInheritTheEventOfThePlatform) {
    const auto eventOf = [](const Parsing& parsing) {
        return com::get(*parsing.item("on_key").as<IKvFunction>(), &IKvFunction::get_Event);
    };
    Parsing parsing(platformModule());
    const LONG event = eventOf(parsing);
    parsing.parse("void on_key(unsigned char action, unsigned char key) {}");
    EXPECT_EQ(com::get(*parsing.item("on_key"), &IKvSrcItem::get_Module), parsing.module);
    EXPECT_EQ(eventOf(parsing), event);
    EXPECT_NE(event, -1);
}

TEST(Delimiters, EndOutermostBlocksUnlessTheTextDrawsItsOwn) {
    const auto linesOf = [](std::string_view text, bool detects) {
        const auto parser = com::create<IKvParser>(CLSID_KvCParser);
        com::check(parser->put_DoDetectDelimiterComments(variantBool(detects)));
        com::check(parser->Parse(EKvParse_Delimiters, nullptr, text.data(), text.size()));
        EXPECT_EQ(parser->Parse(EKvParse_Module, nullptr, text.data(), text.size()), E_POINTER);
        return itemsOf(com::get(*parser, &IKvParser::get_DelimiterList));
    };
    using Lines = std::vector<LONG>;
    EXPECT_EQ(linesOf("void f(){\n}\n//----\nvoid g(){\n}\n", true), Lines{4});
    EXPECT_EQ(linesOf("void f(){\n}\n//----\nvoid g(){\n}\n", false), (Lines{1, 4}));
    EXPECT_EQ(linesOf("#if 0\n{ {\n}\n} // text\n#endif", true), Lines{3});
    EXPECT_EQ(linesOf("} {} {}", true), Lines{});
}

TEST(ReparsePoints, LieWhereAnItemBeginsALineAndNothingIsOpen) {
    for (const Case& one : std::initializer_list<Case>{
             {"int a;\nvoid f() {\n int b;\n}\n\n// of c\nint c;", "1 5"},
             {"void f() {\n} // end\nint a,\nb; int c;", "2"},
             {"int a;\n#if 1\n// in\nint b;\n#endif // out\nint c;", "5"},
             {"int a;\n#pragma pack(2)\nint b;\n#pragma pack(1)\nint c;\n#line 30\nint d;", "4"},
             {"int a;\nWORD\nw\nint b;", "1 3"},
         }) {
        Words lines;
        for (const LONG line : Parsing().parse(one.text).reparsePoints())
            lines.push_back(std::to_string(line));
        EXPECT_EQ(join(lines), one.outcome) << one.text;
    }
    EXPECT_EQ(Parsing().parse("#if 0\nint a;\n#endif\n").excluded(), "1:0-2:0");
}

}
