#include "basko/test/parsing.h"

namespace {

// On top of the platform and these declarations.
void expectAnswers(EKvCodeAssist question, std::initializer_list<Case> cases) {
    static const Ref<IKvModule> declarations = Parsing(platformModule())
                                                   .parse(R"(
        enum Kind  round  square  end enum
        type Point  x as short  kind as Kind  end type
        dim k as Kind
        dim flag as boolean
        dim n as integer
        dim grid(2, 2) as Point
        declare function f(a as byte, b as Kind) as Point
        declare sub g(a as byte, b as byte, c as byte))")
                                                   .module;
    for (const Case& one : cases)
        EXPECT_EQ(Parsing(declarations).ask(question, one.text), one.outcome) << one.text;
}

}

TEST(QuickInfo, IsTheSameFromAReparsePoint) {
    const Ref<IKvModule> whole = Parsing().parse(exampleText).module;
    for (const LONG startLine : {0, 8}) {
        const auto ask = [&](LONG column) {
            Parsing parsing(startLine ? whole : nullptr);
            parsing.parser->put_StartLine(startLine);
            return parsing.ask(EKvCodeAssist_QuickInfo, exampleText, 9, column);
        };
        EXPECT_THAT(ask(6), testing::MatchesRegex("const a = .*16.* @9:6-9:7"));
        EXPECT_EQ(ask(12), "unknown identifier: nosuch @9:10-9:16");
    }
}

TEST(QuickInfo, NamesWhatIsAtTheMarker) {
    expectAnswers(EKvCodeAssist_QuickInfo,
                  {
                      {"dim v|v as byte", "vv as byte @0:4-0:6"},
                      {"sub s(|n as word)", "n as word @0:6-0:7"},
                      {"sub s(n as word)\n n| = 1\nend sub", "n as word @1:1-1:2"},
                      {"|n = 1", "n as integer @0:0-0:1"},
                      {"dim p as type Po|int", "type Point @0:14-0:19"},
                      {"dim p as |n", "'n' is not a type @0:9-0:10"},
                      {"type |t\n m as byte\nend type", "type t @0:5-0:6"},
                      {"type t\n |m as byte\nend type", "t.m as byte @1:1-1:2"},
                      {"property o.|p get = syscall(1) as byte end property", "property o.p as byte @0:9-0:12"},
                      {"sub s\n lamp.chan|nel = 1\nend sub", "property lamp.channel as byte @1:1-1:13"},
                      {"sub s(byptr p(2) as Point)\n p(1).|x = 1", "Point.x as integer @1:1-1:7"},
                      {"n = f(1, round).|x", "Point.x as integer @0:4-0:17"},
                      {"sub s\n aga|in: goto again", "none"},
                      {"n = grid(0, 0).no|such", "none"},
                  });
}

TEST(AutoComplete, OffersWhatMayComeNext) {
    expectAnswers(EKvCodeAssist_AutoComplete,
                  {
                      {"dim b as ", "5 types @0:9"},
                      {"dim b as by", "5 types @0:9"},
                      {"function h() as |\nend function", "5 types @0:16"},
                      {"include \"sh", "6 files @0:9"},
                      {"include \"sh|\ndim a as byte", "6 files @0:9"},
                      {"include ", "none"},
                      {"display.", "4 object display @0:8"},
                      {"sub w display.|pr end sub", "4 object display @0:14"},
                      {"sub w lamp.| end sub", "4 object lamp @0:11"},
                      {"sub s(byref center as Point)\n center.", "3 type Point @1:8"},
                      {"function h as Point\n h.", "3 type Point @1:3"},
                      {"grid(1, 1).", "3 type Point @0:11"},
                      {"grid(1).", "none"},
                      {"k = ", "2 enum Kind @0:4"},
                      {"sub s\n grid(0)(0).kind = |\nend sub", "2 enum Kind @1:19"},
                      {"dim q as Kind = ", "2 enum Kind @0:16"},
                      {"if flag <> ", "1 boolean @0:11"},
                      {"property o.p get = syscall(1) as Kind end property\no.p = ", "2 enum Kind @1:6"},
                      {"n = f(1, ", "2 enum Kind @0:9"},
                      {"for k = round to ", "2 enum Kind @0:17"},
                      {"sub s\n select case k\n case round, ", "2 enum Kind @2:13"},
                      {"n = ", "none"},
                  });
}

TEST(ArgumentTip, IsThatOfTheInnermostOpenCall) {
    expectAnswers(EKvCodeAssist_ArgumentTip, {
                                                 {"display.print(\"a\", ", "display.print 1 @0:13"},
                                                 {"display.print(\"a", "display.print 0 @0:13"},
                                                 {"display.print(\"a\", 1, 2)", "none"},
                                                 {"sub s\n g(1 +) |\nend sub", "none"},
                                                 {"sub s\n g(1, |2, 3)\n g(4, 5, 6)\nend sub", "g 1 @1:2"},
                                                 {"sub s\n g(1,\n 2, |\nend sub", "g 2 @1:2"},
                                                 {"g(1, f(2, 3", "f 1 @0:6"},
                                                 {"g(1, f(2, 3), ", "g 2 @0:1"},
                                                 {"g(1, f(2, 3).x + |f(4, 5), 6)", "g 1 @0:1"},
                                                 {"g(1, f(2, |3), 6)", "f 1 @0:6"},
                                                 {"g(grid(1, 1).x + grid(1, ", "g 0 @0:1"},
                                                 {"g|(1)", "none"},
                                             });
}

TEST(Snippet, CompletesTheBlockThatLacksItsEnd) {
    expectAnswers(EKvCodeAssist_Snippet,
                  {
                      {"sub s", "()\n\t@\nend sub"},
                      {"sub s(a as byte)|\nsub t\nend sub", "\n\t@\nend sub"},
                      {"function h", "() as @@\n\t\nend function"},
                      {"function h(a as byte)", " as @@\n\t\nend function"},
                      {"function h as byte", "\n\t@\nend function"},
                      {"declare function h", "() as @@"},
                      {"enum e", "\n\t@\nend enum"},
                      {"type t|\nsub s\nend sub", "\n\t@\nend type"},
                      {"sub s\n if n|\nend sub", " then\n\t@\nend if"},
                      {"sub s\n if n then", "\n\t@\nend if"},
                      {"sub s\n if n == 1 then", "\n\t@\nend if"},
                      {"sub s\n if n then\n  if n then|\n end if\nend sub", "\n\t@\nend if"},
                      {"sub s\n select case k", "\ncase round:\n\t@\ncase square:\n\t\nend select"},
                      {"sub s\n select case n|\nend sub", "\ncase else:\n\t@\nend select"},
                      {"sub s\n for n = 1 to 2", "\n\t@\nnext n"},
                      {"sub s\n for n = 1 to 2 step 3|\nend sub", "\n\t@\nnext n"},
                      {"sub s\n while n > 0|\n while n\n wend\nend sub", "\n\t@\nwend"},
                      {"sub s\n do until n", "\n\t@\nloop"},
                      {"sub s|\nend sub", "none"},
                      {"function h|\nend function", "none"},
                      {"sub s|\n  n = 1", "none"},
                      {"enum e|\nend enum", "none"},
                      {"sub s\n if n then|\n else\n end if\nend sub", "none"},
                      {"sub s\n if n| then n = 1", "none"},
                      {"sub s\n if n or", "none"},
                      {"sub s\n select case k|\n end select", "none"},
                      {"sub s\n select case n|\n case 1\n  next\n end select", "none"},
                      {"sub s\n for n = 1 to 2|\n next", "none"},
                      {"sub s\n while n|\n wend", "none"},
                      {"sub s\n do|\n loop", "none"},
                      {"sub s\n do\n", "none"},
                  });
}

TEST(Page, AnswersInEveryBlockOfALine) {
    const char* const code =
        "#line 1:3\r\n dim a as byte \r\n#line 1:25\r\n a = lamp. \r\n#line 1:50\r\n if a then \r\n";
    const auto ask = [&](EKvCodeAssist question, LONG column) {
        Parsing page(platformModule());
        page.parser->put_IsHtml(VARIANT_TRUE);
        return page.ask(question, code, 0, column);
    };
    EXPECT_EQ(ask(EKvCodeAssist_AutoComplete, 34), "4 object lamp @0:34");
    EXPECT_EQ(ask(EKvCodeAssist_QuickInfo, 53), "a as byte @0:53-0:54");
}
