#include "sybra/test/browser_fixture.h"

namespace {

const std::string cText = "struct point { int x; };\n"
                          "struct point origin;\n"
                          "int twice(int n) { return n * 2; }\n"
                          "void f() {\n"
                          "    twice(origin.x);\n"
                          "}\n"
                          "void g()\n";
const std::string basicText = "Type point\n  x As Integer\nEnd Type\n"
                              "Dim origin As point\n"
                              "Sub twice(n As Integer)\nEnd Sub\n"
                              "Sub f()\n"
                              "    twice(origin.x)\n"
                              "End Sub\n"
                              "Sub g()\n";

}

struct CodeAssist : BrowserTest {
    void ask(EKvCodeAssist kind, const char16_t* context, std::string_view at = "origin.x") {
        const Caret caret(cText, at);
        EXPECT_EQ(browser->AsyncCodeAssist(EKvLang_C, kind, Bstr(cText), caret.line, caret.column, Variant(context)),
                  S_OK);
    }

    // `source` is a file, or the browser with a language and a text.
    template <class Source, class... Text>
    static void expectAnswers(const std::string& text, Source& source, const Text&... given) {
        const Caret name(text, "origin.x"), member(text, "origin.x", 7), head(text, "g()", 3);
        Ref<IKvQuickInfo> info;
        EXPECT_EQ(source.GetQuickInfo(given..., name.line, name.column, info.put()), S_OK);
        EXPECT_EQ(shownBy(info.get()), "origin");

        Ref<IKvArgumentTip> tip;
        EXPECT_EQ(source.GetArgumentTip(given..., name.line, name.column, tip.put()), S_OK);
        ASSERT_TRUE(tip);
        EXPECT_EQ(com::get(*com::get(*tip, &IKvArgumentTip::get_Function), &IKvFunction::get_Name), "twice");

        Ref<IKvAutoComplete> completion;
        EXPECT_EQ(source.GetAutoComplete(given..., member.line, member.column, completion.put()), S_OK);
        ASSERT_TRUE(completion);
        EXPECT_EQ(com::get(*completion, &IKvAutoComplete::get_AutoCompleteKind), EKvAutoComplete_Struct);

        Ref<IKvSnippet> snippet;
        EXPECT_EQ(source.GetSnippet(given..., head.line, head.column, snippet.put()), S_OK);
        ASSERT_TRUE(snippet);
        EXPECT_THAT(com::get(*snippet, &IKvSnippet::get_Snippet), testing::HasSubstr("@"));
    }
};

TEST_F(CodeAssist, AnswersOnAFileAndOnAGivenText) {
    for (const auto& [name, text] : {std::pair{"a.kc", cText}, {"b.kbs", basicText}}) {
        SCOPED_TRACE(name);
        expectAnswers(text, *browser, languageOf(name), Bstr(text));
        const auto file = add(name, text);
        expectAnswers(text, *file);
        settle();
        expectAnswers(text, *file); // now from reparse points
    }
    EXPECT_THAT(events, IsEmpty());
}

TEST_F(CodeAssist, OnlyTheNewestRequestOfEachKindGivesAnEvent) {
    ask(EKvCodeAssist_AutoComplete, u"first");
    ask(EKvCodeAssist_AutoComplete, u"second");
    EXPECT_THAT(settle(), ElementsAre("second: answer"));

    ask(EKvCodeAssist_QuickInfo, u"info");
    ask(EKvCodeAssist_ArgumentTip, u"tip");
    ask(EKvCodeAssist_Snippet, u"snippet");
    EXPECT_THAT(settle(), UnorderedElementsAre("info: answer", "tip: answer", "snippet: none"));

    ask(EKvCodeAssist_QuickInfo, u"info");
    ask(EKvCodeAssist_ArgumentTip, u"tip");
    browser->CancelCodeAssist(EKvCodeAssist_ArgumentTip);
    EXPECT_THAT(settle(), ElementsAre("info: answer"));

    ask(EKvCodeAssist_QuickInfo, u"info");
    ask(EKvCodeAssist_Snippet, u"snippet");
    browser->CancelAllCodeAssist();
    EXPECT_THAT(settle(), IsEmpty());

    ask(EKvCodeAssist_QuickInfo, u"overtaken");
    EXPECT_EQ(shownBy(quickInfoAt(*add("a.kc", cText), {cText, "origin.x"}).get()), "origin");
    EXPECT_THAT(settle(), Not(Contains("overtaken: answer")));
}

TEST_F(CodeAssist, ARequestThatIsRefusedLeavesTheLastOneAlone) {
    ask(EKvCodeAssist_QuickInfo, u"good");
    const Bstr text("int a;");
    EXPECT_EQ(browser->AsyncCodeAssist(EKvLang(4), EKvCodeAssist_QuickInfo, text, 0, 0, Variant()), E_INVALIDARG);
    EXPECT_EQ(browser->AsyncCodeAssist(EKvLang_C, EKvCodeAssist_None, text, 0, 0, Variant()), E_INVALIDARG);
    EXPECT_THAT(settle(), ElementsAre("good: answer"));
    EXPECT_EQ(add("a.kc", "")->AsyncCodeAssist(EKvCodeAssist(4), 0, 0, Variant()), E_INVALIDARG);
}

TEST_F(CodeAssist, StartsAtTheLastReparsePointAboveAllChanges) {
    write("p.kph", "Const speed = 1\n");
    usePlatform(folder / "p.kph");
    const auto file = add("a.kc", cText);
    const Ref<IKvModule> parsed = moduleOf(file), platform = com::get(*browser, &IKvBrowser::get_PlatformModule);
    const auto baseAt = [&](std::string_view word) {
        return importsOf(com::get(*completionAt(*file, {cText, word}), &IKvCodeAssist::get_Module)).at(0);
    };
    EXPECT_EQ(baseAt("origin.x"), parsed);
    EXPECT_EQ(baseAt("int x"), platform);

    browser->put_MaxThreadCount(0);
    file->Invalidate(3);
    EXPECT_EQ(baseAt("origin.x"), parsed);
    file->Invalidate(0);
    EXPECT_EQ(baseAt("origin.x"), platform);
}

TEST_F(CodeAssist, AnAnswerOutlivesTheModuleOfItsFile) {
    const auto file = add("a.kc", cText);
    settle();
    const Ref<IKvQuickInfo> info = quickInfoAt(*file, {cText, "origin.x"});
    write("a.kc", "");
    file->Invalidate(0);
    settle();
    browser->Reset();
    EXPECT_EQ(shownBy(info.get()), "origin");
}

TEST_F(CodeAssist, AGivenTextHasNoFile) {
    Ref<IKvAutoComplete> completion;
    EXPECT_EQ(browser->GetAutoComplete(EKvLang_C, nullptr, 0, 0, completion.put()), S_OK);
    ASSERT_TRUE(completion);
    EXPECT_EQ(com::get(*com::get(*completion, &IKvCodeAssist::get_Module), &IKvModule::get_FilePath), "<SRC>");
}

// Each waits for its own job: the inner one ends first, and must not end the outer one's wait.
TEST_F(CodeAssist, AWaitingRequestMayBeInterruptedByAnother) {
    write("h.kh", "");
    const std::string text = "#include \"h.kh\"\n" + cText;
    const auto file = add("a.kc", text);
    const auto target = loop::Target(com::get(*browser, &IKvBrowser::get_WorkerWindow));

    loop::MessageLoop::current().post(target, [&] { EXPECT_TRUE(completionAt(*file, {text, "origin.x"})); });
    EXPECT_EQ(shownBy(quickInfoAt(*file, {text, "origin.x"}).get()), "origin");

    loop::MessageLoop::current().post(target, [&] { EXPECT_TRUE(quickInfoAt(*file, {text, "twice(o"})); });
    EXPECT_FALSE(quickInfoAt(*file, {text, "origin.x"})); // overtaken
}
