#include "vexa/assistant/search/matching.h"
#include "vexa/assistant/search/placement.h"
#include "vexa/assistant/search/result_page.h"
#include "vexa/assistant/search/search_history.h"

#include <gtest/gtest.h>

using namespace vexa;

namespace {

// So many hits that are called alike; without a file they are the platform's.
struct Hits {
    SearchHit::Kind kind;
    std::string name;
    int count = 1;
    std::string file = "m";
};

SearchResults resultsOf(const std::vector<Hits>& all) {
    SearchResults results;
    for (const Hits& hits : all)
        for (int index = 0; index < hits.count; ++index)
            results.add({.kind = hits.kind, .name = hits.name, .html = hits.name, .projectFile = hits.file});
    return results;
}

// "#Title|##Subtitle|entry@note*3"
std::string describe(std::span<const ResultRow> rows) {
    std::string text;
    for (auto row = rows.begin(); row != rows.end();) {
        const auto next =
            std::find_if(row, rows.end(), [&](const ResultRow& other) { return other.html != row->html; });
        text += (text.empty() ? "" : "|") + std::string(row->kind == ResultRow::entry ? 0 : row->kind + 1, '#');
        text += plainTextOf(row->html) + (row->note.empty() ? "" : "@" + row->note);
        if (next - row > 1) text += "*" + std::to_string(next - row);
        row = next;
    }
    return text;
}

}

TEST(Matching, FollowsModeAndCase) {
    using enum SearchOptions::Mode;
    const std::tuple<const char*, SearchOptions, const char*, const char*> cases[] = {
        {"SYS", {substring}, "on_sys_sys", "on_<b>sys</b>_sys"},
        {"SYS", {substring, true}, "on_sys", ""},
        {"sys", {beginning}, "on_sys", ""},
        {"on", {beginning}, "On_sys", "<b>On</b>_sys"},
        {"on", {wholeWord}, "on.x", ""},
        {"on", {wholeWord}, "ON", "<b>ON</b>"},
        {"é", {substring}, "<É>&.kbs", "&lt;<b>É</b>&gt;&amp;.kbs"},
    };
    for (const auto& [query, options, name, html] : cases) {
        const auto match = NameMatcher(query, options).MatchSearchText(name);
        EXPECT_EQ(match ? withBoldPart(name, *match) : "", html) << query << " in " << name;
    }
}

TEST(Matching, MakesTheNameBoldAndNothingElse) {
    const std::tuple<const char*, const char*, TextRange, const char*> cases[] = {
        {"<font>sub</font> f()", "f", {0, 1}, "<font>sub</font> <b>f</b>()"},
        {"<font>sub</font> s(s)", "s", {0, 1}, "<font>sub</font> <b>s</b>(s)"},
        {"string&lt;5&gt;&amp; amp", "amp", {1, 3}, "string&lt;5&gt;&amp; a<b>mp</b>"},
        {"<i>ser</i>.<i>baud</i>", "ser.baud", {1, 6}, "<i>s<b>er</b></i><b>.</b><i><b>ba</b>ud</i>"},
        {"other", "the", {0, 3}, "other"},
    };
    for (const auto& [declaration, name, part, html] : cases)
        EXPECT_EQ(FormatHighlightedItem(declaration, name, part), html);
}

TEST(ResultPage, BeginsWithWhatCanBeDoneWithTheText) {
    EXPECT_EQ(describe(BuildPage({}, {})), "");
    EXPECT_EQ(describe(BuildPage({}, {"<a>"})), "#File Search|Find next <a>|Find <a> in all files...");
    EXPECT_EQ(describe(BuildPage({}, {.query = "1", .offersLine = true, .offersChat = true})),
              "#File Search|Goto Line 1|Find next 1|Find 1 in all files...|#Manual|Ask for 1 in chat...");
}

TEST(ResultPage, SharesItsRowsAmongTheGroups) {
    using enum UstLayout;
    const std::vector<Hits> mixed{{SearchHit::procedure, "call", 50, ""},
                                  {SearchHit::file, "f", 1, ""},
                                  {SearchHit::procedure, "p", 2},
                                  {SearchHit::local, "v"},
                                  {SearchHit::type, "t"},
                                  {SearchHit::method, "o.m", 1, ""}};
    const std::tuple<std::vector<Hits>, UstLayout, int, const char*> cases[] = {
        {mixed, flat, 10,
         "#Project Files|f|#Procedures|p@m*2|call@[platform]|Show all 52...|#Variables & Constants|v@m|#Types|t@m|"
         "#Objects|o.m@[platform]"},
        {mixed, twoGroups, 15, "#Project Files|f|#Project Items|p@m*2|v@m|t@m|#Platform Items|call*5|Show all 51..."},
        {mixed, nested, 20,
         "#Project Files|f|#Project Items|##Procedures|p@m*2|##Variables & Constants|v@m|##Types|t@m|"
         "#Platform Items|##Procedures|call*4|Show all 50...|##Objects|o.m"},
        {{{SearchHit::type, "t", 50}}, flat, 14, "#Types|t@m*32|Show all 50..."},
        {{{SearchHit::type, "t", 32}}, nested, 14, "#Project Items|##Types|t@m*32"},
        {{{SearchHit::type, "t", 50}}, twoGroups, 14, "#Project Items|t@m*16|Show all 50..."},
    };
    for (const auto& [hits, layout, rowCount, page] : cases) {
        const SearchResults results = resultsOf(hits);
        const std::vector<ResultRow> rows = BuildPage(results, {"q", layout, rowCount});
        EXPECT_EQ(describe(std::span(rows).subspan(3)), page);
    }
    EXPECT_EQ(describe(ShowAllOfGroup(resultsOf(mixed), flat, 1)), "Go back...|#Procedures|p@m*2|call@[platform]*50");
    EXPECT_EQ(describe(ShowAllOfGroup(resultsOf(mixed), twoGroups, 2)), "Go back...|#Platform Items|call*50|o.m");
}

TEST(ResultPage, OffersWhatFitsTheKindOfHit) {
    const std::tuple<SearchHit::Kind, const char*, std::string> cases[] = {
        {SearchHit::file, "", "Open this File|"},
        {SearchHit::procedure, "m", "Go to Definition|Show in Browser|"},
        {SearchHit::procedure, "", ""},
        {SearchHit::variable, "m", "Add to Watch|Go to Definition|Show in Browser|"},
        {SearchHit::variable, "", "Add to Watch|"},
        {SearchHit::constant, "m", "Go to Definition|"},
        {SearchHit::type, "m", "Go to Definition|"},
        {SearchHit::method, "m", "Open in Docs|"},
        {SearchHit::property, "", "Add to Watch|Open in Docs|"},
    };
    for (const auto& [kind, file, first] : cases) {
        std::string labels;
        for (const SearchAction& action : actionsOf({.kind = kind, .name = "x", .html = "", .projectFile = file}))
            labels += labelOf(action) + "|";
        EXPECT_EQ(labels, first + "Find \"x\" in this file|Find \"x\" in all files|");
    }
}

TEST(ResultPage, StaysOnTheScreen) {
    const std::tuple<QRect, bool, QSize, QRect> cases[] = {
        {{100, 50, 200, 20}, true, {300, 100}, {100, 72, 500, 100}},
        {{100, 50, 200, 20}, true, {2000, 2000}, {100, 72, 890, 720}},
        {{700, 50, 200, 20}, true, {600, 100}, {300, 72, 600, 100}},
        {{100, 700, 600, 20}, false, {300, 100}, {100, 598, 600, 100}},
        {{100, 700, 600, 20}, false, {300, 2000}, {100, 0, 600, 698}},
    };
    for (const QPoint screen : {QPoint(0, 0), QPoint(1920, 200)})
        for (const auto& [box, isBelow, content, place] : cases)
            EXPECT_EQ((PopupRoom{{screen, QSize(1000, 800)}, box.translated(screen), isBelow, 500}.place(content)),
                      place.translated(screen));
}

TEST(SearchHistory, IsARingOfFive) {
    // Letters are added, "<" steps back and ">" forward.
    const std::pair<std::string, const char*> cases[] = {
        {"<>", "--"},    {"ab>>>", "aba"},         {"abca<<<<", "cbac"},
        {"abcde>", "a"}, {"abcdef>>>>>", "bcdef"}, {"abcdefg<<", "fe"},
    };
    for (const auto& [steps, expected] : cases) {
        SearchHistory history;
        std::string seen;
        for (const char step : steps)
            if (step == '<' || step == '>')
                seen += history.StepHistory(step == '<' ? SearchHistory::back : SearchHistory::forward).value_or("-");
            else
                history.AddToHistory({step});
        EXPECT_EQ(seen, expected) << steps;
    }
}
