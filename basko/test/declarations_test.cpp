#include "basko/test/parsing.h"
#include "testing/code/browser_stand_in.h"

namespace {

void expectGlobals(std::initializer_list<Case> cases) {
    for (const Case& one : cases) {
        Parsing parsing;
        const std::string marks = parsing.parse(one.text).marks();
        EXPECT_EQ(parsing.globals() + (marks.empty() ? "" : " ! " + marks), one.outcome) << one.text;
    }
}

std::vector<LONG> delimitersOf(std::string_view text, bool detectsComments = true) {
    const auto parser = com::create<IKvParser>(u"basko.KvBasicParser");
    parser->put_DoDetectDelimiterComments(variantBool(detectsComments));
    com::check(parser->Parse(EKvParse_Delimiters, Bstr("a.kbs"), text.data(), text.size()));
    return itemsOf(com::get(*parser, &IKvParser::get_DelimiterList));
}

std::string commentOf(const Ref<IKvSrcItem>& item) {
    return com::get(*com::get(*item, &IKvSrcItem::get_PrimaryDecl), &IKvDecl::get_Comment);
}

using Lines = std::vector<LONG>;

}

TEST(Module, GivesItemsMarksAndReparsePoints) {
    Parsing parsing;
    EXPECT_EQ(parsing.parse(exampleText).globals(), "a = 16; enum e; x = 0; y = 5; z = 6; s as string(16); "
                                                    "function f(byref p as dword, q as byte) as integer");
    EXPECT_EQ(parsing.marks(), "9:10+6");
    EXPECT_EQ(parsing.reparsePoints(), (Lines{1, 2, 7, 8}));
    EXPECT_EQ(Parsing().parse("const a = 1\n#if 1\nconst b = 1\n#endif\npublic dim c as byte").reparsePoints(),
              Lines{4});
}

TEST(Module, IsNeededForAllButDelimiters) {
    const auto parser = com::create<IKvParser>(u"basko.KvBasicParser.1");
    EXPECT_EQ(com::get(*parser, &IKvParser::get_Language), EKvLang_Basic);
    EXPECT_EQ(parser->Parse(EKvParse_Module, Bstr("a.kbs"), "", 0), E_POINTER);
    EXPECT_EQ(parser->Parse(EKvParse_CodeAssist, Bstr("a.kbs"), "", 0), E_POINTER);
}

TEST(Module, ThatFailsEndsTheParse) {
    Parsing parsing;
    EXPECT_THROW(parsing.parse("dim a as byte\ndim b(" + repeated("1,", 5000) + "1) as byte\ndim c as byte"),
                 com::ComError);
    EXPECT_EQ(parsing.globals(), "a as byte");
}

TEST(Delimiters, EndProceduresAndTheBlocksBetweenThem) {
    const std::string example = exampleText;
    EXPECT_EQ(delimitersOf(example), (Lines{6, 10}));
    EXPECT_EQ(delimitersOf(example + "'-----"), Lines{6});
    EXPECT_EQ(delimitersOf(example + "'-----", false), (Lines{6, 10}));
    EXPECT_EQ(delimitersOf("sub a\nend sub '-- x\nsub b\nend sub ' = = =\r\nsub c\nend sub '--"), (Lines{1, 5}));
    EXPECT_EQ(delimitersOf("sub a\nenum e\nend enum\nexit sub\nend if\nend sub"), Lines{5});
    EXPECT_EQ(delimitersOf("declare sub a\n#if 0\ntype t\nend type\n#endif"), Lines{3});
}

TEST(Declarations, OfVariablesAndTypes) {
    expectGlobals({
        {"", ""},
        {"if x then y = 1 end if", ""},
        {"enum e { x };\ntype t\ndim a as byte\ntype u\n b\nend type\ndim c as byte",
         "enum e; type t; a as byte; type u; c as byte"},
        {"dim a, b(2, 3) as byte(4)", "a(4) as byte; b(2)(3)(4) as byte"},
        {"dim a as integer, b as string", "a as integer"},
        {"dim x\ndim ref r, t as string", "byref r as string; byref t as string"},
        {"dim n as byte\ndim a(n), b(0) as string(n)", "n as byte; a(1) as string(0); b(0) as string(0)"},
        {"dim r as wstring dim s as char", "r as void; s as char ! 0:9+7"},
        {"const c = 1\ndim r as c\ndim t as type nosuch", "c = 1; r as void; t as void ! 1:9+1 2:9+4"},
        {"dim a as\ndim b as\nenum e\nend enum", "a as void; b as void; enum e ! 0:6+2 1:6+2"},
        {"enum e a b = 5, c c end enum", "enum e; a = 0; b = 5; c = 6; c = 6"},
        {"enum Kind end enum\ntype t kind as enum Kind end type\ndim k as Kind", "enum Kind; type t; k as enum Kind"},
        {"type t inner as t end type", "type t ! 0:16+1"},
        {"type t\n a as\nend type\ntype u\n b\n c\nend type\nconst k", "type t; type u; k = none ! 1:3+2"},
        {"const o.c = 1\nsub s\n o.x\nend sub", "object o; c = 1; sub s()"},
        {"#pragma once\n#include <a.h>\n#\nconst a = b", "a = none ! 3:10+1"},
    });
}

TEST(Declarations, OfProcedures) {
    expectGlobals({
        {"sub s(a, b as byte, byptr c(2) as word, byref d)\nend sub",
         "sub s(a as byte, b as byte, byref c(2) as word, byref d as void)"},
        {"sub s a as byte, byref b as word\n a = b\nend sub", "sub s(a as byte, byref b as word)"},
        {"sub w lamp. end sub", "sub w() ! 0:6+4"},
        {"function h() as nosuch\nend function", "function h() as integer ! 0:16+6"},
        {"sub broken(a as byte\n exit sub\n call(1)\nend sub\nsub whole\nend sub", "sub whole()"},
        {"property p\n get =\nend property\nproperty q\n get = syscall(12) as byte\nend property",
         "property q as byte"},
        {"sub a\nend\nsub b\nend\nsub\nconst c = 1", "sub a(); sub b(); c = 1"},
    });
}

TEST(Declarations, OfOneFunctionAreOneItem) {
    Parsing parsing;
    parsing.parse("declare function f(x as byte) as word\nfunction F(y as byte) as word\nend function\n"
                  "declare sub o.s\nsub o.s\nend sub\ndeclare n as word");
    for (const char* name : {"f", "o.s"})
        EXPECT_EQ(itemsOf(com::get(*parsing.item(name), &IKvSrcItem::get_DeclList)).size(), 2u) << name;
    EXPECT_EQ(com::get(*parsing.item("f").as<IKvFunction>(), &IKvFunction::get_Syscall), -1);
    EXPECT_FALSE(com::get(*parsing.item("n"), &IKvSrcItem::get_Definition));
}

TEST(Declarations, NameTheLibrariesOfSystemCalls) {
    const std::string text = "syscall(37, \"x.tdl\"+) f()\nsyscall(38, \"y.tdl\") g()\nlibrary \"z.kpl\"";
    for (const Case& one : {Case{"", "x.tdl z.kpl, y.tdl"}, {"#define __notdl\n", "z.kpl, "}}) {
        Parsing parsing;
        const auto files = com::get(*parsing.parse(one.text + text).module, &IKvModule::get_FileMgr);
        EXPECT_EQ(join(itemsOf(com::get(*files, &IKvFileMgr::get_LibFileNameList))) + ", " +
                      com::get(*parsing.item("g").as<IKvFunction>(), &IKvFunction::get_Tdl),
                  one.outcome);
    }
}

TEST(Declarations, AddToAnObjectOfThePlatform) {
    Parsing parsing(platformModule());
    parsing.parse("syscall(900) lamp.dazzle()");
    EXPECT_TRUE(parsing.item("lamp.dazzle") && parsing.item("lamp.play"));
    EXPECT_FALSE(Parsing(platformModule()).item("lamp.dazzle"));
}

TEST(Comments, ComeFromBehindAndBelow) {
    Parsing parsing(platformModule());
    EXPECT_EQ(formatItem(parsing.item("instr"), 2),
              "syscall instr(start as byte, byref text as string, byref pattern as string, occurrence as byte) as byte"
              "<hr color=#c0c0c0>where a pattern occurs for the first time, or the second, ...; 0: not at all");
    EXPECT_THAT(commentOf(parsing.item("sock.reaccept")),
                testing::HasSubstr("2 the same address, 3 anybody; datagrams"));
    EXPECT_THAT(formatItem(parsing.item("fd"), 7), testing::HasSubstr("&lt;FD&gt;"));

    parsing.parse("const a = 1 'one\n'two\n\n'three\nconst b = 2\n#define X\n'four\n"
                  "declare sub s(p as byte, 'five\n q as byte 'six\n) 'seven\ndeclare sub t p as byte 'eight");
    EXPECT_EQ(commentOf(parsing.item("a")), "one two");
    EXPECT_EQ(commentOf(parsing.item("b")), "");
    EXPECT_EQ(commentOf(parsing.item("s")), "seven");
    EXPECT_EQ(commentOf(parsing.item("t")), "eight");
    Words ofArguments;
    const auto decl = com::get(*parsing.item("s"), &IKvSrcItem::get_PrimaryDecl).as<IKvFunctionDecl>();
    for (const auto& argument : itemsOf(com::get(*decl, &IKvFunctionDecl::get_ArgumentDeclList)))
        ofArguments.push_back(com::get(*argument, &IKvFunctionArgumentDecl::get_Comment));
    EXPECT_EQ(join(ofArguments), "five six");
}

TEST(Comments, OfAnEventAreItsHandlers) {
    Parsing parsing(platformModule());
    const auto handler = parsing.parse("sub on_sys_init\nend sub").item("on_sys_init");
    EXPECT_EQ(com::get(*handler, &IKvSrcItem::get_Module), parsing.module);
    EXPECT_EQ(com::get(*handler.as<IKvFunction>(), &IKvFunction::get_Event), 1);
    EXPECT_EQ(commentOf(handler), "the application has started");
}

TEST(Constants, HaveTheCompilersValues) {
    for (const Case& one : std::vector<Case>{
             {"&hFF + &b101", "260"},
             {"1 + 2 * 3", "7"},
             {"- - 1", "1"},
             {"2 = 2", "1"},
             {"Not True", "0"},
             {"Not 1", "-2"},
             {"200 - 250", "-50"},
             {"4294967295", "4294967295"},
             {"1 < 2 < 0", "1"},
             {"`AB`", "16706"},
             {"`\\n`", "23662"},
             {"1.e2 + &12", "112"},
             {"chr(65) + str(7) + stri(-7)", "\"A7-7\""},
             {"val(\"12\")", "12"},
             {R"("a\\n" + "\n")", R"("a\x5cn\x0a")"},
             {R"(slash + "n")", R"("\x5cn")"},
             {R"("a\"b")", R"("a\x22b")"},
             {R"("c:\" + "t")", R"("c:\x09")"},
             {"\"open\n", "\"open\""},
             {"Not yes", "0"},
             {"Not yes And v", "0"},
             {"SizeOf(String(9)(2))", "18"},
             {"CountOf(\"abc\")", "3"},
             {"1 / 0", "none"},
             {"1.5 Mod 2", "none"},
             {"1e38 * 100", "none"},
             {"4294967295 + 1", "none"},
             {"1 + v", "none"},
             {"len(\"a\")", "none"},
             {"1 +", "none"},
             {repeated("(", 500) + "1" + repeated(")", 500), "1"},
             {repeated("(", 501) + "1" + repeated(")", 501), "none"},
         }) {
        Parsing parsing(platformModule());
        parsing.parse("dim v as byte\nconst yes = True\nconst slash = \"\\\\\"\nconst c = " + one.text);
        EXPECT_EQ(valueOf(parsing.item("c")) + parsing.marks(), one.outcome) << one.text;
    }
}

TEST(Constants, DoNotGrowWithoutEnd) {
    std::string text = "const s0 = \"ab\"\n";
    for (int i = 1; i <= 60; ++i)
        text += text::format("const s%d = s%d + s%d\n", i, i - 1, i - 1);
    Parsing parsing;
    EXPECT_EQ(valueOf(parsing.parse(text).item("s2")), "\"abababab\"");
    EXPECT_EQ(valueOf(parsing.item("s60")), "none");
}

TEST(Directives, ChooseAndFailAsInTheCompiler) {
    expectGlobals({
        {"#define N 3\n#if N = 3 And Not False\nconst a = 1\n#endif", "a = 1"},
        {"#if 1 And 2\nconst a = 1\n# ELSE\nconst b = 1\n#endif", "b = 1"},
        {"#if (1)\nconst a = 1\n#elif nosuch = 0\nconst b = 1\n#endif", "b = 1"},
        {"#if 1\n-1 const a = 1\n#endif", "a = 1"},
        {"#define TWO(1 + 1)\nconst a = TWO * 3", "a = 6"},
        {"dim a as byte\n#if 1 / 0\n#endif\nconst b = 1", "a as byte ! 1:6+1"},
        {"#if " + repeated("-", 256) + "1\nconst a = 1\n#endif", "a = 1"},
        {"#if " + repeated("-", 257) + "1\nconst a = 1\n#endif", " ! 0:260+1"},
        {"#if 1\nconst a = 1", "a = 1"},
        {"dim a as\n#else", "a as void ! 1:0+5"},
        {"sub s\n#endif\nend sub\nconst b = 1", "sub s() ! 1:0+6"},
        {"dim a as byte\nconst b = \"open", "a as byte; b = none ! 1:10+5"},
    });
    EXPECT_EQ(Parsing().parse("#if 0\n  dim a as byte\n#endif\n").excluded(), "1:2-2:0");
}

TEST(Directives, OfSettingsAreNotTheModules) {
    const auto browser = com::make<BrowserStandIn>();
    browser->projectDefines = "/dN=2";
    browser->isDebug = true;
    Parsing parsing;
    parsing.parser->put_Browser(browser.get());
    parsing.parser->put_CustomDefines(Bstr("#define M 4\n"));
    EXPECT_EQ(parsing.parse("#define OWN 8\nconst c = DEBUG + N + M + OWN").globals(), "c = 15");
    EXPECT_EQ(Parsing(parsing.module).parse("const d = OWN + N + M + DEBUG").marks(), "0:16+1 0:20+1 0:24+5");
}
