#include "common/kpp/test/small_language.h"
#include "testing/files/temporary_folder.h"

#include <random>

using namespace small;

namespace {

class Includes : public testing::Test {
protected:
    Includes() {
        files::makeFolders(folder / "inc");
        write("five.kh", "5");
    }
    void write(std::string_view name, std::string_view text) { files::replace(folder / name, text); }

    // Of main.kc in the folder, which the outcome doesn't name.
    std::string outcomeOf(std::string_view text, size_t ahead = 0) {
        Preprocessor preprocessor(text, folder / "main.kc");
        preprocessor.includeDirectories.InsertTail(folder / "inc");
        std::string outcome = readAll(preprocessor, ahead);
        for (size_t at; (at = outcome.find(folder / "")) != outcome.npos;)
            outcome.erase(at, (folder / "").size());
        return outcome;
    }

    TemporaryFolder folder;
};

TEST_F(Includes, AreFoundAndReadInPlace) {
    write("inc/five.kh", "55");
    write("inc/near.kh", "#include \"five.kh\"");
    write("empty.kh", "");
    write("once.kh", "1\n#pragma once");
    write("outer.kh", "2\n#include \"once.kh\"\n");
    write("last.kh", "#define LAST 9");
    write("open.kh", "\n#ifndef X\n1");
    write("closed.kh", "#ifdef X\n1");
    write("self.kh", "\n#include \"self.kh\"");
    const Case cases[] = {
        {"(\n#include \"five.kh\"\n)", "( 5 )"},
        {"#include <five.kh>\n#include \"near.kh\"\n#include \"INC\\Five.kh\"", "55 55 55"},
        {"a\n#include \"empty.kh\"\nb", "a b"},
        {"#include \"outer.kh\"\n#include \"outer.kh\"\n#include \"ONCE.kh\"", "2 1 2"},
        {"#include \"last.kh\" x LAST", "x 9"},
        {"#define NAME \"five.kh\"\n#include \\\n NAME", "5"},
        {"#define F(a) [a]\nF\n#include \"five.kh\"\nF(\n#include \"five.kh\"\n)", "F 5 [ 5 ]"},
        {"#include <empty.kh>", "main.kc(1) : error C1113: cannot find include file: 'empty.kh'"},
        {"#include five", "main.kc(1) : error C1002: expected 'literal' before 'identifier'"},
        {"#include \"open.kh\"\n2\n", "1 2"},
        {"#include \"closed.kh\"\n2\n", "closed.kh(1) : error C1107: matching '#endif' not found"},
        {"#include \"open.kh\"\n2\n#endif", "1 2"},
        {"#include \"self.kh\"", "self.kh(2) : error C1101: file 'self.kh' includes itself"},
        {"#include \"inc\"", "main.kc(1) : error C0005: Access is denied."},
    };
    for (const Case& one : cases)
        for (const size_t ahead : {0, 3})
            EXPECT_EQ(outcomeOf(one.text, ahead), one.outcome) << one.text;
}

TEST_F(Includes, NestUpToALimit) {
    for (int level = 1; level < 1024; ++level)
        files::append(folder / text::format("%d.kh", level), text::format("#include \"%d.kh\"", level + 1));
    EXPECT_EQ(outcomeOf("#include \"1.kh\""), "1023.kh(1) : error C1114: too many include files: max depth = 1024");
}

TEST_F(Includes, AProgramMayAskForThemAndListThem) {
    write("a.kh", "a\n#include \"five.kh\"");
    Preprocessor preprocessor("");
    EXPECT_EQ(readAll(preprocessor), "");
    ASSERT_TRUE(preprocessor.Include(folder / "a.kh", true));
    EXPECT_EQ(readAll(preprocessor), "a 5");
    std::vector<std::string> paths;
    for (const auto& entry : preprocessor.includes)
        paths.emplace_back(entry.value.path);
    EXPECT_EQ(paths, (std::vector{folder / "a.kh", folder / "five.kh"}));

    EXPECT_FALSE(preprocessor.Include("no.kh", true));
    EXPECT_EQ(orx::err::GetLastErrorDescription(), "cannot find include file: 'no.kh'");
}

// Each of these finds its end by looking at what follows it.
TEST_F(Includes, DirectivesAndUsesMayStandSideBySideInEveryOrder) {
    write("n.kh", "#define N 1\ni");
    const std::string lines[] = {"#include \"n.kh\"", "#define N 2", "#if N == 1\nc\n#endif", "N", "F"};
    int order[] = {0, 1, 2, 3, 4};
    do {
        std::string text = "#define F(a) a", expected, n = "N";
        for (const int line : order) {
            text += "\n" + lines[line];
            if (line < 2) n = line == 0 ? "1" : "2";
            expected += line == 0 ? " i" : line == 2 && n == "1" ? " c" : line == 3 ? " " + n : line == 4 ? " F" : "";
        }
        for (const size_t ahead : {0, 1, 2})
            ASSERT_EQ(" " + outcomeOf(text, ahead), expected) << text;
    } while (std::ranges::next_permutation(order).found);
}

TEST_F(Includes, RandomTextEndsWithTheEndOrAPositionedError) {
    write("h.kh", "#define A(a) a B\n#if A(1)\n(");
    const char* const pieces[] = {
        "\n#define A",
        "\n#define B",
        "\n#define A(a)",
        "\n#define B(a,b)",
        "\n#undef A",
        "\n#if",
        "\n#if 1",
        "\n#ifdef A",
        "\n#elif",
        "\n#else",
        "\n#endif",
        "\n#include \"h.kh\"",
        "\n#pragma once",
        "\n#line 3:2",
        "A",
        "A(",
        "B",
        "B(",
        "a",
        "b",
        "a",
        "(",
        ")",
        ")",
        ",",
        "#a",
        "##",
        "1",
        "+",
        "defined",
        "\"s\"",
        "\\\n",
        "\n",
        "\n",
        "// c\n",
        "__LINE__",
    };
    std::mt19937 random(1);
    int ended = 0;
    for (int round = 0; round < 5000; ++round) {
        std::string text;
        for (auto count = random() % 25; count > 0; --count)
            text += std::string(" ") + pieces[random() % std::size(pieces)];
        const std::string outcome = outcomeOf(text);
        ASSERT_EQ(outcomeOf(text, 1 + random() % 4), outcome) << text;
        const bool failed = outcome.find("error") != outcome.npos;
        ASSERT_TRUE(!failed || LastErrorHasPosition()) << text;
        ended += !failed;
    }
    EXPECT_GT(ended, 500);
}

TEST(Directives, PackSetsThePacking) {
    Preprocessor preprocessor("a\n#define TWO 2\n#pragma pack(TWO)\nb");
    preprocessor.GetToken();
    EXPECT_EQ(preprocessor.packing, 8);
    EXPECT_EQ(readAll(preprocessor), "a b");
    EXPECT_EQ(preprocessor.packing, 2);
}

TEST(Directives, MessagesArePrinted) {
    Preprocessor preprocessor(repeated("\n", 9) + "#pragma message(\"a\" \"b\")\n#message __FILE__\nx", "m.kc");
    testing::internal::CaptureStdout();
    const std::string tokens = readAll(preprocessor);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "m.kc(10): message: ab\nm.kc(11): message: m.kc\n");
    EXPECT_EQ(tokens, "x");
}

TEST(Directives, WrongOnesAreReportedAtTheirLine) {
    expectOutcomes({
        {"#pragma pack(3)", "e.kc(1) : error C1106: invalid structure data alignment '3' - can be '1', '2', or '4'"},
        {"#pragma pack 2", "e.kc(1) : error C1002: expected '(' before 'integer'"},
        {"#pragma pack(2", "e.kc(1) : error C1002: expected ')' before 'EOF'"},
        {"#pragma other", "e.kc(1) : error C1105: unknown #pragma"},
        {"#message 5", "e.kc(1) : error C1002: expected 'literal' before 'integer'"},
        {"a\n#error 100%s\nb", "e.kc(2) : error C1101:  100%s"},
        {"#include \"no.kh\"", "e.kc(1) : error C1113: cannot find include file: 'no.kh'"},
    });
}

TEST(Literals, AreDecodedOnceAndJoinedWhereTheLanguageWantsIt) {
    const std::string text = "#define B \"b\"\n\"a\\x41\" // c\n B __FILE__, \"\\\\n\"";
    Preprocessor joining(text, "x\\n", true), plain(text, "x\\n", false);
    EXPECT_EQ(joining.GetToken(9).code, tokenEnd);
    joining.PushSource("inner", "");
    EXPECT_EQ(readAll(joining), "\"aAbx\\n\" , \"\\n\"");
    EXPECT_EQ(readAll(plain), "\"a\\x41\" \"b\" \"x\\n\" , \"\\\\n\"");
}

// As the C compiler does for headers in BASIC.
TEST(Directives, ALanguageMayHaveItsOwn) {
    class Repeater : public Preprocessor {
        using Preprocessor::Preprocessor;
        bool Tokenize() override {
            if (PeekInput().code != '$') return CPreProcessor::Tokenize();
            const TToken* text = ReadIncludeName();
            return text && PushSource("TEXT", text->text);
        }
    };
    Repeater preprocessor("( $ \"#define A 1\" $ \"A\" )");
    EXPECT_EQ(readAll(preprocessor, 3), "( 1 )");
}

}
