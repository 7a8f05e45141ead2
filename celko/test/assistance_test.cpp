#include "celko/test/parsing.h"

namespace {

const std::string declarations =
    "enum E { RED, GREEN } e; struct S { E e : 4; union { int a; }; S* next; } s, *p, *list[2];"
    "bool b; int count; int f(int a, E e, int c); int g(); int h(bool b);\n";

void expectAll(EKvCodeAssist question, std::initializer_list<Case> cases) {
    for (const Case& one : cases)
        EXPECT_EQ(Parsing(platformModule()).ask(question, declarations + "E main() {\n" + one.text), one.outcome)
            << one.text;
}

TEST(QuickInfo, TellsWhatTheNameAtTheMarkerIs) {
    expectAll(EKvCodeAssist_QuickInfo, {
                                           {"|count = 1;", "int count; @2:0-2:5"},
                                           {"co|unt = 1;", "int count; @2:0-2:5"},
                                           {"count| = 1;", "int count; @2:0-2:5"},
                                           {"count |  = 1;", "none"},
                                           {"char count; count|++;", "char count; @2:12-2:17"},
                                           {"p->next->|a = 1;", "int S.a; @2:0-2:10"},
                                           {"count = (*p).ne|xt[1].a;", "struct S* S.next; @2:8-2:17"},
                                           {"count = -p[0].next->|a;", "int S.a; @2:9-2:21"},
                                           {"|S t;", "struct S; @2:0-2:1"},
                                           {"enum |E t;", "enum E; @2:5-2:6"},
                                           {"struct |T { int i; };", "struct T; @2:7-2:8"},
                                           {"struct { int |i : 2; } t;", "int <unnamed>.i:2; @2:13-2:14"},
                                           {"int |v[] = {1, 2};", "int v[2]; @2:4-2:5"},
                                           {"} void k(long |l) {}", "long l; @2:14-2:15"},
                                           {"count = z|z + 1;", "unknown identifier: zz @2:8-2:10"},
                                           {"z|z = 1;", "'zz' is not a type @2:0-2:2"},
                                           {"count = 1 wh|ile", "expected ';' before 'while' @2:10-2:15"},
                                           {"}\n#include <n|o>", "cannot find include file 'no' @3:9-3:13"},
                                       });
}

TEST(QuickInfo, ShowsThePlatformAsCWithItsComments) {
    Parsing parsing(platformModule());
    EXPECT_THAT(parsing.ask(EKvCodeAssist_QuickInfo, "void f() { display.pr|int(\"a\", 0, 0); }"),
                testing::MatchesRegex(".* __syscall display\\.print\\(string& text, unsigned int .*\\); @0:11-0:24"));
    const auto item = com::get(*com::get(*parsing.parser, &IKvParser::get_QuickInfo), &IKvQuickInfo::get_SrcItem);
    const std::string comment = com::get(*com::get(*item, &IKvSrcItem::get_PrimaryDecl), &IKvDecl::get_Comment);
    EXPECT_NE(comment, "");
    EXPECT_THAT(servedC.formatItem(item, EKvFormat_Comment), testing::EndsWith(";<hr color=#c0c0c0>" + comment));
    EXPECT_THAT(servedC.formatItem(Parsing().parse("int a; // a < b").item("a"), EKvFormat_Tooltip),
                testing::EndsWith(">a &lt; b"));
}

TEST(Completion, ListsWhatMayComeNext) {
    expectAll(EKvCodeAssist_AutoComplete,
              {
                  {"e == ", "2 enum E @2:5"},
                  {"if (p->e != GR", "2 enum E @2:12"},
                  {"e =  | RED;", "2 enum E @2:5"},
                  {"b = ", "1 bool @2:4"},
                  {"E x = ", "2 enum E @2:6"},
                  {"E x[] = {RED, ", "2 enum E @2:14"},
                  {"return ", "2 enum E @2:7"},
                  {"f(1, ", "2 enum E @2:5"},
                  {"h(|);", "1 bool @2:2"},
                  {"switch (e) { case ", "2 enum E @2:18"},
                  {"switch (e) { case RED: switch (b) {} case ", "7 words of level 2 @2:42"},
                  {"p->", "3 struct S @2:3"},
                  {"list[0]->ne|xt = 0;", "3 struct S @2:9"},
                  {"s.", "3 struct S @2:2"},
                  {"s.no = 1;\ncount = 1\nif (b)) g();\nfor (b, b) g();\nif b {\n}\nf(1\ns.", "3 struct S @9:2"},
                  {"far(\ns.", "3 struct S @3:2"},
                  {"sock.", "4 object sock; @2:5"},
                  {"p.", "7 words of level 1 @2:2"},
                  {"count = ", "7 words of level 1 @2:8"},
                  {"cou", "7 words of level 1 @2:3"},
                  {"{ {} cou| } }", "7 words of level 2 @2:8"},
                  {"{|}", "7 words of level 2 @2:1"},
                  {"{}|", "7 words of level 1 @2:2"},
                  {"for (;;) ; co|u", "7 words of level 1 @2:13"},
                  {"for (int i; i < ", "7 words of level 2 @2:16"},
                  {"} ", "7 words of level 0 @2:2"},
                  {"}\n#include \"", "6 files @3:10"},
                  {"}\n#includeb \"sh|\nint i;", "6 files @3:11"},
                  {"#include <sub/s", "6 files @2:10"},
                  {"#include <s|h>", "6 files @2:10"},
                  {"#include ", "6 files @2:9"},
              });
}

TEST(ArgumentTip, IsThatOfTheInnermostOpenCall) {
    expectAll(EKvCodeAssist_ArgumentTip, {
                                             {"f(", "f 0 @2:1"},
                                             {"f(1, ", "f 1 @2:1"},
                                             {"f(1|, RED, 3);", "f 0 @2:1"},
                                             {"f(1, RED, |g());", "f 2 @2:1"},
                                             {"f(1, h(|), 3);", "h 0 @2:6"},
                                             {"f(1, zz(", "f 1 @2:1"},
                                             {"display.print(\"a\", ", "display.print 1 @2:13"},
                                             {"f(1, g(), ", "none"},
                                             {"f(1, RED, 3)", "none"},
                                             {"f|(1);", "none"},
                                             {"f(1 }\nvoid k() { ", "none"},
                                         });
}

TEST(Snippet, IsTheBodyThatIsMissing) {
    expectAll(EKvCodeAssist_Snippet,
              {
                  {"switch (e)", "\n{\ncase RED:\n\t@\n\tbreak;\n\ncase GREEN:\n\t\n\tbreak;\n\ndefault:\n\t\n}"},
                  {"switch (count)|\nb = 1; }", "\n{\ndefault:\n\t@\n}"},
                  {"switch (e)|\n{ }", "none"},
                  {"} void k(int a)", "\n{\n\t@\n}"},
                  {"} void k()|\n#include \"none\"\nvoid l() {}", "\n{\n\t@\n}"},
                  {"} void k()|\n{ }", "none"},
                  {"} void k()\n", "none"},
                  {"} struct T", "\n{\n\t@\n};"},
                  {"enum", "\n{\n\t@\n};"},
                  {"union U| { int i; };", "none"},
              });
}

TEST(Assistance, ReadsNoItemBehindTheMarker) {
    Parsing parsing;
    parsing.ask(EKvCodeAssist_QuickInfo, "int a; | // comment\nint b;");
    EXPECT_EQ(parsing.globals(), "int a;");
}

TEST(Assistance, InAPageKnowsTheVariablesOfEarlierBlocks) {
    const auto ask = [](EKvCodeAssist question, LONG column) {
        Parsing page(platformModule());
        com::check(page.parser->put_IsHtml(VARIANT_TRUE));
        return page.ask(question, "#line 2:3\r\nint day;\r\n#line 2:21\r\nday = clock.", 1, column);
    };
    EXPECT_EQ(ask(EKvCodeAssist_QuickInfo, 21), "int day; @1:20-1:23");
    EXPECT_EQ(ask(EKvCodeAssist_AutoComplete, 32), "4 object clock; @1:32");
    EXPECT_EQ(ask(EKvCodeAssist_AutoComplete, 2), "7 words of level 1 @1:2");
}

TEST(Assistance, FromAReparsePointIsAsFromTheFirstLine) {
    Parsing whole(platformModule());
    whole.parse(everyConstruct);
    ASSERT_GT(whole.reparsePoints().size(), 15u);
    const Words lines = text::split(everyConstruct, '\n');
    for (LONG line = 0; line < std::ssize(lines); ++line)
        for (LONG column = line % 2; column <= std::ssize(lines[line]); column += 2) {
            const EKvCodeAssist question = column % 3 ? EKvCodeAssist_QuickInfo : EKvCodeAssist_AutoComplete;
            const LONG start = com::call(*whole.module, &IKvModule::FindReparsePoint, line);
            Parsing resumed(start ? whole.module : platformModule());
            com::check(resumed.parser->put_StartLine(start));
            ASSERT_EQ(resumed.ask(question, everyConstruct, line, column),
                      Parsing(platformModule()).ask(question, everyConstruct, line, column));
        }
}

}
