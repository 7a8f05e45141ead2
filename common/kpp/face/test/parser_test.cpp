#include "common/kpp/face/parser_impl.h"
#include "common/kpp/test/small_language.h"
#include "testing/code/browser_stand_in.h"
#include "testing/code/test_module.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// It writes down the tokens, and says of every name that it is unknown.
class SmallParser final : public com::Object<IKvParserImpl> {
public:
    HRESULT get_Language(EKvLang* language) override { return returnValue(EKvLang_C, language); }
    HRESULT Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) override {
        return com::guard([&] {
            kpp::CPreProcessor preprocessor(small::scanner, small::tokenName, false);
            preprocessor.macros.DefineIntegerMacro("__SMALL__", 1);
            if (BeginParse(preprocessor, kind, path, {text, length})) {
                InjectProjectDefines(preprocessor);
                InjectCustomDefines(preprocessor);
                DefineModuleMacros(preprocessor);
                for (; !preprocessor.GetToken().IsLast(); preprocessor.NextToken())
                    Take(preprocessor.GetToken());
            }
            EndParse(preprocessor);
        });
    }

    std::string tokens;

private:
    void Take(const kpp::TToken& token) {
        tokens += (tokens.empty() ? "" : " ") + small::show(token);
        CaptureAssistToken(token);
        if (token.code == kpp::tokenIdentifier) OnError(token, "unknown: %s", token.text);
    }
};

class ParserFace : public testing::Test, public TestModule {
protected:
    ParserFace() {
        module->put_FilePath(Bstr("\u00E9.kc"));
        startOver();
    }

    // The module stays.
    void startOver() {
        parser = com::make<SmallParser>();
        parser->put_Module(module.get());
    }
    std::string parse(std::string_view text, EKvParse kind = EKvParse_Module) {
        com::check(parser->Parse(kind, Bstr("\u00E9.kc"), text.data(), text.size()));
        return parser->tokens;
    }
    void ask(EKvCodeAssist question, LONG line, LONG column, std::string_view text) {
        parser->put_CodeAssist(question), parser->put_MarkerLine(line), parser->put_MarkerCol(column);
        parse(text, EKvParse_CodeAssist);
    }
    void setProject(std::string defines, bool isDebug) {
        const auto browser = com::make<BrowserStandIn>();
        browser->projectDefines = defines, browser->isDebug = isDebug;
        parser->put_Browser(browser.get());
    }

    std::vector<std::string> marks() {
        std::vector<std::string> marks;
        for (const auto& error : itemsOf(com::get(*parser, &IKvParser::get_ErrorList)))
            marks.push_back(text::format("%d:%d+%d", com::get(*error, &IKvError::get_Line),
                                         com::get(*error, &IKvError::get_Col),
                                         com::get(*error, &IKvError::get_Length)));
        return marks;
    }
    std::vector<std::string> reportedMacros() {
        std::vector<std::string> macros;
        for (const auto& macro : itemsOf(com::get(*parser->macroMgr, &IKvMacroMgr::get_Macros)))
            macros.push_back(com::get(*macro, &IKvMacro::get_Name) + "=" + com::get(*macro, &IKvMacro::get_Value));
        return macros;
    }
    static std::string shown(const Ref<IKvSrcPos>& position) {
        return text::format("%s %d:%d", com::get(*position, &IKvSrcPos::get_FilePath),
                            com::get(*position, &IKvSrcPos::get_Line), com::get(*position, &IKvSrcPos::get_Col));
    }

    Ref<SmallParser> parser;
};

}

TEST_F(ParserFace, ANewParserHasNoResultsAndNeedsAModule) {
    const Ref<IKvParser> fresh = com::make<SmallParser>();
    EXPECT_TRUE(com::get(*fresh, &IKvParser::get_DoDetectDelimiterComments));
    EXPECT_EQ(com::get(*fresh, &IKvParser::get_CodeAssist), EKvCodeAssist_None);
    EXPECT_EQ(com::get(*fresh, &IKvParser::get_MarkerCol), -1);
    EXPECT_EQ(fresh->get_ErrorList(Ref<IKvErrorList>().put()), S_FALSE);
    EXPECT_EQ(fresh->get_Snippet(Ref<IKvSnippet>().put()), S_FALSE);
    EXPECT_EQ(fresh->get_Browser(Ref<IKvBrowser>().put()), S_OK);
    EXPECT_EQ(fresh->get_Browser(nullptr), E_POINTER);
    EXPECT_EQ(fresh->Parse(EKvParse_Module, nullptr, "", 0), E_POINTER);
}

TEST_F(ParserFace, AnErrorAtTheMarkerBecomesTheQuickInfoWhateverIsAsked) {
    ask(EKvCodeAssist_AutoComplete, 0, 4, "ab cd");
    EXPECT_THAT(marks(), ElementsAre("0:0+2", "0:3+2"));
    const Ref<IKvQuickInfo> info = com::get(*parser, &IKvParser::get_QuickInfo);
    ASSERT_TRUE(info);
    EXPECT_EQ(com::get(*info, &IKvQuickInfo::get_QuickInfoKind), EKvQuickInfo_Text);
    EXPECT_EQ(com::get(*info, &IKvQuickInfo::get_Text), "unknown: cd");
    EXPECT_EQ(shown(com::get(*info, &IKvQuickInfo::get_SrcPos)), "\u00E9.kc 0:3");
    EXPECT_EQ(shown(com::get(*info, &IKvQuickInfo::get_EndSrcPos)), "\u00E9.kc 0:5");
    EXPECT_EQ(com::get(*info, &IKvQuickInfo::get_Module), module);
    EXPECT_EQ(com::get(*info, &IKvQuickInfo::get_Scope), parser->globalScope);

    ASSERT_TRUE(parser->AppendAssistEndToken());
    std::vector<int> relations;
    for (const kpp::TToken& token : parser->capturedTokens)
        relations.push_back(token.marker);
    EXPECT_THAT(relations, ElementsAre(1, 3, 6));
}

TEST_F(ParserFace, OtherTextsLeaveNoMarkNoRangeAndNoCapturedToken) {
    const TemporaryFolder folder;
    files::replace(folder / "h.kh", "ab cd\n#if 0\nx\n#endif\n");
    const std::string text = "#include \"" + folder / "h.kh" + "\"\n";
    EXPECT_EQ(parse(text), "ab cd");
    EXPECT_FALSE(parser->errorList || parser->excluded);
    startOver();
    ask(EKvCodeAssist_QuickInfo, 0, 4, text);
    EXPECT_FALSE(parser->errorList || parser->quickInfo || parser->AppendAssistEndToken());
}

TEST_F(ParserFace, OnlyAModuleParseCollectsExcludedCode) {
    ask(EKvCodeAssist_QuickInfo, 0, 0, "#if 0\n x\n#endif");
    EXPECT_FALSE(parser->excluded);
    startOver();
    parse("#if 0\n x\n#endif");
    const auto ranges = itemsOf(com::get(*parser, &IKvParser::get_UndefinedCodeList));
    ASSERT_EQ(ranges.size(), 1u);
    using Range = IKvSourceCodeRange;
    std::vector<LONG> numbers;
    for (const auto getter :
         {&Range::get_StartLine, &Range::get_StartColumn, &Range::get_FinalLine, &Range::get_FinalColumn})
        numbers.push_back(com::get(*ranges[0], getter));
    EXPECT_THAT(numbers, ElementsAre(1, 1, 2, 0));
}

TEST_F(ParserFace, CodeAssistBeginsAtTheStartLineAndCapturesTheMarkersLine) {
    parser->put_StartLine(2);
    parser->put_CustomDefines(Bstr("#define N 1\n"));
    ask(EKvCodeAssist_QuickInfo, 3, 9, "a\nb\nc\nN 2\n3 4");
    EXPECT_THAT(marks(), ElementsAre("2:0+1"));
    std::string captured;
    for (const kpp::TToken& token : parser->capturedTokens)
        captured += small::showPlace(token) + " ";
    EXPECT_EQ(captured, "1@3:0 2@3:2 3@4:0 ");

    startOver();
    parser->put_StartLine(9);
    EXPECT_EQ(parse("a\nb", EKvParse_CodeAssist), "");
    EXPECT_EQ(parse("a\nb", EKvParse_Module), "a b");
}

TEST_F(ParserFace, AnAnswerIsMadeOnlyForTheQuestionThatWasAsked) {
    const kpp::TSrcPos start{"a.kc", 1, 2}, last{"a.kc", 1, 6};
    const auto item = made(types, &IKvTypeMgr::CreateTypeItem, Bstr("T"), simple(EKvType_Bool).get());
    for (const EKvCodeAssist question :
         {EKvCodeAssist_QuickInfo, EKvCodeAssist_ArgumentTip, EKvCodeAssist_AutoComplete, EKvCodeAssist_Snippet}) {
        startOver();
        ask(question, 7, 8, "");
        parser->SetQuickInfoItem(item.get(), start, last, 3);
        parser->PrepareArgumentTip(nullptr, start);
        parser->PrepareAutoComplete(EKvAutoComplete_Word, start);
        parser->PrepareSnippet();
        const Ref<IKvCodeAssist> answers[] = {parser->quickInfo, parser->argumentTip, parser->autoComplete,
                                              parser->snippet};
        ASSERT_EQ(std::count(std::begin(answers), std::end(answers), nullptr), 3);
        IKvCodeAssist& answer = *answers[question];
        EXPECT_EQ(com::get(answer, &IKvCodeAssist::get_Kind), question);
        EXPECT_EQ(com::get(answer, &IKvCodeAssist::get_Scope), parser->currentScope);
        EXPECT_EQ(shown(com::get(answer, &IKvCodeAssist::get_SrcPos)), parser->snippet ? "\u00E9.kc 7:8" : "a.kc 1:2");
        if (!parser->quickInfo) continue;
        EXPECT_EQ(com::get(*parser->quickInfo, &IKvQuickInfo::get_SrcItem), item);
        EXPECT_EQ(shown(parser->quickInfo->end), "a.kc 1:9");
    }
    parse("", EKvParse_CodeAssist);
    EXPECT_FALSE(parser->snippet) << "it got no text";
}

TEST_F(ParserFace, ProjectDefinesAreReadAsTheMakeUtilityReadsThem) {
    setProject(R"(/dDIR=\"/data\" /dBAD=\ /dN=2 -d E=1==1 "/dT=a b" /iinc /dEMPTY)", true);
    EXPECT_EQ(parse("DIR N E T EMPTY DEBUG"), "\"/data\" 2 1 == 1 a b 1");
}

TEST_F(ParserFace, TheProjectOverridesTheCallerAndTheCallerTheModule) {
    parse("#define A 1\n#define B 1\n#define C 1");
    startOver();
    parser->put_CustomDefines(Bstr("#define B 2\n#define C 2"));
    setProject("/dC=3", false);
    EXPECT_EQ(parse("A B C DEBUG"), "1 2 3 DEBUG");
}

TEST_F(ParserFace, OnlyMacrosOfSourcesAreReportedAndTheyKeepTheirMeaning) {
    setProject("/dP=1 /dQ=1", true);
    parser->put_CustomDefines(Bstr("#define MASK 0x10\n"));
    EXPECT_EQ(parse("#define M(a) (a + -1)\n#define Q 4000000000\nM(2)"), "( 2 + - 1 )");
    EXPECT_THAT(reportedMacros(), ElementsAre("M(a)=( a + - 1 ) ", "Q=4000000000 "));

    startOver();
    EXPECT_EQ(parse("M(2) P MASK DEBUG"), "( 2 + - 1 ) P MASK DEBUG");
    startOver();
    parse("#define LATER", EKvParse_CodeAssist);
    EXPECT_EQ(reportedMacros().size(), 2u);
}
