#include "vexa/editor/control/colours.h"
#include "vexa/editor/text/text_search.h"
#include "vexa/editor/text/words.h"

#include <gtest/gtest.h>

using namespace vexa;

TEST(TextSearch, FindsInEveryAlphabet) {
    const struct {
        std::string wanted;
        TextSearch::Options options;
        std::string text, marked;
    } cases[] = {
        {"école", {}, "ÉCOLE École ecole", "[ÉCOLE] [École] ecole"},
        {"école", {.matchCase = true}, "ÉCOLE école", "ÉCOLE [école]"},
        {"мир", {}, "МИР", "[МИР]"},
        {"count",
         {.wholeWord = true},
         "counter _count écount counté (Count)",
         "counter _count écount counté ([Count])"},
        {"a", {.wholeWord = true}, "a—a", "[a]—[a]"},
        {"aa", {}, "aaaaa", "[aa][aa]a"},
        {"\xFF", {}, "a\xFF\xFE", "a[\xFF]\xFE"},
        {"abc", {}, "ab", "ab"},
        {"", {}, "abc", "abc"},
    };
    for (const auto& [wanted, options, text, marked] : cases) {
        std::string result = text;
        const auto hits = TextSearch(wanted, options).all(text, {0, int(text.size())});
        for (auto hit = hits.rbegin(); hit != hits.rend(); ++hit)
            result.insert(size_t(hit->end), "]").insert(size_t(hit->start), "[");
        EXPECT_EQ(result, marked);
    }
}

TEST(TextSearch, StaysInsideTheRangeButSeesWordsBeyondIt) {
    EXPECT_EQ(TextSearch("ab", {}).last("ab ab ab", {0, 7}), (TextRange{3, 5}));
    EXPECT_FALSE(TextSearch("ab", {.wholeWord = true}).first("abc", {0, 2}));
}

TEST(Words, AreFoundAroundAPosition) {
    EXPECT_EQ(wordAround("a größe_1+b", 4), (TextRange{2, 11}));
    EXPECT_EQ(wordAround("a + b", 2), (TextRange{2, 2}));
    EXPECT_EQ(DottedWordAt("x = ser.baudrate", 12), "ser.baudrate");
    EXPECT_EQ(DottedWordAt("x = ser.baudrate", 4), "");
    EXPECT_EQ(DottedWordAt("s$ = 1", 1), "s$");
    EXPECT_EQ(DottedWordAt("s", 0), "");
}

TEST(Colours, AreShadedAndBlended) {
    EXPECT_EQ(AdjustColorBrightness({200, 100, 19}, 100), QColor(255, 200, 38));
    EXPECT_EQ(AdjustColorBrightness({200, 100, 19}, -5), QColor(190, 95, 19));
    EXPECT_EQ(BlendColors({255, 207, 67}, {247, 247, 247}, 1, 50), QColor(254, 207, 70));
}
