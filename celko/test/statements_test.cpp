#include "celko/test/parsing.h"
#include "testing/code/browser_stand_in.h"

#include <future>

namespace {

const std::string ownNames = "struct S { int a; struct S* next; } s, *list[2]; int n; int f(int a, int b);\n";

// The marked texts of the second line.
std::string markedIn(const std::string& line, bool isPage = false) {
    Parsing parsing;
    com::check(parsing.parser->put_IsHtml(variantBool(isPage)));
    parsing.parse(ownNames + line);
    EXPECT_TRUE(parsing.isAtGlobalScope());
    Words words;
    for (const Ref<IKvError>& mark : itemsOf(com::get(*parsing.parser, &IKvParser::get_ErrorList)))
        words.push_back(line.substr(com::get(*mark, &IKvError::get_Col), com::get(*mark, &IKvError::get_Length)));
    return join(words);
}

TEST(Statements, MarkWhatIsUnknownAndGoOnWhereTheyCan) {
    for (const Case& one : std::initializer_list<Case>{
             {"x = y; n = z + f(u, 1);", "x z u"},
             {"{ int i; } n = i;", "i"},
             {"for (int i = 0; ; ) if (n) n = 1; else n = i; n = i;", "i"},
             {"if (n) int i; n = i;", "i"},
             {"if (n) do n++; while (n); else l: goto l; else n = z;", "z"},
             {"switch (n) { case 1: int i; i = 1; case 2: n = i; }", "i"},
             {"list[n]->next->a = (*list[0]).a; n = z;", "z"},
             {"{ s->a = y; } { list[0].a = y; } { s.b = y; } { n(y); } n = z;", "z"},
             {"{ f(1, 2, 3); } { f(); f(1); } n = z;", "3 z"},
             {"{ n = 1 2; n = y; } n = z;", "2 y z"},
             {"s.b = 1; n = x; if ((s->a) > 1) { n = y; } for (int i = 0; i < (n(1)); i++) { i = z; }", "x y z"},
             {"{ return 1 } { break } { case } n = z;", "z"},
             {"if (n)) { n = x; } if n { n = y; } for (int i = 0; i < n { i = z; } T t = {1, 2};", "x n y { z T"},
             {"s. for (int i = 0; i < n; i++) n = i; int for (int i = 0; i < n; i++) n = z;", "for z"},
             {"T t = {1, 2}; int v[1] = {1, {2}}; struct { W w; int i; } u; n = z;", "T W z"},
             {"{ goto ; } { do ; if } { while n } { if (n; } { switch (n) ; }", "; if } n ; ;"},
         })
        EXPECT_EQ(markedIn("void g() { " + one.text + " } int last = n;"), one.outcome) << one.text;
}

TEST(Statements, OfAPageStandInAScopeOfTheirOwnAndFailAlone) {
    EXPECT_EQ(markedIn("int i; for (i = 0; i < n; i++) { f(i, y); } } s.b = 1; i = z;", true), "y z");
    Parsing page;
    com::check(page.parser->put_IsHtml(VARIANT_TRUE));
    EXPECT_EQ(page.parse("#line 3:7\r\nint i; if (i) {\r\n#line 3:40\r\ni = z; }").outcome(), " ! 2:43+1");
}

TEST(Statements, ThatAreUnfinishedCostNothingOutsideTheirFunction) {
    for (const std::string statement : {
             "for (int i = 0; i < f(n, 2); i++) if (list[i]->a) return n ? s.a : -1; else continue;",
             "static struct T { enum { A = sizeof(string<4>) } e : 2, *p[2]; } t[] = {{A}, {(char)1}};",
             "switch (n) { case 1: l: do { goto l; } while (n); default: break; }",
             "int __syscall(1) (*h)(int a = 1, char& b);",
         })
        for (size_t length = 0; length < statement.size(); ++length) {
            std::string cut = statement.substr(0, length);
            cut.append(size_t(std::ranges::count(cut, '{') - std::ranges::count(cut, '}')), '}');
            Parsing parsing;
            parsing.parse(ownNames + "void g() { " + cut + " }\nint b; void h() { b = 1; }");
            EXPECT_THAT(parsing.globals(), testing::EndsWith("int b); void g(); int b; void h();")) << cut;
            EXPECT_THAT(parsing.marks(), testing::Not(testing::ContainsRegex("(^| )2:"))) << cut;
        }
}

TEST(Statements, DeeperThanTheBrowserAllowsCostTheRestOfTheirBlock) {
    const auto browser = com::make<BrowserStandIn>();
    browser->maxScopeLevel = 2;
    Parsing parsing;
    com::check(parsing.parser->put_Browser(browser.get()));
    EXPECT_EQ(parsing.parse("void f() { { a; { b; } c; } d; }").marks(), "0:13+1 0:28+1");
    EXPECT_EQ(Parsing().parse("void f()" + repeated("{", 100) + "\na; { b; }" + repeated("}", 100)).marks(), "1:0+1");
}

TEST(Statements, RecordEachCalleeOnceAndWhatTheyUse) {
    Parsing parsing;
    parsing.parse("void a(); void __syscall(1) b(); typedef int T; int unused;\nvoid f() { T t; a(); b(); a(); }");
    const auto callees = itemsOf(com::get(*parsing.item("f").as<IKvFunction>(), &IKvFunction::get_CalleeList));
    EXPECT_THAT(callees, testing::ElementsAre(parsing.item("a").as<IKvFunction>()));
    for (const std::string name : {"a", "b", "T", "unused"})
        EXPECT_EQ(com::get(*parsing.item(name), &IKvSrcItem::get_Usage) == EKvSrcItemUsage_None, name == "unused");
}

TEST(Statements, KnowTheNameOfTheirFunction) {
    EXPECT_EQ(Parsing().ask(EKvCodeAssist_QuickInfo, "void main() { char a|[sizeof __FUNCTION__]; }"),
              "char a[5]; @0:19-0:20");
}

void expectToSurvive(std::string_view text, bool isPage = false) {
    const LONG line = LONG(std::ranges::count(text, '\n')), column = LONG(text.size() - (text.rfind('\n') + 1));
    Parsing whole(platformModule()), asked(platformModule());
    for (Parsing* parsing : {&whole, &asked})
        com::check(parsing->parser->put_IsHtml(variantBool(isPage)));
    whole.parse(text, EKvParse_Delimiters).parse(text);
    asked.ask(EKvCodeAssist(text.size() % 4), text, line, column);
    EXPECT_TRUE(whole.isAtGlobalScope() && asked.isAtGlobalScope());
}

TEST(AnyText, MayBeCutOffAnywhere) {
    for (size_t length = 0; length <= everyConstruct.size(); ++length)
        expectToSurvive(everyConstruct.substr(0, length));
}

TEST(AnyText, MayBeRandomBytesOrHavePiecesSwapped) {
    std::mt19937 random(1);
    const Words pieces = text::split(everyConstruct, ' ');
    for (int round = 0; round < 400; ++round) {
        std::string bytes(200 + round % 4, 0);
        std::ranges::generate(bytes, [&] { return char(random() % 255 + 1); });
        expectToSurvive(bytes);
        Words swapped = pieces;
        for (int swap = 0; swap < 8; ++swap)
            std::swap(swapped[random() % pieces.size()], swapped[random() % pieces.size()]);
        expectToSurvive(join(swapped) + bytes.substr(200), round % 3 == 0);
    }
}

TEST(AnyText, MayNestWithoutEnd) {
    const auto deep = [](const std::string& start, const char* level, size_t count = 5'000) {
        expectToSurvive(start + repeated(level, count));
    };
    for (const char* level : {"(", "-", "if (1)"})
        deep("void f() { ", level, 100'000);
    for (const char* level :
         {"(int)", "sizeof ", "n = ", "n ? n : ", "n[", "g(", "sizeof(int[", "sizeof(string<", "1 || 1 + ("})
        deep("int g(int), n = ", level);
    for (const char* level : {"(", "*", "f(int ", "; struct { int", "; void f() { int", "; void f() { for (;;) do int"})
        deep("int ", level);
    deep("int a", "[1]");
    deep("struct S { int a;", "S;");
    deep("void f() { ", "l: ");
    deep("int* p, a[] = ", "{");
}

TEST(AnyText, MayNestFiveHundredDeep) {
    const auto nested = [](size_t depth) {
        return Parsing().parse("enum { X = " + repeated("(", depth) + "7" + repeated(")", depth) + " };").item("X");
    };
    EXPECT_EQ(valueOf(nested(500)), "7");
    EXPECT_EQ(valueOf(nested(501)), "0");
    EXPECT_EQ(Parsing().parse("void f() {" + repeated("if (1); else ", 900) + "\nz; }").marks(), "1:0+1");
}

// The browser is asked for its limit at each block: that is where the other thread comes in.
TEST(Cancel, FromAnotherThreadEndsTheParseAtItsNextStatement) {
    struct CancellingBrowser : BrowserStandIn {
        IKvParser* parser = nullptr;
        HRESULT get_MaxScopeLevel(ULONG_PTR* result) override {
            std::async(std::launch::async, [&] { parser->Cancel(); }).get();
            return BrowserStandIn::get_MaxScopeLevel(result);
        }
    };
    Parsing parsing;
    const auto browser = com::make<CancellingBrowser>();
    browser->parser = parsing.parser.get();
    com::check(parsing.parser->put_Browser(browser.get()));
    EXPECT_EQ(parsing.parse("int a; void f() { x; { y; } z; } int b;").outcome(), "int a; void f(); ! 0:18+1");
    EXPECT_TRUE(parsing.isAtGlobalScope());
}

}
