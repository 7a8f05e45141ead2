#include "sybra/test/browser_fixture.h"

struct Files : BrowserTest {
    Files() {
        write("p.kph", "#define PORTS 1\n");
        usePlatform(folder / "p.kph");
        header = add("h.kh", "int shared;\n");
        source = add("a.kc", "#include \"h.kh\"\nvoid f() { shared = PORTS; }\n");
    }

    Ref<IKvBrowserFile> header, source;
};

TEST_F(Files, AreEachParsedOnceAndThenLinked) {
    EXPECT_FALSE(isReady(source));
    Events seen = settle();
    EXPECT_THAT(seen,
                UnorderedElementsAre("module h.kh", "module a.kc", "delimiters h.kh", "delimiters a.kc", "complete"));
    std::erase_if(seen, [](const std::string& event) { return event.starts_with("delimiters"); });
    EXPECT_EQ(seen.back(), "complete");
    EXPECT_THAT(globalNames(), UnorderedElementsAre("shared", "f"));
    EXPECT_THAT(settle(), IsEmpty());

    VARIANT_BOOL ready = 0;
    source->get_IsModuleReady(&ready);
    EXPECT_EQ(ready, 1);
    Ref<IKvErrorList> marks;
    EXPECT_EQ(source->get_ErrorList(marks.put()), S_FALSE);
    EXPECT_EQ(source->get_Module(nullptr), E_POINTER);
}

TEST_F(Files, AreKnownByTheirRealPaths) {
    EXPECT_EQ(add("H.KH"), header);
    EXPECT_EQ(add("x\\..\\h.kh"), header);
    const auto other = add("b.kc", "#include \"H.kH\"\n");
    settle();
    header->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), UnorderedElementsAre("h.kh", "a.kc", "b.kc"));

    std::filesystem::copy(folder / "h.kh", folder / "H.kh");
    EXPECT_NE(add("H.kh"), header);
}

TEST_F(Files, AreParsedAgainWithWhatTheyInclude) {
    const auto fixed = add("fixed.kc", "int fixed;\n", EKvBrowserFileFlag_NoInvalidate);
    settle();
    add("outer.kh", "#include \"h.kh\"\n");
    settle();
    const auto far = add("far.kc", "#include \"outer.kh\"\n"); // gets a module, and never sees h.kh
    settle();

    header->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), UnorderedElementsAre("h.kh", "a.kc", "outer.kh", "far.kc"));
    source->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), ElementsAre("a.kc"));
    browser->InvalidateAllFiles();
    EXPECT_THAT(modulesIn(settle()), UnorderedElementsAre("h.kh", "a.kc", "outer.kh", "far.kc"));
    fixed->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), ElementsAre("fixed.kc"));

    write("a.kc", "int alone;\n");
    source->Invalidate(0);
    settle();
    header->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), Not(Contains("a.kc")));
}

TEST_F(Files, MayIncludeEachOther) {
    const auto one = add("one.kh", "#ifndef ONE\n#define ONE\n#include \"two.kh\"\n#endif\n");
    add("two.kh", "#ifndef TWO\n#define TWO\n#include \"one.kh\"\n#endif\n");
    settle();
    one->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), UnorderedElementsAre("one.kh", "two.kh"));
}

TEST_F(Files, AreIncludedAsModulesOnceTheyAreParsed) {
    browser->put_MaxThreadCount(0);
    const Ref<IKvModule> platform = com::get(*browser, &IKvBrowser::get_PlatformModule);
    EXPECT_THAT(importsOf(moduleOf(source)), ElementsAre(platform));
    EXPECT_TRUE(runUntil([&] { return isReady(header); })); // the include has started it
    source->Invalidate(0);
    EXPECT_THAT(importsOf(moduleOf(source)), ElementsAre(platform, moduleOf(header)));
}

TEST_F(Files, ThatManyIncludeAreParsedBeforeThem) {
    for (int file = 0; file < 200; ++file)
        add(text::format("%d.kc", file), "#include \"last.kh\"\n");
    add("last.kh", "int last;\n");
    const Events parsed = modulesIn(settle());
    EXPECT_LT(std::ranges::find(parsed, "last.kh") - parsed.begin(), 100);
}

TEST_F(Files, ThatAreUnknownAreIncludedFromTheDisk) {
    write("unknown.kh", "int u;");
    for (const auto& [name, size] : {std::pair{"unknown.kh", 6u}, {"missing.kh", 0u}}) {
        Ref<IKvModule> module;
        Ref<IKvBuffer> text;
        EXPECT_EQ(source.as<IKvIncludeMgr>()->Include(EKvLang_C, Bstr(folder / name), module.put(), text.put()), S_OK);
        EXPECT_FALSE(module);
        EXPECT_EQ(com::get(*text, &IKvBuffer::get_Size), size);
    }
}

TEST_F(Files, ThatIncludeEachOtherTwiceDontKeepTheBrowserForEver) {
    const std::string declarations(100'000, '\n');
    for (const auto& [extension, include] : {std::pair{"kh", "#include \"%d.kh\"\n"}, {"kbh", "Include \"%d.kbh\"\n"}})
        for (int header = 0; header < 40; ++header) {
            const std::string next = text::format(include, header + 1);
            write(text::format("%d.%s", header, extension), (header < 30 ? next + next : declarations + next + next));
        }
    add("twice.kc", "#include \"0.kh\"\nint last;\n");
    add("large.kc", "#include \"30.kh\"\n");
    add("twice.kbs", "Include \"0.kbh\"\nDim lastOne As Integer\n");
    settle();
    EXPECT_THAT(globalNames(), IsSupersetOf({"last", "lastOne"}));
}

TEST_F(Files, AreReadThroughTheirReadersAlsoByThoseWhoIncludeThem) {
    const auto editor = com::make<EditorText>("int renamed;\n");
    header->put_Reader(editor.get());
    EXPECT_THAT(markedLines(source), ElementsAre(1));
    EXPECT_THAT(globalNames(), UnorderedElementsAre("renamed", "f"));

    header->put_Reader(nullptr);
    header->Invalidate(0);
    EXPECT_THAT(markedLines(source), IsEmpty());

    editor->result = E_FAIL;
    source->put_Reader(editor.get());
    source->Invalidate(0);
    EXPECT_THAT(globalNames(), ElementsAre("shared"));
}

TEST_F(Files, ThatAreRemovedLoseTheirItemsAndKeepTheirResults) {
    settle();
    const Ref<IKvModule> last = moduleOf(source);
    source->Invalidate(0);
    EXPECT_EQ(source->Remove(), S_OK);
    EXPECT_THAT(settle(), ElementsAre("complete"));
    EXPECT_THAT(globalNames(), ElementsAre("shared"));

    EXPECT_EQ(source->Invalidate(0), S_OK);
    EXPECT_EQ(source->Remove(), S_OK);
    EXPECT_EQ(source->AsyncCodeAssist(EKvCodeAssist_QuickInfo, 1, 12, Variant(u"late")), S_OK);
    EXPECT_FALSE(quickInfoAt(*source, {1, 12}));
    header->Invalidate(0);
    EXPECT_THAT(settle(), UnorderedElementsAre("module h.kh", "delimiters h.kh", "complete"));
    EXPECT_EQ(moduleOf(source), last);

    EXPECT_NE(add("a.kc"), source);
    EXPECT_THAT(globalNames(), UnorderedElementsAre("shared", "f"));
}

TEST_F(Files, OfNoLanguageNeverGetAModuleAndHoldNothingUp) {
    Ref<IKvBrowserFile> odd;
    EXPECT_EQ(browser->AddFile(EKvLang(9), Bstr(folder / "odd"), 0, odd.put()), S_OK);
    EXPECT_FALSE(moduleOf(odd));
    EXPECT_THAT(settle(), Contains("complete"));
}

TEST(Browser, EndsWithItsLastReferenceAlsoWhileAParseWaitsForAnInclude) {
    TemporaryFolder folder;
    files::replace(folder / "h.kh", "int h;\n");
    files::replace(folder / "a.kc", "#include \"h.kh\"\n#include \"h.kh\"\n");
    auto browser = com::create<IKvBrowser>(CLSID_KvBrowser);
    Ref<IKvBrowserFile> file;
    browser->AddFile(EKvLang_C, Bstr(folder / "a.kc"), 0, file.put());
    const Ref<IKvModule> last = com::get(*file, &IKvBrowserFile::get_Module);
    file->Invalidate(0);
    EXPECT_EQ(browser->Wait(0, nullptr), S_FALSE);

    EXPECT_EQ(browser.detach()->Release(), 0u);
    EXPECT_FALSE(loop::MessageLoop::current().dispatchWaiting());
    EXPECT_EQ(file->Invalidate(0), S_OK);
    EXPECT_EQ(com::get(*file, &IKvBrowserFile::get_Module), last);
}
