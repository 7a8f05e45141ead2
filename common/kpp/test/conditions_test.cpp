#include "common/kpp/test/small_language.h"

using namespace small;

namespace {

TEST(Conditions, AreComputedIn32BitsByTheRulesOfC) {
    const std::string holding[] = {
        "-1 >> 1 == -1 && 1 << 33 == 2",
        "'AB' == 0x4142 && NOPE == 0 && defined __FILE__",
        "0 \\\n || 1",
        "0 \\\r\n || 1",
        "7 / -2 == -3 && 7 % -2 == 1 && 10 - 3 - 2 == 5 && 2 + 3 * 4 == 14",
        "0x80000000 / -1 == 0x80000000 && 0x80000000 % -1 == 0 && -0x80000000 < 0 && 0x7FFFFFFF + 1 < 0",
        "(1 | 2 ^ 3 & 1) == 3 && (2 & 2 == 2) == 0 && 1 << 1 + 1 == 4 && (1 || 0 && 0)",
        "1 < 2 == 2 >= 2 && 1 <= 1 && 2 > 1 && 1 != 2",
        "!0 == 1 && ~0 == -1 && - + -1 == 1",
        "(0 ? 1 : 0 ? 2 : 3) == 3 && (1 ? 0 ? 4 : 5 : 6) == 5",
        "defined(EMPTY) && !defined NOPE && EMPTY == 0 && TWICE(N) == 10 && !TWICE",
        "NOT(defined NOPE) && NOT(!defined(N)) && TWICE(defined N) == 2 && HAS_N && NOT(HAS(NOPE))",
        "1 ) what follows is ignored",
    };
    const std::string defined = "#define EMPTY\n#define N 5\n#define TWICE(a) (a + a)\n#define NOT(a) (!(a))\n"
                                "#define HAS(a) defined(a)\n#define HAS_N defined(N)\n";
    for (const std::string& condition : holding) {
        EXPECT_EQ(preprocess(defined + "#if " + condition + "\nyes\n#else\nno\n#endif"), "yes") << condition;
        EXPECT_EQ(preprocess(defined + "#if !(" + condition + ")\nno\n#endif"), "") << condition;
    }
}

TEST(Conditions, ChooseOneBranch) {
    expectOutcomes({
        {"#if 0\na\n#elif 0\nb\n#elif 1\nc\n#elif 1\nd\n#else\ne\n#endif\nf", "c f"},
        {"#if 0\n#if 1\na\n#else\nb\n#endif\n#else\n#ifndef X\nc\n#endif\n#endif", "c"},
        {"#define X\n#ifdef X\na\n#endif\n#undef __FILE__\n#ifdef __FILE__\nb\n#endif", "a"},
        {"#if 1\n|| 0\n#endif", "|| 0"},
        {"#ifdef X a #else b #endif c", "b c"},
        {"#if 1\na\n#elif 1 / 0\n#endif", "a"},
        {"#if " + repeated("(", 256) + "1" + repeated(")", 256) + "\na\n#endif", "a"},
    });
}

TEST(Conditions, NothingHappensInWhatIsLeftOut) {
    expectOutcomes({
        {"#define F(a) a\n#if 0\n#define F(a,b)\nF(\n#endif\nF(1)", "1"},
        {"#define F(a) a\n#if 0\nF(\n#endif\nx", "x"},
        {"#define F(a) a\n#if 1\n#else\nF(\n#endif\nx", "x"},
        {"#if 0\n#error no\n#include \"no\"\n#if +\n#endif\n#endif\nx", "x"},
        {"#define E\n#if 1\nE x\n#endif", "x"},
        {"#if 1\na\n", "a"},
        {"#if 0\n#else\na\n", "a"},
    });
}

TEST(Conditions, WrongOnesAreReportedAtTheirLine) {
    expectOutcomes({
        {"#if 0 && (1/0)\n\nx", "e.kc(1) : error C1101: division or modulo by zero"},
        {"#if 1 + \\\n 1 % 0\n\nx", "e.kc(2) : error C1101: division or modulo by zero"},
        {"#ifdef 5", "e.kc(1) : error C1002: expected 'identifier' before 'integer'"},
        {"#if (1\n)", "e.kc(1) : error C1002: expected ')' before 'EOF'"},
        {"#if 1 ? 2", "e.kc(1) : error C1002: expected ':' before 'EOF'"},
        {"#if defined(5)", "e.kc(1) : error C1002: expected 'identifier' before 'integer'"},
        {"#if defined(X", "e.kc(1) : error C1002: expected ')' before 'EOF'"},
        {"#define F(a) a\n#if F(defined)", "e.kc(2) : error C1002: expected 'identifier' before ')'"},
        {"#if 4294967296", "e.kc(1) : error C1003: integer constant is too big"},
        {"#if\n1", "e.kc(1) : error C1112: invalid expression"},
        {"#if 0\n#elif 1 +\n1", "e.kc(2) : error C1112: invalid expression"},
        {"#if \"a\"", "e.kc(1) : error C1112: invalid expression"},
        {"#if " + repeated("(", 257) + "1" + repeated(")", 257), "e.kc(1) : error C1112: invalid expression"},
        {"#if " + repeated("-", 10'000) + "1", "e.kc(1) : error C1112: invalid expression"},
        {"#if " + repeated("1?1:", 10'000) + "1", "e.kc(1) : error C1112: invalid expression"},
        {"#define F(a)\n#if 1 F(\n)", "e.kc(2) : error C1111: unexpected EOF during expansion of macro 'F'"},
        {"\n#else", "e.kc(2) : error C1103: unexpected '#else' / '#elif'"},
        {"#elif 1", "e.kc(1) : error C1103: unexpected '#else' / '#elif'"},
        {"#if 1\n#endif\n#endif", "e.kc(3) : error C1104: unexpected '#endif'"},
        {"#if 0\na\n", "e.kc(3) : error C1107: matching '#endif' not found"},
        {"#if 1\n#else", "e.kc(2) : error C1107: matching '#endif' not found"},
        {"#if 1\n#else\n#else\n#endif", "e.kc(3) : error C1103: unexpected '#else' / '#elif'"},
        {"#if 0\n#else\na\n#elif 1\n#endif", "e.kc(4) : error C1103: unexpected '#else' / '#elif'"},
        {"#if 0\n\"\n#endif", "e.kc(2) : error C1001: unrecognized token"},
    });
}

TEST(Conditions, WhatIsLeftOutIsReportedInRanges) {
    const Case cases[] = {
        {"#if 0\nx\n#endif", "1:0-2:0 "},
        {"#if 0 // why\n  // note\nx\n #endif", "1:2-3:1 "},
        {"#ifdef X // why\n#endif", ""},
        {"#if 0\na\n#elif 0\nb\n#else\nc\n#endif", "1:0-2:0 3:0-4:0 "},
        {"#if 1\na\n#elif 1\nb\n#else\n#if 1\n#else\n#endif\n#endif", "3:0-4:0 5:0-8:0 "},
        {"#if 0\na b", "1:0-1:3 "},
    };
    for (const Case& one : cases) {
        Preprocessor preprocessor(one.text);
        std::string ranges;
        preprocessor.onExcludedCode = [&](const TToken& first, const TToken& last) {
            ranges += text::format("%d:%d-%d:%d ", first.pos.line, first.pos.column, last.pos.line, last.pos.column);
        };
        readAll(preprocessor);
        EXPECT_EQ(ranges, one.outcome) << one.text;
    }
}

TEST(Conditions, ALanguageMayHaveItsOwnGrammar) {
    Preprocessor preprocessor("#define N 2\n#if N\na\n#elif 1\nb\n#endif\n#if\n1");
    preprocessor.conditionGrammar = [](TParser& line, int32_t& value) {
        if (!line.ExpectToken(tokenInteger)) return false;
        value = line.GetToken().integer & 1;
        return true;
    };
    EXPECT_EQ(show(preprocessor.GetToken()), "b");
    EXPECT_EQ(preprocessor.GetConditionalNesting(), 1);
    const TToken& failure = preprocessor.GetToken(1);
    EXPECT_EQ(failure.text, "expected 'integer' before 'EOF'");
    EXPECT_EQ(std::tuple(failure.pos.line, failure.pos.column, failure.length), std::tuple(6, 0, 3));
}

}
