#include "colra/testing/document.h"
#include "testing/files/locations.h"

#include <gtest/gtest.h>

#include <dlfcn.h>
#include <random>

using namespace colra;

namespace {

Lexer lexerWith(const char* name, std::initializer_list<const char*> lists) {
    Lexer lexer = createLexer(name);
    int n = 0;
    for (const char* list : lists)
        lexer->WordListSet(n++, list);
    lexer->PropertySet("fold", "1");
    lexer->PropertySet("fold.html", "1");
    return lexer;
}

Lexer basic() {
    return lexerWith("kavor_basic", {"include dim #if", "!one two", "!sys.timer dim", "", "", "", "", "z"});
}
Lexer c(const char* name = "kavor_c") {
    return lexerWith(name, {"#include #if int", "a href", "two", "!three", "four", "", "", "", "eight"});
}
Lexer page() {
    return lexerWith("kavor_html",
                     {"DOCTYPE ELEMENT", "p a href div br script", "var", "dim", "if", "", "", "", "", "", "", "last"});
}

// "50x3 0 47": each style, and how many bytes in a row have it.
std::string styles(ILexer& lexer, const std::string& text) {
    Document document(text);
    document.colour(lexer);
    std::string runs;
    for (size_t at = 0, end; at < text.size(); at = end) {
        end = std::min(document.styles.find_first_not_of(document.styles[at], at), text.size());
        runs += (at ? " " : "") + std::to_string(document.styles[at]);
        if (end - at > 1) runs += "x" + std::to_string(end - at);
    }
    return runs;
}

void expectStyles(const Lexer& lexer, std::initializer_list<std::pair<const char*, const char*>> cases) {
    for (auto [text, expected] : cases)
        EXPECT_EQ(styles(*lexer, text), expected) << text;
}

std::vector<int> levels(const Lexer& lexer, const char* text) {
    Document document(text);
    document.colour(*lexer);
    document.levels.pop_back();
    return document.levels;
}

using Levels = std::vector<int>;

}

TEST(Exports, AreInTheLibrary) {
    void* library = dlopen(programPath("libcolra.so").c_str(), RTLD_NOW);
    ASSERT_TRUE(library) << dlerror();
    for (const char* name : {"GetLexerCount", "GetLexerName", "GetLexerFactory"})
        EXPECT_TRUE(dlsym(library, name)) << name;
    dlclose(library);
}

TEST(Exports, NameTheFourLexersInOrder) {
    EXPECT_EQ(GetLexerCount(), 4);
    unsigned index = 0;
    char name[16] = "?";
    for (const char* expected : {"kavor_basic", "kavor_html", "kavor_c", "kavor_htmlc", ""}) {
        GetLexerName(index, name, sizeof name);
        EXPECT_STREQ(name, expected);
        EXPECT_EQ(GetLexerFactory(index++) != nullptr, *expected != 0);
    }
    GetLexerName(0, name, 4);
    EXPECT_STREQ(name, "kav");
}

TEST(Lexers, AskForNewColoursOnlyAfterAChange) {
    for (const char* name : {"kavor_basic", "kavor_html"}) {
        const Lexer lexer = createLexer(name);
        EXPECT_EQ(lexer->WordListSet(16, "b a"), 0);
        EXPECT_EQ(lexer->WordListSet(16, "a\r\n\tb "), -1);
        EXPECT_EQ(lexer->WordListSet(16, ""), 0);
        EXPECT_EQ(lexer->WordListSet(17, "a"), -1);
        EXPECT_EQ(lexer->WordListSet(-1, "a"), -1);
        EXPECT_EQ(lexer->WordListSet(0, nullptr), -1);
        EXPECT_EQ(lexer->PropertySet("fold", "1"), 0);
        EXPECT_EQ(lexer->PropertySet("fold", "1"), -1);
    }
    const Lexer lexer = c();
    EXPECT_EQ(lexer->WordListSet(8, "eight"), 0);
    EXPECT_EQ(lexer->WordListSet(9, "nine"), -1);
    EXPECT_EQ(lexer->PropertySet("fold", "0"), -1);
    EXPECT_EQ(levels(lexer, "f() {\n}\n"), (Levels{0x2400, 0x401})) << "folding stays on";
}

TEST(Lexers, ReportAFailureToTheDocument) {
    Document document("a\nb\n");
    document.states.clear();
    page()->Lex(0, 4, 0, &document);
    EXPECT_EQ(document.errorStatus, 1);
}

TEST(Colours, OfBasic) {
    expectStyles(basic(), {
                              {"include \"a.kbh\"\nDim s=\"A\"\"B\"c+\"\\x41\\q\" 'it\"s\n",
                               "50x7 0 44x7 0 50x3 0 47 46 43x7 46 43 45x4 43x3 0 39x6"},
                              {"\"a'\r\nb", "43x5 47"},
                              {"include \"a\nb", "50x7 0 43x3 47"},
                              {R"("\n\T\\n\x4g")", "43 45x4 43x8"},
                              {"&hFF &B101 1+2 1 + .5 &", "42x4 0 41x5 0 40x3 0 40 0 46 0 40x2 0 46"},
                              {"one two Sys.Timer Z #IF", "47x3 0 51x3 0 52x9 0 57 0 50x3"},
                              {"[größe]$", "47x8 46 0"},
                          });
}

TEST(Colours, OfC) {
    expectStyles(c(), {
                          {"#include <a.kh>\nint x=0x1F; // c\n", "11x9 12x6 0 10x3 0 9 0 7x4 0x2 1x4 0"},
                          {"# if\n#other \"a\"\n#include \"a\nb", "11x4 0 11 0x6 3x3 0 11x9 12x2 0 9"},
                          {R"("a\"b" "\\\x4g\q" '\'')", "3x2 4x2 3x2 0 3 4x5 3 4 3x2 0 5 6x2 5"},
                          {"\"a\nb", "3x2 0 9"},
                          {"1.5e-3 1e5e5", "8x6 0 8x3 9x2"},
                          {"/**/int/*/\n*/Int", "2x4 10x3 2x6 9x3"},
                          {"two three four eight a.b ?>", "19x3 0 18x5 0 20x4 0 24x5 0 9x3 0x3"},
                      });
}

TEST(Colours, OfAPageWithC) {
    expectStyles(c("kavor_htmlc"), {
                                       {"int<? int x; ?>int", "13x4 0x2 10x3 0 9 0x2 13x5"},
                                       {"a<? b // c ?>d\n", "13x2 0x2 9 0 1x5 13x4"},
                                       {"<A x href=\"\\n\">", "13 15 14x3 15x4 14 16 4x2 16 13"},
                                       {"a<!-- <?\n-->b</a>", "13 17x11 13x2 14 15 13"},
                                   });
}

TEST(Colours, OfMarkup) {
    expectStyles(page(), {
                             {"<p>a&lt;b</p><?x=1?>", "39x3 0 48x4 0 39x4 94x2 95 101 97 94x2"},
                             {"<A HREF=\"x\" y='z' w=10 v=u/><q>",
                              "39x2 46 41x4 46 44x3 46 42 46 45x3 46 42 46 43x2 46 42 46 57 49x2 40x3"},
                             {"&amp b&\nc", "40x5 0 40x2 0"},
                             {"<!-- <p>\n-->a<![CDATA[<p>]]>", "47x12 0 55x15"},
                             {"<!DOCTYPE a \"b\" [<!ELEMENT c #D %e; --f-->]>g",
                              "59x2 60x7 61x2 59 62x3 59 69 59x2 60x7 61x2 59 65x2 59 66x3 59 67x5 59 69 59 0"},
                             {"<!WHAT a>b", "59x2 64x6 59 0"},
                         });
    const Lexer exact = page();
    exact->PropertySet("html.tags.case.sensitive", "1");
    expectStyles(exact, {{"<P><p>", "40x3 39x3"}});
    expectStyles(createLexer("kavor_html"), {{"<any>", "39x5"}});
}

TEST(Colours, OfBasicInAPage) {
    expectStyles(page(), {
                             {"if<? IF last=(1e-3 ?>", "0x2 94x2 95 105x2 95 112x4 101x2 97x4 95 94x2"},
                             {"<?\"?>\n\"'a\nb'c?>d", "94x2 100x5 96x2 95x2 96x2 94x2 0"},
                             {"<a href=\"a<?b?>c\">", "39x2 46 41x4 46 44x2 94x2 95 94x2 44x2 39"},
                             {"<script>'a<?b?>c'//<?\n", "52x8 79x2 94x2 95 94x2 79x2 73x4 71"},
                         });
}

TEST(Colours, OfScripts) {
    expectStyles(page(),
                 {
                     {"<script> var a=/<\\//g/2;</script>", "52x8 70 77x3 71 76 80 82x6 80 75 80 52x9"},
                     {"<script>\"</a>\\\"\"/*</a>*//**b*/'c\n//</a></script>", "52x8 78x8 72x8 74x6 81x2 71 73x6 52x9"},
                     {"<script type=text/vbs>Dim a=1&\"b\"'c\nrem d\n\"e\n</script>",
                      "52x7 46 42x4 46 57x8 52 88x3 85 95 91 87 91 89x3 86x2 85 86x5 85 90x2 85 52x9"},
                     {"<script src=a>var</script><script>var", "52x7 46 42x3 46 57 52 0x3 52x17 77x3"},
                     {"<script x='xml'>a?>", "52x7 46 42 46 45x5 52 0 51x2"},
                     {"<%var%><%--a--%>", "53x2 77x3 53x6 58x3 53x2"},
                     {"<%@ VBScript %><%dim%>", "54x13 53x4 88x3 53x2"},
                     {"<!--<%a<?b?>c%>d-->", "47x4 53x2 76 94x2 95 94x2 76 53x2 47x4"},
                 });
    const Lexer lexer = page();
    lexer->PropertySet("asp.default.language", "2");
    expectStyles(lexer, {{"<%dim%>", "53x2 88x3 53x2"}});
}

TEST(Folding, OfCCountsBracesAndShowsTheOutermost) {
    EXPECT_EQ(levels(c(), "void f()\n{\nint a;\n}\nint b;\n"), (Levels{0x2400, 0x401, 0x401, 0x401, 0x400}));
    EXPECT_EQ(levels(c(), "a = {1, 2};\n}\nf() {\nif (a) {\n} else {\n}\n}\nb;\n"),
              (Levels{0x400, 0x400, 0x2400, 0x401, 0x401, 0x401, 0x401, 0x400}));
    EXPECT_EQ(levels(createLexer("kavor_c"), "f() {\n}\n"), (Levels{0x400, 0x400}));
}

TEST(Folding, OfCTakesAHeaderBackWithItsBrace) {
    Document document("f()\n{\n}\n");
    document.colour(*c());
    document.text[4] = ' ';
    document.colour(*c(), 4, document.Length());
    EXPECT_EQ(document.levels, Levels(4, 0x400));
}

TEST(Folding, OfAPage) {
    const Lexer lexer = page();
    EXPECT_EQ(levels(lexer, "<div>\n<BR><a/>\n \n</div>\n</div>a\n"), (Levels{0x2400, 0x401, 0x1401, 0x401, 0x400}));
    EXPECT_EQ(levels(lexer, "<!DOCTYPE a>\n<?\n?><!--\n-->\n<script>{\n}'{'</script>\na\n"),
              (Levels{0x400, 0x2400, 0x401, 0x401, 0x2400, 0x402, 0x400}));
    lexer->PropertySet("fold.html.preprocessor", "0");
    lexer->PropertySet("fold.compact", "0");
    EXPECT_EQ(levels(lexer, "<?\n\n?>\n"), Levels(3, 0x400));
    lexer->PropertySet("fold.html", "0");
    EXPECT_EQ(levels(lexer, "<div>\n</div>\n"), Levels(2, 0x400));
}

TEST(Lexers, GiveAnyTextTheSameColoursLineByLine) {
    const std::vector<std::string> pieces = {
        "\n",        "\n",        "\r\n", "\r",  " ",   "<",       ">",        "</",        "/>",
        "<?",        "?>",        "<%",   "%>",  "<%@", "<%--",    "<!--",     "--",        "-->",
        "<!DOCTYPE", "<![CDATA[", "]]>",  "[",   "]",   "<script", "<script>", "</script>", "<script x=vbs>",
        "src",       "xml",       "<div", "<br", "=",   "\"",      "'",        "\\",        "/",
        "/*",        "*/",        "//",   "{",   "}",   "(",       "&",        ";",         "#",
        "include",   "rem",       "a",    "1e",  "0x",  "%a",      "\xC3",     "\xA4",      std::string(1, '\0')};
    std::mt19937 random(1);
    for (const Lexer& lexer : {basic(), c(), c("kavor_htmlc"), page()}) {
        for (int round = 0; round < 5000; ++round) {
            std::string text;
            for (size_t count = random() % 60; count; --count)
                text += pieces[random() % pieces.size()];
            Document whole(text), inLines(text);
            whole.colour(*lexer);
            for (int line = 0; line < int(inLines.starts.size()); ++line) {
                const int start = inLines.LineStart(line), end = inLines.LineStart(line + 1);
                inLines.colour(*lexer, start, start + int(random() % unsigned(end - start + 1)));
                inLines.colour(*lexer, inLines.LineStart(std::max(line - int(random() % 3), 0)), end);
            }
            ASSERT_EQ(whole.errorStatus + inLines.errorStatus, 0) << text;
            ASSERT_EQ(whole.styles.find('\x7F'), text.npos) << text;
            ASSERT_EQ(inLines.styles, whole.styles) << text;
            ASSERT_EQ(inLines.levels, whole.levels) << text;
        }
    }
}

TEST(Lexers, SurviveRandomBytesAndAWordOfAMegabyte) {
    std::mt19937 random(2);
    std::string noise(1 << 20, 0);
    for (char& c : noise)
        c = char(random());
    const std::string word(1 << 20, 'W');
    for (const Lexer& lexer : {basic(), c(), c("kavor_htmlc"), page()}) {
        for (const std::string& text : {noise, word, "<" + word, "<?" + word, "<?#" + word, "<script " + word}) {
            Document document(text);
            document.colour(*lexer);
            EXPECT_EQ(document.errorStatus, 0);
            EXPECT_EQ(document.styles.size(), text.size());
        }
    }
}
