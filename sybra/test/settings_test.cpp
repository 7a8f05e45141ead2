#include "sybra/test/browser_fixture.h"

using Settings = BrowserTest;

TEST_F(Settings, BeginWithTheirDefaultsAndRefuseIndicesOutOfRange) {
    const LONG delays[] = {1000, 100, 0};
    for (const EKvParse kind : {EKvParse_Module, EKvParse_Delimiters, EKvParse_CodeAssist})
        EXPECT_EQ(com::get(*browser, &IKvBrowser::get_ParseDelay, kind), delays[kind]);
    VARIANT_BOOL detects = 0;
    for (const EKvLang language : {EKvLang_Basic, EKvLang_C, EKvLang_Html, EKvLang_HtmlC}) {
        EXPECT_EQ(browser->get_DoDetectDelimiterComments(language, &detects), S_OK);
        EXPECT_EQ(detects, 1);
    }
    EXPECT_EQ(com::get(*browser, &IKvBrowser::get_MaxThreadCount), std::thread::hardware_concurrency());
    EXPECT_EQ(com::get(*browser, &IKvBrowser::get_MaxScopeLevel), 100u);

    LONG delay;
    Ref<IKvParser> parser;
    for (const LONG step : {0, -5}) {
        EXPECT_EQ(browser->get_ParseDelay(EKvParse(3 + step), &delay), E_INVALIDARG);
        EXPECT_EQ(browser->put_ParseDelay(EKvParse(3 + step), 1), E_INVALIDARG);
        EXPECT_EQ(browser->get_DoDetectDelimiterComments(EKvLang(4 + step), &detects), E_INVALIDARG);
        EXPECT_EQ(browser->put_DoDetectDelimiterComments(EKvLang(4 + step), 1), E_INVALIDARG);
        EXPECT_EQ(browser->CreateParser(EKvLang(4 + step), parser.put()), E_INVALIDARG);
        EXPECT_EQ(browser->CancelCodeAssist(EKvCodeAssist(4 + step)), E_INVALIDARG);
    }
}

TEST_F(Settings, ChooseTheParserAndWhatANewModuleImports) {
    const auto parserFor = [&](EKvLang language) {
        return com::get(*com::get(*browser, &IKvBrowser::CreateParser, language), &IKvParser::get_Language);
    };
    EXPECT_EQ(parserFor(EKvLang_Basic), EKvLang_Basic);
    EXPECT_EQ(parserFor(EKvLang_C), EKvLang_C);
    EXPECT_EQ(parserFor(EKvLang_HtmlC), EKvLang_Html); // until it is told its embedded language

    const Ref<IKvModule> platform = com::get(*browser, &IKvBrowser::CreateModule);
    EXPECT_THAT(importsOf(platform), IsEmpty());
    browser->put_PlatformModule(platform.get());
    EXPECT_THAT(importsOf(com::get(*browser, &IKvBrowser::CreateModule)), ElementsAre(platform));
}

TEST_F(Settings, AndThePlatformsItemsAndMacrosReachTheParsers) {
    write("p.kph", "#define PORTS 4\nConst speed = 9600\n");
    usePlatform(folder / "p.kph");
    write("inc/far.kh", "int far_away;\n");
    includeFolders()->Add(Bstr(folder / "inc"));
    browser->put_ProjectDefines(Bstr("/dSIZE=3"));
    browser->put_IsDebugMode(VARIANT_TRUE);

    const auto file = add("a.kc", "#include <far.kh>\n#if SIZE == 3 && PORTS == 4 && DEBUG\nint all = speed;\n"
                                  "#else\nint none;\n#endif\n");
    EXPECT_THAT(markedLines(file), IsEmpty());
    EXPECT_THAT(itemsOf(com::get(*file, &IKvBrowserFile::get_UndefinedCodeList)), testing::SizeIs(1));
    EXPECT_THAT(globalNames(), UnorderedElementsAre("speed", "far_away", "all"));
}

TEST_F(Settings, ThatChangeDuringAParseDontReachIt) {
    write("inc/first.kh", "int first;\n");
    write("inc/second.kh", "int second;\n");
    includeFolders()->Add(Bstr(folder / "inc"));
    add("a.kc", "#include <first.kh>\n#include <first.kh>\n#include <second.kh>\n");
    startWithoutServing();
    includeFolders()->Clear();
    EXPECT_THAT(globalNames(), UnorderedElementsAre("first", "second"));
}

TEST_F(Settings, AreAllThatOutlivesAReset) {
    write("p.kph", "Const speed = 9600\n");
    usePlatform(folder / "p.kph");
    includeFolders()->Add(Bstr(folder / ""));
    browser->put_ProjectDefines(Bstr("/dA"));
    browser->put_ParseDelay(EKvParse_Module, 7);
    const auto parsed = add("h.kh", "int h;\n");
    settle();
    add("running.kc", "#include \"h.kh\"\n#include \"h.kh\"\n");
    startWithoutServing();
    add("queued.kc", "int q;\n");

    EXPECT_EQ(browser->Reset(), S_OK);
    VARIANT_BOOL isIdle = VARIANT_FALSE;
    EXPECT_EQ(browser->Wait(0, &isIdle), S_OK);
    EXPECT_EQ(isIdle, VARIANT_TRUE);
    EXPECT_THAT(modulesIn(events), IsEmpty());
    EXPECT_THAT(globalNames(), IsEmpty());
    EXPECT_THAT(itemsOf(includeFolders()), IsEmpty());
    EXPECT_FALSE(com::get(*browser, &IKvBrowser::get_PlatformModule));
    EXPECT_EQ(com::get(*browser, &IKvBrowser::get_ProjectDefines), "/dA");
    EXPECT_EQ(com::get(*browser, &IKvBrowser::get_ParseDelay, EKvParse_Module), 7);
    EXPECT_TRUE(moduleOf(parsed));
    EXPECT_NE(add("h.kh"), parsed);
}
