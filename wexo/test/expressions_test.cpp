#include "common/model/kinds.h"
#include "wexo/test/watch_fixture.h"

namespace {

using Expressions = WatchFixture;

TEST_F(Expressions, ComputeExactly) {
    expectShown({{"2 3 4 * +", "14"},
                 {"a 3 [] 30000 *", "20352"},
                 {"100 i i + -", "98"},
                 {"i 100 -", "-99"},
                 {"3 i i + >", "true"},
                 {"2 3 >", "false"},
                 {"r i +", "3.5"},
                 {"r neg", "-2.5"},
                 {"i 6 ||", "7"},
                 {"i 6 &&", "0"},
                 {"flag not", "65534"},
                 {"r <u1> cast", "2"},
                 {"300 <u1> cast", "44"},
                 {"i i + zero", "0"},
                 {"i zero /", "integer division by zero"},
                 {"1 0 /", "87: integer division by zero"}});
}

TEST_F(Expressions, ReadEveryOperandBeforeItIsUsed) {
    expectShown({{"count", "30"},
                 {"count count +", "60"},
                 {"center .x center .y +", "7"},
                 {"center .x center .y <", "true"},
                 {"5 a i [] -", "-15"},
                 {"a i [] 5 -", "15"},
                 {"a i [] neg", "-20"},
                 {"a i [] <u1> cast", "20"},
                 {"a b i [] []", "30"},
                 {"b 0 []", "3"},
                 {"m i [] 2 []", "23"},
                 {"m 0 [] i []", "12"},
                 {"m i [] i [] m zero [] zero [] -", "11"},
                 {"p -> .next -> .value", "8"},
                 {"p -> .bits", "-3"},
                 {"p -> .next -> .bits first .bits -", "6"},
                 {"a 4 []", "13: index 4 is out of range: the array has 4 elements"},
                 {"a i 3 + []", "index 4 is out of range: the array has 4 elements"}});
}

TEST_F(Expressions, KeepPointersAndTheirTargetsApart) {
    expectShown({{"q ->", "20"},
                 {"q i []", "30"},
                 {"q 2 []", "40"},
                 {"q -1 []", "10"},
                 {"qs i [] i []", "12"},
                 {"qs i [] 2 []", "13"},
                 {"q i +", "&104"},
                 {"i q + ->", "30"},
                 {"q i + 1 []", "40"},
                 {"q 1 - qs 0 [] =", "true"},
                 {"q i + qs 0 [] -", "2"},
                 {"a i +", "&102"},
                 {"a 2 +", "&104"},
                 {"m i [] 1 + ->", "22"},
                 {"a i [] &", "&102"},
                 {"a 1 [] & 1 + ->", "30"},
                 {"a 1 [] & 2 []", "40"},
                 {"a 1 [] & i []", "30"},
                 {"count &", "&104"},
                 {"center .y &", "&142"},
                 {"p -> .next -> &", "&40010"},
                 {"i i + &", "cannot take an address of a const"},
                 {"1 &", "4317: cannot take an address of a const"}});
}

TEST_F(Expressions, ViewMemoryAsAnyType) {
    expectShown({{"102 <u2> & cast ->", "20"},
                 {"q <u1> & cast ->", "20"},
                 {"count 110 + point & cast -> .y", "4"},
                 {"110 <i2> 3 array & cast -> i []", "2"},
                 {"200 <u1> 2 string & cast ->", "\"ab\""},
                 {"16 state_t & cast -> STATE_BUSY =", "true"}});
    const auto enumeration = com::get(*prepare("state"), &IKvWatchValue::get_Type);
    EXPECT_EQ(com::get(*prepare("16 state_t & cast ->"), &IKvWatchValue::get_Type), enumeration);
    EXPECT_EQ(com::get(*prepare("i state_t & cast ->"), &IKvWatchValue::get_Type), enumeration);
}

TEST_F(Expressions, HaveStringsNoLongerThanTheirType) {
    expectShown({{"s", "\"abc\""},
                 {"s \"abc\" =", "true"},
                 {"\"abd\" s >", "true"},
                 {"s sys .name +", "\"abcok\""},
                 {"chars \"abc\" =", "true"},
                 {"chars s =", "false"},
                 {"rubbish", "\"xyz\""},
                 {"rubbish s +", "\"xyzabc\""}});
}

TEST_F(Expressions, ReadProperties) {
    expectShown({{"sys .timer", "50"},
                 {"100 sys .timer neg -", "150"},
                 {"sys .name", "\"ok\""},
                 {"sys .corner .y", "6"},
                 {"sys .secret", "13: cannot read write-only property"}});
}

TEST_F(Expressions, ChooseAmongAnyKindsOfOperands) {
    const std::pair<const char*, bool> conditions[] = {{"1", true},     {"i", true},      {"a i []", true},
                                                       {"r", true},     {"p", true},      {"0", false},
                                                       {"zero", false}, {"i 1 -", false}, {"second .next", false}};
    const Row alternatives[] = {{"5", "5"},         {"i", "1"},           {"count", "30"},     {"a i []", "20"},
                                {"9 i i + -", "7"}, {"sys .timer", "50"}, {"zero 2 3 ?:", "3"}};
    for (const auto& [condition, isTrue] : conditions)
        for (const Row& middle : alternatives)
            for (const Row& last : alternatives) {
                const std::string words = text::format("%s %s %s ?:", condition, middle.words, last.words);
                EXPECT_EQ(shown(words), (isTrue ? middle : last).expected) << words;
            }
    expectShown({{"100 i 2 3 ?: -", "98"},
                 {"zero first second ?: .value", "8"},
                 {"i m 0 [] m 1 [] ?: i []", "12"},
                 {"zero q a ?: i []", "20"},
                 {"i a q ?: ->", "10"}});
}

TEST_F(Expressions, MeasureWithoutReading) {
    expectShown({{"sizeof( a )", "8"},
                 {"sizeof( b )", "6"},
                 {"sizeof( center )", "4"},
                 {"sizeof( m i [] )", "6"},
                 {"sizeof( p -> .next -> )", "6"},
                 {"sizeof( point )", "4"},
                 {"sizeof( node .next -> )", "6"},
                 {"sizeof( sys .secret )", "1"},
                 {"sizeof( sys .secret r + )", "4"},
                 {"sizeof( sizeof( i ) i + )", "2"}});
    EXPECT_EQ(reader->reads, 0u);
    EXPECT_EQ(shown("sizeof( a ) i +"), "9");
}

TEST_F(Expressions, OfNumbersDontLookLikeCharacters) {
    for (const EKvLang language : {EKvLang_Basic, EKvLang_C}) {
        speak(language);
        for (const char* words : {"2 3 +", "5 neg", "sizeof( i )"})
            EXPECT_EQ(KindOf(com::get(*prepare(words), &IKvWatchValue::get_Type)), EKvType_Int16) << words;
    }
}

TEST_F(Expressions, FollowTheRulesOfTheirLanguage) {
    speak(EKvLang_Basic);
    expectShown({{"Sys .Timer", "50"},
                 {"ORIGIN .X", "3"},
                 {"state state_busy =", "true"},
                 {"state_lost", "-2"},
                 {"140 Point & cast -> .Y", "4"},
                 {"flag not", "false"},
                 {"1 2 > not", "true"},
                 {"flag i 0 < and not", "true"},
                 {"i not", "-2"},
                 {"flag 4 and", "true"}});
    speak(EKvLang_C);
    expectShown({{"I", "13: identifier 'I' not found"},
                 {"state_busy", "13: identifier 'state_busy' not found"},
                 {"sizeof( Node )", "13: identifier 'Node' not found"},
                 {"sys .Timer", "13: 'Timer' is not a member of 'sys'"},
                 {"first .Value", "13: 'Value' is not a member of 'node'"}});
}

TEST_F(Expressions, PreferTheirOwnLanguageAmongTypesOfOneName) {
    const auto structure = [&](EKvType kind, const char* name, EKvType member) {
        const auto type = named(kind, name).as<IKvStructType>();
        type->AddMember(Bstr("x"), simple(member).get(), 0, nullptr);
        type->Complete();
    };
    structure(EKvType_Struct, "HEADER", EKvType_Int8);
    structure(EKvType_StructB, "header", EKvType_Int32);
    structure(EKvType_Struct, "Header", EKvType_Int16);
    speak(EKvLang_Basic);
    expectShown(
        {{"sizeof( header )", "4"}, {"sizeof( node )", "13: type of identifier 'node' not supported in Kavor BASIC"}});
}

TEST_F(Expressions, TellWhenTheOtherLanguageIsNeeded) {
    const struct {
        EKvLang language;
        const char *words, *expected;
        bool isIncompatible;
    } rows[] = {{EKvLang_C, "origin .x", "3", false}, // as a program in C may write it
                {EKvLang_C, "zz", "13: identifier 'zz' not found", false},
                {EKvLang_C, "b 0 []", "3", false},
                {EKvLang_Basic, "a", "13: type of identifier 'a' not supported in Kavor BASIC", true},
                {EKvLang_Html, "A", "{8}", false}};
    for (const auto& row : rows) {
        speak(row.language);
        EXPECT_EQ(shown(row.words), row.expected);
        EXPECT_EQ(com::get(*watch, &IKvWatch::get_IsIncompatibleLanguage), row.isIncompatible) << row.words;
    }
}

TEST_F(Expressions, AreRefusedWithAReason) {
    expectShown({{"", "13: watch program is empty"},
                 {"point", "13: cannot push this kind of value"},
                 {"main", "13: cannot push this kind of value"},
                 {"sys", "13: cannot push this kind of value"},
                 {"<u1> 1 +", "13: cannot push this kind of value"},
                 {"i sys 1 ?:", "13: cannot push this kind of value"},
                 {"neg", "13: not enough arguments on stack for unary operator"},
                 {"1 +", "13: not enough arguments on stack for binary operator"},
                 {"1 <", "13: not enough arguments on stack for relational operator"},
                 {"<u1> cast", "13: not enough arguments on stack for cast operator"},
                 {"1 2 ?:", "13: not enough arguments on stack for conditional operator"},
                 {".x", "13: not enough arguments on stack for member operator"},
                 {"1 array", "13: not enough arguments on stack for array element count operator"},
                 {"1 string", "13: not enough arguments on stack for string max length operator"},
                 {"sizeof( )", "13: "},
                 {"sizeof( i neg", "13: sizeof operator is not closed"},
                 {"sizeof( i neg 1 ) +", "not enough arguments on stack"},
                 {"r not", "13: invalid operator for this type(s)"},
                 {"i ->", "13: invalid operator for this type(s)"},
                 {"s 1 *", "13: invalid operator for this type(s)"},
                 {"sys 1 +", "13: invalid operator for this type(s)"},
                 {"origin 1 =", "13: invalid operator for this type(s)"},
                 {"main &", "13: invalid argument for unary operator"},
                 {"sys neg", "13: invalid argument for unary operator"},
                 {"main <u1> cast", "13: invalid argument for cast operator"},
                 {"p .value", "13: member operator is not available for this type"},
                 {"origin .z", "13: 'z' is not a member of 'point'"},
                 {"<u1> i array", "13: cannot apply array element operator to these values"},
                 {"<u1> -1 array", "13: cannot apply array element operator to these values"},
                 {"<u1> 200000000 array", "13: this is larger than the memory"},
                 {"1 1 string", "13: cannot apply string max length operator to these values"}});
}

// The watch compilers never make most of these.
TEST_F(Expressions, EndWhateverTheirNodesAre) {
    const std::vector<std::string> words =
        text::split("0 1 2.5 \"x\" i a m b s chars center count q p first sys main point state_t <v> <u1> neg not & -> "
                    "+ - / and [] "
                    "= < cast sizeof( ) ?: array string .x .next .bits .name .corner .secret",
                    ' ');
    std::mt19937 random(1);
    for (int round = 0; round < 20'000; ++round) {
        speak(round % 2 ? EKvLang_Html : EKvLang_HtmlC);
        std::string program;
        for (size_t count = 1 + random() % 6; count; --count)
            program += words[random() % words.size()] + " ";
        EXPECT_FALSE(shown(program).ends_with("completions")) << program;
    }
}

}
