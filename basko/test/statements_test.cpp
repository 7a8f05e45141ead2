#include "basko/test/parsing.h"
#include "testing/code/browser_stand_in.h"

#include <future>

namespace {

// The level of each scope but the global one, in the order of their beginning, and the marks.
std::string scopesOf(const Parsing& parsing) {
    std::string levels;
    const auto scopes =
        itemsOf(com::get(*com::get(*parsing.module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_ScopeList));
    for (const auto& scope : std::span(scopes).subspan(1))
        levels += std::to_string(com::get(*scope, &IKvScope::get_Level));
    return parsing.marks().empty() ? levels : levels + " ! " + parsing.marks();
}

// These have one thread, and the thread sanitizer would keep each of their deep stacks until memory runs out.
struct UnfinishedText : testing::Test {
#ifdef __SANITIZE_THREAD__
    void SetUp() override { GTEST_SKIP(); }
#endif
};

void parseInEveryWay(const std::string& text) {
    Parsing(platformModule()).parse(text, EKvParse_Delimiters).parse(text);
    const size_t lastLine = text.rfind('\n') + 1;
    for (LONG question = 0; question < EKvCodeAssist__Count; ++question)
        Parsing(platformModule())
            .ask(EKvCodeAssist(question), text, LONG(std::ranges::count(text, '\n')), LONG(text.size() - lastLine));
}

}

TEST(Blocks, AreScopes) {
    for (const Case& one : std::vector<Case>{
             {"if a then\n dim b as byte\nelse\n b = 1\nend if\nb = 2", "122 ! 4:1+1 6:0+1"},
             {"if a then a = 1 else a = 2\na = 3", "122"},
             {"if a then\nelse if a then\nelse\nif a then\nend if\nend", "12223"},
             {"if a then\n if a then a = 1\nelse\n dim b as byte\nend if", "1232"},
             {"if a and\n a then a = 1\ndim b as byte", "12"},
             {"#define __noelseif\nif a then\nelse if a then\nend if\nend if", "1223"},
             {"select case a\ncase 1, 2: dim b as byte\ncase else\n b = 1\nend select", "122 ! 4:1+1"},
             {"select a\nend select\nb = 1", "1 ! 3:0+1"},
             {"for a = 1 to b step 2\n while a\n do\n loop until c\n wend\nnext a", "1234 ! 1:13+1 4:12+1"},
             {"do\n while a\n dim b as byte\n wend\n a = 1\nloop until a", "122"},
             {"do\n while a\nloop\nfor a = 1 to 2\nnext", "122"},
             {"do while a\nloop\nwhile a\nwend\ndo\nloop\nagain: goto again", "1222"},
             {"doevents : a = 1 :: b = 2", "1 ! 1:20+1"},
             {"a = 1 +\nif a then\nend if", "12"},
             {"a(1, 2).b.c = a.d(b)", "1 ! 1:18+1"},
             {"for a\n b = 1\nnext\nc = 1", "12 ! 2:1+1 4:0+1"},
             {"next\n b = 1\n exit sub\n dim c as nosuch", "1 ! 2:1+1 4:10+6"},
             {"if a\n dim b as byte\n if a == 1 then\n  a = 2\n end if\n b = c\nend if", "1233 ! 6:5+1"},
             {"for a = 1 to 2\n dim b as byte\n if a then\n  next\n end while\n end if\n b = c\nnext", "123 ! 7:5+1"},
         }) {
        Parsing parsing;
        parsing.parse("sub s(a as byte)\n" + one.text + "\nend sub\ndim last as byte");
        EXPECT_EQ(scopesOf(parsing), one.outcome) << one.text;
        EXPECT_EQ(parsing.globals(), "sub s(a as byte); last as byte") << one.text;
    }
}

TEST(Blocks, BeyondTheBrowsersLimitAreNotRead) {
    const auto browser = com::make<BrowserStandIn>();
    browser->maxScopeLevel = 2;
    Parsing parsing;
    parsing.parser->put_Browser(browser.get());
    EXPECT_EQ(scopesOf(parsing.parse("sub s\ndo\na\ndo\nb\nloop\nloop\nc\nend sub")), "123 ! 2:0+1 7:0+1");
    EXPECT_EQ(Parsing().parse("sub s\n" + repeated("do\n", 99) + "a\ndo\nb").marks(), "100:0+1");
}

TEST(Blocks, OfAPageGoOnBehindItsText) {
    Parsing page;
    page.parser->put_IsHtml(VARIANT_TRUE);
    page.parse("#line 1:3\r\n dim a as byte : If a Then \r\n#line 1:40\r\n dim b as byte \r\n#line 1:60\r\n End If \r\n"
               "#line 3:3\r\n Select Case a \r\n#line 3:30\r\n Case b \r\n#line 4:3\r\n End Select \r\n");
    EXPECT_EQ(scopesOf(page), "122 ! 2:35+1");
    EXPECT_EQ(page.globals(), "");
}

TEST(Page, IsReadBehindALineThatFails) {
    for (const std::string line : {"a.", "goto", "end if", "wend", "end sub", "for a\nnext", "select a\nend select"}) {
        const std::string start = "dim a as boolean\n" + line + "\n";
        const auto row = std::ranges::count(start, '\n');
        Parsing page, asked;
        for (const Parsing* each : {&page, &asked})
            each->parser->put_IsHtml(VARIANT_TRUE);
        EXPECT_EQ(page.parse(start + "if a then nosuch").marks(), text::format("%d:10+6", row)) << line;
        EXPECT_EQ(asked.ask(EKvCodeAssist_AutoComplete, start + "if a = "), text::format("1 boolean @%d:7", row))
            << line;
    }
}

TEST(Procedure, IsReadBehindALineThatFails) {
    for (const std::string line : {"a.", "goto", "end if", "wend", "if a == 1 then\nend if", "for", "do\nend while"})
        EXPECT_EQ(
            Parsing().ask(EKvCodeAssist_AutoComplete, "sub s(a as boolean)\n" + line + "\na = 1\nif a = ").substr(0, 9),
            "1 boolean")
            << line;
}

TEST(Calls, AreRecordedOnce) {
    Parsing parsing(platformModule());
    parsing.parse(
        "declare function f(a as byte) as byte\ndeclare function g as byte\nconst unused = 1\nenum e x end enum\n"
        "sub s\n f(f(x))\n sys.reboot\n len(\"\")\nend sub\nfunction t as byte\n t = f(g)\n s\nend function");
    const auto calleesOf = [&](const char* name) {
        Words names;
        for (const auto& callee :
             itemsOf(com::get(*parsing.item(name).as<IKvFunction>(), &IKvFunction::get_CalleeList)))
            names.push_back(com::get(*callee, &IKvSrcItem::get_Name));
        return join(names);
    };
    EXPECT_EQ(calleesOf("s"), "f");
    EXPECT_EQ(calleesOf("t"), "f g s");
    Words used;
    for (const char* name : {"f", "unused", "e", "x", "s", "t"})
        if (com::get(*parsing.item(name), &IKvSrcItem::get_Usage) != EKvSrcItemUsage_None) used.push_back(name);
    EXPECT_EQ(join(used), "f e x s");
}

TEST_F(UnfinishedText, CostsNoOtherProcedure) {
    const Words statements{
        "Dim Ref v(2, 3), w As String(4) = {{1, 2}, {, 3}}",
        "Dim p As Type Point",
        "Const c = SizeOf(Point) + CountOf(a)",
        "Declare Function g(ByRef t As String, n As Byte) As Word",
        "Enum e  p = 1, q  End Enum",
        "Type t  m(2) As Byte  End Type",
        "display.print(\"a\\n\" + chr(`b`), -a, Not (a Mod 2))",
        "If a = 1 Then a = 2 Else Exit Sub",
        "If a Then\n a = 1\nElse If a Then\nElse\nEnd If",
        "Select Case a\nCase 1, 2: Goto out\nCase Else\nEnd Select",
        "For a = 1 To 9 Step 2\n Exit For\nNext a",
        "While a\n Do Until a\n Loop\nWend",
        "Do\n DoEvents\nLoop While a",
        "Include \"nosuch.kbh\"",
    };
    for (const std::string& statement : statements) {
        for (size_t length = 1; length <= statement.size(); ++length) {
            const std::string before =
                "Type Point  x As Byte  End Type\nSub first(a As Byte)\n" + statement.substr(0, length) + "\nEnd Sub\n";
            Parsing parsing(platformModule());
            parsing.parse(before + "Function second(b As Byte) As Word\n Dim c As Point\n If b Then second = c.x\n"
                                   "End Function\nSub third\n first(second(1))\nEnd Sub\n");
            EXPECT_THAT(parsing.globals(),
                        testing::AllOf(testing::StartsWith("type Point; sub first(a as byte); "),
                                       testing::EndsWith("; function second(b as byte) as word; sub third()")))
                << before;
            for (const auto& mark : itemsOf(com::get(*parsing.parser, &IKvParser::get_ErrorList)))
                EXPECT_LT(com::get(*mark, &IKvError::get_Line), std::ranges::count(before, '\n')) << before;
        }
    }
}

TEST_F(UnfinishedText, EndsWhereverItIsCutOff) {
    for (const std::string program : {exampleText, everyConstruct})
        for (size_t length = 0; length <= program.size(); ++length)
            EXPECT_NO_THROW(parseInEveryWay(program.substr(0, length))) << length;
}

TEST_F(UnfinishedText, EndsWhenItIsNonsense) {
    std::mt19937 random(17);
    const Words words = text::split(join(text::split(everyConstruct, '\n'), " \n "), ' ');
    for (int round = 0; round < 300; ++round) {
        std::string bytes, shuffled = round % 2 ? "Sub s\n" : "";
        for (int i = 0; i < 400; ++i) {
            bytes += char(round % 8 ? 1 + random() % 255 : random());
            const std::string& word = words[random() % words.size()];
            if (!word.starts_with('#')) shuffled += word + (random() % 3 ? " " : "");
        }
        EXPECT_NO_THROW(parseInEveryWay(bytes));
        EXPECT_NO_THROW(parseInEveryWay(shuffled)) << shuffled;
    }
}

TEST_F(UnfinishedText, EndsHoweverDeepItNests) {
    const auto browser = com::make<BrowserStandIn>();
    browser->maxScopeLevel = 1'000'000;
    for (const char* piece :
         {"(", "if a then ", "if a then\n", "select a ", "-", "{", "a(", "len(", "SizeOf((", "CountOf(", "\"\\"}) {
        const std::string text =
            "sub s(a as byte)\na = " + std::string(*piece == 'i' ? "1\n" : "") + repeated(piece, 100'000);
        Parsing parsing(platformModule());
        parsing.parser->put_Browser(browser.get());
        EXPECT_TRUE(parsing.parse(text + "\nend sub\nconst last = 1").item("last")) << piece;
        Parsing(platformModule()).ask(EKvCodeAssist_ArgumentTip, text);
    }
    std::string types = "type t0 a as byte end type\n";
    for (int i = 1; i <= 5000; ++i)
        types += text::format("type t%d a as t%d b as t%d end type\n", i, i - 1, i - 1);
    Parsing parsing;
    EXPECT_EQ(valueOf(parsing.parse(types + "const c = SizeOf(t30)\nconst d = SizeOf(t5000)").item("c")), "1073741824");
}

namespace {

// Tells when the parse has begun.
struct TellingBrowser : BrowserStandIn {
    std::promise<void> hasBegun;
    HRESULT get_MaxScopeLevel(ULONG_PTR* result) override {
        hasBegun.set_value();
        return BrowserStandIn::get_MaxScopeLevel(result);
    }
};

}

TEST(Cancel, EndsALongParseFromAnotherThread) {
    const auto browser = com::make<TellingBrowser>();
    Parsing parsing;
    parsing.parser->put_Browser(browser.get());
    const std::string text =
        "sub s(a as byte)\n" + repeated("a = a + 1\n", 3'000'000) + "dim b as nosuch\nend sub\nconst last = 1";
    std::future<void> hasBegun = browser->hasBegun.get_future();
    std::thread worker([&] { parsing.parse(text); });
    hasBegun.wait();
    parsing.parser->Cancel();
    worker.join();
    EXPECT_FALSE(parsing.item("last"));
    EXPECT_EQ(parsing.marks(), "");
}
