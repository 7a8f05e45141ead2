#include "common/kpp/test/small_language.h"
#include "system/host.h"

using namespace small;

namespace {

TEST(Macros, AreDefinedAndReplaced) {
    expectOutcomes({
        {"#define N 5\nN n\n#define N 6\nN\n#undef N\nN\n#undef N", "5 n 6 N"},
        {"#define A B // note\n#define B\nA x", "x"},
        {"#define A 1 \\\n + 2 \\\r\n + 3\nb A", "b 1 + 2 + 3"},
        {"#define A 1 \\\n\nb A", "b 1"},
        {"#define A 1\n#define B A\n#define A 2\nB", "2"},
        {"#define F (a) a\nF(1)", "( a ) a ( 1 )"},
        {"#define F() 7\nF()", "7"},
        {"#define F(a, \\\n b) b a\nF(g(1, 2), // c\n 3)", "3 g ( 1 , 2 )"},
        {"#define F(a,b) [a|b]\nF(,1) F(1,) F(,)", "[ | 1 ] [ 1 | ] [ | ]"},
        {"#define F(a) a a\nF(F(1))", "1 1 1 1"},
        {"#define F(a) -a\n#define APPLY(f) f(2)\nAPPLY(F)", "- 2"},
        {"#define F(a) a\n#define G F\nG(1)", "F ( 1 )"},
        {"#define F(a,b) b a\nF(1,\n#ifdef F\n2\n#else\n3,\n#endif\n)", "2 1"},
    });
}

TEST(Macros, AFunctionLikeNameWithoutArgumentsKeepsItsPlace) {
    expectOutcomes({
        {"#define f(a) a\nf + 1", "f + 1"},
        {"#define f(a) a\n#define N 5\nf N f", "f 5 f"},
        {"#define f(a) a\nf\n#define N 5\nN", "f 5"},
        {"#define f(a) a\nf // c\n(1)", "1"},
    });
}

TEST(Macros, DoNotExpandThemselves) {
    expectOutcomes({
        {"#define X X + 1\nX", "X + 1"},
        {"#define A B\n#define B A\nA B", "A B"},
        {"#define X X + 1\n#define I(a) a\nI(I(X))", "X + 1"},
        {"#define f(x) (n, f(x))\nf(1)", "( n , f ( 1 ) )"},
        {"#define f(x,y) n f(x,y)\nf(f(1,2),3)", "n f ( n f ( 1 , 2 ) , 3 )"},
        {"#define f() n f()\nf()", "n f ( )"},
    });
}

TEST(Macros, StringizeAndConcatenate) {
    const std::string defined = "#define N 5\n#define S(a) #a\n#define C(a,b) a##b\n";
    expectOutcomes({
        {defined + "S(N) S(p + q) S(0x1F<<\"a\\x41\") S(__LINE__)", "\"5\" \"p + q\" \"0x1F << aA\" \"4\""},
        {defined + "C(x,y) C(1,2) C(w x,y z) C(\"a\\x41\",\"b\")", "xy 1 2 w xy z \"aAb\""},
        {defined + "#define xy 7\nC(x,y) S(C(a,b))", "7 \"ab\""},
        {"#define C(a,b) p a##b q\nC(,y) C(x,) C(,)", "p y q p x q p q"},
        {"#define C(a,b,c) a##b##c\nC(x,y,z) C(x,,z)", "xyz xz"},
        {"#define C(a) \"<\" ## #a\nC(b)", "\"<b\""},
    });
}

TEST(Macros, WrongOnesAreReportedAtTheirLine) {
    expectOutcomes({
        {"#define 5", "e.kc(1) : error C1002: expected 'identifier' before 'integer'"},
        {"#undef", "e.kc(1) : error C1002: expected 'identifier' before 'EOF'"},
        {"#define F(a,) a", "e.kc(1) : error C1002: expected 'identifier' before ')'"},
        {"#define F(a\nb", "e.kc(1) : error C1002: expected ')' before 'EOF'"},
        {"#define F(a,a)", "e.kc(1) : error C1108: #define macro argument 'a' redefinition"},
        {"#define F(a) #b", "e.kc(1) : error C1115: stringize operator '#' should be followed by macro argument"},
        {"#define F(a) #\na", "e.kc(1) : error C1115: stringize operator '#' should be followed by macro argument"},
        {"#define F ## a", "e.kc(1) : error C1116: invalid concatenate operator '##'"},
        {"#define F a ## ## b", "e.kc(1) : error C1116: invalid concatenate operator '##'"},
        {"#define F a ##\nb", "e.kc(1) : error C1116: invalid concatenate operator '##'"},
        {"#define F \"", "e.kc(1) : error C1001: unrecognized token"},
        {"#define F(a,b)\nF(\n1)", "e.kc(2) : error C1109: argument count mismatch for macro 'F'"},
        {"#define F(a)\nF()", "e.kc(2) : error C1109: argument count mismatch for macro 'F'"},
        {"#define F(a)\nF((1)\n", "e.kc(2) : error C1111: unexpected EOF during expansion of macro 'F'"},
        {"#define F(a)\nF(\n\"", "e.kc(3) : error C1001: unrecognized token"},
        {"#define F(a)\nF(\n#undef F\n)", "e.kc(3) : error C1002: expected ')' before '#undef'"},
        {"#define F(a)\nF(\n#if\n)", "e.kc(3) : error C1112: invalid expression"},
    });
}

TEST(Macros, ExpansionHasLimits) {
    const std::string loop = "e.kc(2) : error C1102: macro loop detected with macro name 'f'";
    const auto nested = [](size_t levels) { return repeated("f(", levels) + "1" + repeated(")", levels); };
    EXPECT_EQ(preprocess("#define f(a) f(a a)\nf(1)"), loop);
    EXPECT_EQ(preprocess("#define f(a) f(a + 1)\nf(1)"), loop);
    EXPECT_EQ(preprocess("#define f(a) f(a##a)\nf(x)"), loop);
    EXPECT_EQ(preprocess("#define f(a) f(#a a)\nf(x)"), loop);
    EXPECT_TRUE(preprocess("#define f(a) a a\n" + repeated("f(", 8) + '"' + std::string(60'000, 'x') + "\"))))))))") ==
                loop);
    EXPECT_EQ(preprocess("#define f(a) a\n" + nested(256)), "1");
    EXPECT_EQ(preprocess("#define f(a) a\n" + nested(257)), loop);
    EXPECT_EQ(preprocess("#define N 2\n#define f(a) f(a + N)\nf(1)"),
              "e.kc(3) : error C1102: macro loop detected with macro name 'f'");
}

TEST(Macros, TheirTokensStandWhereTheyAreUsed) {
    Preprocessor preprocessor("x\n\n  TWO(\n1)\n\ny");
    preprocessor.PushSource("h.kh", "#define TWO(a) a long_name\n\n");
    EXPECT_EQ(readAll(preprocessor, 0,
                      [](const TToken& token) {
                          return showPlace(token) + text::format("+%d/%x", token.length, token.flags);
                      }),
              "x@0:0+1/20 1@2:2+3/10 long_name@2:2+3/20 y@5:0+1/10");
}

TEST(Macros, ThePredefinedOnesTellPlaceAndTime) {
    struct : Host {
        int64_t time() override { return 1'772'593'445'000'000'000; }
    } host;
    const HostOverride fixed(host);
    Preprocessor preprocessor("__FILE__ __FILENAME__\n__LINE__ __DATE__ __TIME__ __FUNCTION__\n__FUNCTION__",
                              "/a\\b.kc");
    preprocessor.GetToken(5);
    preprocessor.macros.functionName = [] { return "main"; };
    EXPECT_EQ(readAll(preprocessor), "\"/a\\b.kc\" \"b.kc\" 2 \"Mar 04 2026\" \"03:04:05\" \"__FUNCTION__\" \"main\"");
}

TEST(Macros, ALanguageMayHaveNoParameters) {
    Preprocessor preprocessor("#define TWO(1 + 1)\nTWO");
    preprocessor.macrosHaveParameters = false;
    EXPECT_EQ(readAll(preprocessor), "( 1 + 1 )");
}

TEST(Macros, TheirTextDefinesThemAgain) {
    Preprocessor preprocessor("#define B 0\n#define M(a) (a + -1)\n#define P(a,b) a##b #b\n#define E()\n"
                              "#define B x 4000000000 1.5 3.14159265 \"a\\n\" <<");
    preprocessor.macros.DefineIntegerMacro("OWN", -2);
    readAll(preprocessor);
    std::string report;
    for (const auto& entry : preprocessor.macros.GetMacros())
        if (entry.value.definedIn == "e.kc")
            report +=
                text::format("#define %s %s\n", entry.value.GetHead().GetView(), entry.value.GetBodyText().GetView());
    EXPECT_EQ(report, "#define M(a) ( a + - 1 ) \n#define P(a,b) a ## b # b \n#define E() \n"
                      "#define B x 4000000000 1.500000e+00 3.14159265 \"a\\n\" << \n");
    EXPECT_EQ(preprocess(report + "M(2) P(x,y)"), "( 2 + - 1 ) xy \"y\"");
    EXPECT_EQ(preprocessor.macros.FindMacro("B")->GetValueText(), "x-2949672961.500000e+003.141593e+00a\\n");
    EXPECT_EQ(preprocessor.macros.FindMacro("OWN")->GetValueText(), "-2");
}

}
