// What is found in a page, and what the other parser gets of it.

#include "hemra/parser.h"
#include "testing/code/browser_stand_in.h"

#include <gmock/gmock.h>

namespace {

class RecordingParser final : public com::Object<IKvParserImpl> {
public:
    HRESULT get_Language(EKvLang*) override { return E_NOTIMPL; }
    HRESULT Parse(EKvParse, BSTR, const char* text, ULONG_PTR length) override {
        code.assign(text, length);
        errorList = com::make<CKvErrorList>();
        quickInfo = com::make<CKvQuickInfo>();
        snippet = com::make<CKvSnippet>();
        return result;
    }

    std::string code = "not parsed";
    HRESULT result = S_OK;
};

class RecordingBrowser final : public BrowserStandIn {
public:
    HRESULT CreateParser(EKvLang asked, IKvParser** result) override {
        language = asked;
        return returnObject<IKvParser>(parser.get(), result);
    }

    const Ref<RecordingParser> parser = com::make<RecordingParser>();
    EKvLang language = EKvLang__Count;
};

struct Page {
    Page() { parser->put_Browser(browser.get()); }
    ~Page() { embedded.browser = nullptr; }
    HRESULT parse(EKvParse kind, std::string_view text) {
        return parser->Parse(kind, Bstr("p.html"), text.data(), text.size());
    }

    const Ref<RecordingBrowser> browser = com::make<RecordingBrowser>();
    const Ref<hemra::CParser> parser = com::make<hemra::CParser>();
    RecordingParser& embedded = *browser->parser;
};

}

TEST(Markers, CountInTextAndOutsideOfStrings) {
    using namespace std::string_view_literals;
    const std::pair<std::string_view, std::vector<LONG>> cases[] = {
        {"<p title=\"<? a ?>\">\n<? s = \"?>\"\nx = 1 ?>\n5\" <? b ?>\n<?\ny = 2\n?>\n", {0, 0, 1, 2, 3, 3, 4, 6}},
        {"", {}},
        {"?> a < b <", {}},
        {"<?", {0}},
        {"<?>", {0}},
        {"<<? <? \n?\?>?>", {0, 1}},
        {"<? \"a\\\"?>\" \n?>", {0, 1}},
        {"<? \"a\\\\\"?>", {0, 0}},
        {"`\"`<? \"`\" `?>`\n?>", {0, 1}},
        {"it's <? '?>'", {0, 0}},
        {"\"a\\\n\"b\r\n\r<?", {2}},
        {"\0\xFF<?\0?>"sv, {0, 0}},
        {"<? ' 5\" wide ?>\"\"\n<? x = 1 'it's `\n?>", {0, 0, 1, 2}},
        // A string that the end of the page cuts off.
        {"<? \"a ?>", {0}},
        {"<? \"a ?>\\b ?> <?", {0, 0, 0}},
    };
    for (const auto& [text, lines] : cases) {
        Page page;
        EXPECT_EQ(page.parse(EKvParse_Delimiters, text), S_OK);
        const Ref<IKvIntegerList> found = com::get(*page.parser, &IKvParser::get_DelimiterList);
        EXPECT_TRUE(found);
        EXPECT_EQ(itemsOf(found), lines) << text;
        EXPECT_EQ(page.embedded.code, "not parsed");
    }
}

TEST(Markers, CountBehindACommentAndAQuoteOfC) {
    Page page;
    page.parser->SetEmbeddedLanguage(EKvLang_C);
    page.parse(EKvParse_Module, "<?a / 2 // 5\" ?>b<?'\"'/* 5\" ?> */?><?'\\\"'?><?'\\'','\"'?>");
    EXPECT_EQ(page.embedded.code, "#line 1:3\r\na / 2 // 5\" \r\n#line 1:20\r\n'\"'/* 5\" ?> */\r\n"
                                  "#line 1:38\r\n'\\\"'\r\n#line 1:46\r\n'\\'','\"'\r\n");
}

TEST(Blocks, AreJoinedWithTheirPlaces) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"a<?x=1?>b", "#line 1:4\r\nx=1\r\n"},
        {"\n\n<? a\nb ?> <?\?>\n", "#line 3:3\r\n a\nb \r\n#line 4:8\r\n\r\n"},
        {"\xEF\xBB\xBF<?a?><?open", "#line 1:3\r\na\r\n#line 1:8\r\nopen\n\r\n"},
        {"<?a?>\"<?b?>\"", "#line 1:3\r\na\r\n#line 1:9\r\nb\r\n"},
        {"<p>no code</p>", "not parsed"},
    };
    for (const auto& [text, code] : cases) {
        Page page;
        EXPECT_EQ(page.parse(EKvParse_Module, text), S_OK);
        EXPECT_EQ(page.embedded.code, code);
    }
}

TEST(PageParser, PassesTheQuestionOnAndTakesOnlyTheAnswers) {
    Page page;
    page.parser->SetEmbeddedLanguage(EKvLang_C);
    page.parser->put_CodeAssist(EKvCodeAssist_QuickInfo);
    page.parser->put_StartLine(5);
    page.parser->put_MarkerLine(7);
    page.parser->put_MarkerCol(9);
    page.parse(EKvParse_CodeAssist, "\n\n\n\n\n\n\n<?a = 1234 ?>");

    EXPECT_EQ(com::get(*page.parser, &IKvParser::get_Language), EKvLang_HtmlC);
    EXPECT_EQ(page.browser->language, EKvLang_C);
    const RecordingParser& embedded = page.embedded;
    EXPECT_EQ(std::tuple(embedded.isHtml, embedded.codeAssist, embedded.startLine, embedded.markerLine,
                         embedded.markerColumn),
              std::tuple(VARIANT_TRUE, EKvCodeAssist_QuickInfo, 0, 7, 9));
    EXPECT_EQ(com::get(*page.parser, &IKvParser::get_QuickInfo).get(), embedded.quickInfo.get());
    EXPECT_FALSE(com::get(*page.parser, &IKvParser::get_Snippet)); // it has no text
    EXPECT_FALSE(com::get(*page.parser, &IKvParser::get_ErrorList));
}

TEST(PageParser, AnswersOnlyInsideABlock) {
    const std::pair<LONG, bool> columns[] = {{0, false}, {4, false}, {5, true}, {7, true}, {9, false}, {16, true}};
    for (const auto& [column, isInCode] : columns) {
        Page page;
        page.parser->put_CodeAssist(EKvCodeAssist_Snippet);
        page.parser->put_MarkerLine(0);
        page.parser->put_MarkerCol(column);
        page.parse(EKvParse_CodeAssist, "<p><?ab?></p> <?");
        EXPECT_EQ(page.embedded.code != "not parsed", isInCode) << column;
    }
}

TEST(PageParser, FailsOnlyWithoutABrowser) {
    Page failing;
    failing.embedded.result = E_FAIL;
    failing.parser->put_MarkerLine(0);
    failing.parser->put_MarkerCol(2);
    EXPECT_EQ(failing.parse(EKvParse_CodeAssist, "<?a?>"), S_OK);
    EXPECT_FALSE(com::get(*failing.parser, &IKvParser::get_QuickInfo));

    Page cancelled;
    cancelled.parser->Cancel();
    EXPECT_EQ(cancelled.parse(EKvParse_Module, "<?a?>"), S_OK);
    EXPECT_EQ(cancelled.embedded.code, "not parsed");

    Page alone;
    alone.parser->put_Browser(nullptr);
    EXPECT_EQ(alone.parse(EKvParse_Delimiters, "<?a?>"), HRESULT(0x8007139F));
}
