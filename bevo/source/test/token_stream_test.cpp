#include "bevo/diagnostics.h"
#include "bevo/source/preprocessor.h"

#include <gtest/gtest.h>

namespace {

// "a >= 1.5" reads as "a 191 r1.5": names as written, "n" and "r" before numbers, literals in quotes, and for keywords
// and pairs of characters their codes. An error ends it: "C1001@2" is number 1001 on line 2.
std::string read(const std::string& source, InputKind kind = InputKind::basic) {
    std::string result;
    const auto add = [&](const std::string& word) { result += (result.empty() ? "" : " ") + word; };
    CPreProcessor preprocessor(false);
    preprocessor.Push("source", source, kind);
    try {
        for (Token token = preprocessor.GetToken(); token.kind != tokenEnd; token = preprocessor.GetToken()) {
            const std::string text(token.text);
            switch (token.kind) {
            case tokenInteger: add("n" + std::to_string(token.integer)); break;
            case tokenReal: add(text::format("r%g", token.real)); break;
            case tokenString: add('"' + text + '"'); break;
            case tokenHtml: add("[" + text + "]"); break;
            default: add(token.kind == tokenName || token.kind < 127 ? text : std::to_string(token.kind));
            }
        }
    } catch (const CCompilerException& error) {
        add(text::format("C%d@%d", error.code(), error.line()));
    }
    return result;
}

struct Case {
    const char* source;
    const char* expected;
};

void expectAll(std::initializer_list<Case> cases, InputKind kind = InputKind::basic) {
    for (const Case& each : cases)
        EXPECT_EQ(read(each.source, kind), each.expected) << each.source;
}

}

TEST(TokenStream, WordsOperatorsAndComments) {
    expectAll({
        {"DIM dim Dim x$ _a~1 !strcpy", "163 163 163 x$ _a~1 !strcpy"},
        {"Integer Short Real Float", "152 152 155 155"},
        {"a<>b a<=b a>=b a=<b ?>", "a 193 b a 192 b a 191 b a = < b 133"},
        {"a:b 'c \"d\n\"'e' ' Rem\"", "a : b \"'e' ' Rem\""},
        {"Rem x", "Rem x"},
        {"\x01", "C1001@1"},
        {"\n\xC3\xA4", "C1001@2"},
        {"", ""},
        {"'", ""},
    });
}

TEST(TokenStream, Numbers) {
    expectAll({
        {"0 12 4294967295 &hfF &HFFFFFFFF &b101 &12", "n0 n12 n4294967295 n255 n4294967295 n5 n12"},
        {"1.5 2E3 1.5e-2 1. 1e+2 3.14.5 1e-99", "r1.5 r2000 r0.015 r1 r100 r3.14 . n5 r0"},
        {"1+2'", "n1 + n2"},
        {"4294967296", "C1005@1"},
        {"&H100000000", "C1005@1"},
        {"1e39", "C1005@1"},
        {"12abc", "C1005@1"},
        {"1E", "C1005@1"},
        {"1E+", "C1005@1"},
        {"&H", "C1005@1"},
        {"&Q1", "C1005@1"},
        {"&", "C1005@1"},
        {"&B12", "C1005@1"},
        {"10L", "C1005@1"},
    });
}

TEST(TokenStream, Literals) {
    expectAll({
        {R"("a\n" "")", R"("a\n" "")"},
        {"`A` `AB` `ABCD` `\xFF` `A\xFF`", "n65 n16706 n1094861636 n4294967295 n16639"},
        {"``", "C1003@1"},
        {"`ABCDE`", "C1004@1"},
        {"x\n\"a\nb\"", "x C1002@2"},
        {"\"a", "C1002@1"},
        {"`a", "C1002@1"},
    });
}

TEST(TokenStream, Macros) {
    expectAll({
        {"#define A x + 1\nA A a", "x + n1 x + n1 a"},
        {"#define A B B\n#define B 2\nA", "n2 n2"},
        {"#define A\nx A y", "x y"},
        {"#define A 1\n#define A 2\nA", "n2"},
        {"#define A 1\n#define a 2\n#undef A\n#undef None\nA a", "A n2"},
        {"#define A B\n#define B A\n\nA", "C1006@4"},
        {"#define If 1", "C1006@1"},
        {"#define", "C1006@1"},
        {"#error \"no\"", "C1006@1"},
        {"#message 1", "C1006@1"},
    });
}

TEST(TokenStream, ConditionalGroups) {
    expectAll({
        {"#if 1\na\n#else\nb\n#endif\nc", "a c"},
        {"#if 0\na\n#elif 0\nb\n#elif 1\nc\n#elif 1\nd\n#else\ne\n#endif", "c"},
        {"#if 0\n#if 1\na\n#else\nb\n#endif\n#else\nc\n#endif", "c"},
        {"#if 1\na\n#else\n#if 1\nb\n#endif\nc\n#endif\nd", "a d"},
        {"#define E\n#ifdef E\na\n#endif\n#ifndef E\nb\n#endif\n#if E\nc\n#endif", "a"},
        {"a #IF 1 b #ENDIF c", "a b c"},
        {"#endif", "C1006@1"},
        {"#else\na\n#endif", "C1006@1"},
        {"#if 0\na\n", "C1006@3"},
        {"#if 1\na\n#else\n", "a C1006@4"},
        {"#if 1\na", "a"},
        {"#if 0\n\"\n#endif", "C1002@2"}, // what is skipped is read, too
    });
}

// Each holds.
TEST(TokenStream, Conditions) {
    for (const char* condition : {
             "True",
             "Not False",
             "1 + 2 * 3 = 7",
             "1 < 2 And 2 <= 2 And 3 <> 4 And 4 >= 4 And 5 > 4",
             "2 Or 4 And 0 = 0",
             "1 Xor 3 = 4",
             "- - 2 + Not 0 = 1",
             "1 Shl 33 = 2",
             "-8 Shr 1 = -4",
             "-7 Mod 4 = -3 And -7 / 2 = -3",
             "&H80000000 / -1 < 0",
             "TEN - 2 = 6", // the body's tokens take part one by one
             "3 * TEN = 28",
             "NEGATIVE < 0",
             "ALIAS = 8",
             "UNKNOWN = 0 And EMPTY = 0 And NOTHING = 0",
         })
        EXPECT_EQ(read("#define TEN 10 - 2\n#define NEGATIVE -1\n#define ALIAS TEN\n#define EMPTY\n"
                       "#define NOTHING EMPTY\n#if " +
                       std::string(condition) + "\nyes\n#endif"),
                  "yes")
            << condition;
    EXPECT_EQ(read("#if 1 < 2 < 3\n#endif"), "< n3");
    EXPECT_EQ(read("#if (1)\nx\n#endif"), ""); // there are no parentheses
    EXPECT_EQ(read("#if 1 Mod 0\n#endif"), "C1006@1");
}

TEST(TokenStream, Pages) {
    expectAll(
        {
            {"a~b<? x ?>c", "[a&#126;b] x [c]"},
            {"<? x ?>", "x"},
            {"<? ?><? ?>a<? ?>b", "[a] [b]"},
            {"a ?> b", "[a ?> b]"},
            {"<? #define X 1 ?>text<? X ?>", "[text] n1"},
            {"<? #if 0 ?>a<? #else ?>b<? #endif ?>\n\nc<? ` ?>", "[b] [\n\nc] C1002@3"},
        },
        InputKind::page);
}

// The parser looks ahead, then an input is opened, then the tokens that it has seen come first.
TEST(TokenStream, AnOpenedFileComesBehindWhatWasLookedAt) {
    CPreProcessor preprocessor(false);
    const auto next = [&](int count) {
        std::string texts;
        while (count--)
            texts += preprocessor.GetToken().text;
        return texts;
    };
    preprocessor.Push("outer", "a b\n#define M 1\nc d");
    EXPECT_EQ(next(1), "a");
    EXPECT_EQ(preprocessor.PeekToken().text, "b");
    preprocessor.Push("inner", "x");
    EXPECT_EQ(next(3), "bxc");
    preprocessor.Push("inner", "y");
    EXPECT_EQ(next(2), "yd");
    EXPECT_EQ(preprocessor.PeekToken(5).kind, tokenEnd);
    EXPECT_EQ(preprocessor.GetToken().position.line, 3);
    EXPECT_TRUE(preprocessor.IsDefined("M"));
    EXPECT_FALSE(preprocessor.IsDefined("m"));
}

TEST(TokenStream, InputsNestTo1025) {
    CPreProcessor preprocessor(false);
    for (int depth = 0; depth < 1025; ++depth)
        preprocessor.Push("a", "x");
    try {
        preprocessor.Push("b", "x");
        FAIL();
    } catch (const CCompilerException& error) {
        EXPECT_EQ(error.Format(), "b(1): error C0901: include depth limit exceeded (1024 max)");
    }
}

// Chains of macros are followed without recursion.
TEST(TokenStream, LongChainsOfMacros) {
    std::string source;
    for (int index = 0; index < 100'000; ++index)
        source += text::format("#define A%d A%d\n", index, index + 1);
    EXPECT_EQ(read(source + "A0"), "A100000");
}
