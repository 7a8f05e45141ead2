#include "common/kpp/test/small_language.h"

#include <cmath>

using namespace small;

namespace {

class Scanner : public TRagelParser {
public:
    explicit Scanner(std::string_view text, uint32_t mode = 0) : TRagelParser(scanner, tokenName) {
        PushInput(nullptr, "s.kc", text, mode);
    }
};

TEST(TokenQueue, CommentsShowOnlyWhenAskedForAndTheEndStays) {
    Scanner tokens("// one\na // two\nb");
    EXPECT_EQ(show(tokens.GetToken(1)), "b");
    EXPECT_EQ(tokens.GetToken(2, keepComments).text, " two");
    EXPECT_EQ(tokens.GetToken(9).code, tokenEnd);
    tokens.NextToken();
    EXPECT_EQ(show(tokens.GetCurrentToken()), "a");
    EXPECT_EQ(tokens.GetToken(0, keepComments).code, tokenComment);
    for (int times = 0; times < 3; ++times)
        tokens.NextToken();
    EXPECT_EQ(tokens.GetConsumedCount(), 4u);
    EXPECT_EQ(showPlace(tokens.GetToken()), "EOF@2:1");
    EXPECT_EQ(showPlace(Scanner("").GetToken()), "EOF@0:0");
}

TEST(TokenQueue, AMissingTokenIsNamedButDoesNotHideAFailure) {
    Scanner tokens("a\n 5 \"open");
    EXPECT_TRUE(tokens.ExpectToken(tokenIdentifier));
    tokens.NextToken();
    EXPECT_FALSE(tokens.ExpectToken(';'));
    EXPECT_EQ(orx::err::GetLastErrorDescription(), "s.kc(2) : error C1002: expected ';' before 'integer'");
    EXPECT_EQ(tokens.GetFailure().text, "expected ';' before 'integer'");
    EXPECT_EQ(tokens.GetFailure().pos.column, 1);

    EXPECT_EQ(tokens.GetToken(1).spelling, "\"open");
    EXPECT_FALSE(tokens.ExpectToken(';'));
    tokens.NextToken();
    EXPECT_FALSE(tokens.ExpectToken(';'));
    EXPECT_EQ(orx::err::GetLastErrorDescription(), "s.kc(2) : error C1001: unrecognized token");

    TRagelParser nameless(scanner);
    nameless.PushInput(nullptr, "", "a");
    EXPECT_FALSE(nameless.ExpectToken(';'));
    EXPECT_EQ(orx::err::GetLastErrorDescription(), "SRC(1) : error C1002: expected '#59' before '#260'");
}

TEST(Scanner, ConstantsHaveTheirValuesAndFlags) {
    const struct {
        const char* text;
        uint32_t value, flags;
    } cases[] = {
        {"4294967295", UINT32_MAX, 0},
        {"4294967296", UINT32_MAX, flagOverflow},
        {"0x1fUl", 31, flagUnsigned | flagLong},
        {"'AB'", 0x4142, 0},
        {"'\\n'", 10, 0},
        {"'\\xFFa'", 0xFF61, 0},
        {"''", 0, 0},
        {"'abcde'", 0x62636465, 0},
    };
    for (const auto& one : cases) {
        const TToken token = Scanner(one.text).GetToken();
        EXPECT_EQ(uint32_t(token.integer), one.value) << one.text;
        EXPECT_EQ(token.flags, one.flags) << one.text;
    }
    EXPECT_EQ(Scanner("1.5e3").GetToken().real, 1500);
    EXPECT_EQ(Scanner("1.0e999").GetToken().real, HUGE_VAL);
    EXPECT_EQ(Scanner("0." + repeated("0", 400) + "1").GetToken().real, 0);
}

TEST(Scanner, TokensKnowTheirPlaceAndTheBlankLinesAroundThem) {
    Scanner tokens("a \"x\ny\" b \r\n\r\n  c\nd\n");
    EXPECT_EQ(
        readAll(tokens, 0, [](const TToken& token) { return showPlace(token) + text::format("/%x", token.flags); }),
        "a@0:0/0 \"x\ny\"@0:2/0 b@1:3/20 c@3:2/10 d@4:0/0");
}

TEST(Scanner, TheMarkOfUtf8IsPassedOverExceptInAPage) {
    EXPECT_EQ(showPlace(Scanner("\xEF\xBB\xBFx").GetToken()), "x@0:0");
    EXPECT_EQ(Scanner("\xEF\xBB\xBFx", modePage).GetToken().code, 0xEF);
}

TEST(Sources, APushedTextComesBeforeAllThatWasPeeked) {
    for (const size_t ahead : {0, 1, 2, 9}) {
        Preprocessor preprocessor("#define X X + 1\nX F LATER");
        preprocessor.PushSource("f", "#define F(a) a\n");
        preprocessor.GetToken(ahead);
        EXPECT_FALSE(preprocessor.PushSource("E.KC", "twice"));
        ASSERT_TRUE(preprocessor.PushSource("inner", "#define LATER 7\nin"));
        EXPECT_EQ(preprocessor.GetToken().flags, flagNested);
        EXPECT_EQ(readAll(preprocessor), "in X + 1 F 7") << ahead;

        ASSERT_TRUE(preprocessor.PushSource("inner", "again"));
        EXPECT_EQ(readAll(preprocessor), "again");
    }
}

TEST(Sources, ResetDropsTheTextsAndKeepsTheMacros) {
    Preprocessor preprocessor("#define A 1\nb c");
    preprocessor.GetToken();
    preprocessor.Reset();
    EXPECT_EQ(readAll(preprocessor), "");
    preprocessor.PushSource("e.kc", "A");
    EXPECT_EQ(readAll(preprocessor), "1");
}

TEST(Positions, AShiftHoldsWhetherTokensWerePeekedOrNot) {
    for (int peeked = 0; peeked < 8; ++peeked) {
        Preprocessor preprocessor("a b\nF c d\n e");
        preprocessor.macros.CreateMacro("F").isFunctionLike = true; // makes the scanner look ahead as well
        if (peeked) preprocessor.GetToken(size_t(peeked - 1));
        ASSERT_TRUE(preprocessor.ShiftPositions(1, 19, 4));
        EXPECT_EQ(readAll(preprocessor, 0, showPlace), "a@0:0 b@0:2 F@19:4 c@19:6 d@19:8 e@20:1") << peeked;
    }
    EXPECT_FALSE(TRagelParser(scanner).ShiftPositions(0, 1, -1));
}

TEST(Positions, ALineDirectiveIsCarriedOutWhereverItStands) {
    const Case cases[] = {
        {"a\n#line 20:5 \"name\"\nb c\nd", "a@0:0 b@19:4 c@19:6 d@20:0"},
        {"#line 9\n#line 3:2\n\nb", "b@3:0"},
        {"#line 1:3\n#define A 1\n#line 1:20\nA", "1@0:19"},
        {"#line 1:3\n#if 0\n#line 7\n#endif\nx", "x@7:0"},
        {"#line 4294967295\n\nx", "x@536870912:0"},
        {"#line x\ny", "#line@0:0 x@0:6 y@1:0"},
    };
    for (const Case& one : cases) {
        Preprocessor preprocessor(one.text);
        EXPECT_EQ(readAll(preprocessor, 0, showPlace), one.outcome) << one.text;
    }
    Preprocessor page("#line 1:3\na b\n#line 1:9\nc");
    EXPECT_TRUE(page.GetToken(1).IsOnLineOf(page.GetToken(0)));
    EXPECT_FALSE(page.GetToken(2).IsOnLineOf(page.GetToken(0)));
}

class Observer : public Preprocessor {
public:
    using Preprocessor::Preprocessor;
    std::string relations;

private:
    void OnToken(const TToken& token) override { relations += char('0' + token.marker); }
};

TEST(Marker, EachTokenGetsItsRelationOnce) {
    const struct {
        const char* text;
        int line, column;
        const char* relations;
    } cases[] = {
        {"ab cd", 0, 4, "136"},  {"ab cd", 0, 2, "256"},     {"ab(cd", 0, 2, "2466"},
        {"ab cd", 0, 3, "146"},  {"ab  cd", 0, 3, "156"},    {"ab cd", 0, 5, "124"},
        {"ab cd", -1, 4, "000"}, {"a // c\nb", 0, 4, "156"}, {"#define A long_name\nA b", 1, 2, "146"},
    };
    for (const auto& one : cases) {
        Observer preprocessor(one.text);
        preprocessor.deliversComments = true;
        preprocessor.marker.Arm(one.line, one.column);
        readAll(preprocessor);
        EXPECT_EQ(preprocessor.relations, one.relations) << one.text << one.column;
    }

    Observer preprocessor("ab cd M");
    preprocessor.marker.Arm(0, 6);
    preprocessor.GetToken(1);
    preprocessor.PushSource("inner", "#define M m\nx");
    readAll(preprocessor);
    EXPECT_EQ(preprocessor.relations, "11046");
}

TEST(Errors, EveryWrappingAddsAPositionAndUnknownCodesHaveAText) {
    ReportPpError({"a.kh", 1}, 1199);
    SetNestedParseError({"m.kc", 0});
    EXPECT_TRUE(LastErrorHasPosition());
    EXPECT_EQ(orx::err::GetLastErrorDescription(),
              "m.kc(1) : error C1004: a.kh(2) : error C1199: C pre-processor error #1199)");
    SetParseError(1099);
    EXPECT_FALSE(LastErrorHasPosition());
    EXPECT_EQ(orx::err::GetLastErrorDescription(), "parse error #1099 (no further info))");
}

}
