#include "interfaces/plix.h"
#include "testing/files/temporary_folder.h"
#include "wevo/templates/processor.h"
#include "wevo/test/host.h"

namespace {

class Templates : public WithHost {
protected:
    void TearDown() override {
        processor = nullptr;
        WithHost::TearDown();
    }

    // The document, or "file(line) description" with the file's path from the test's folder on.
    std::string outcome(HRESULT result, const Bstr& document) {
        if (com::check(result) == S_OK) return document.utf8();
        std::string file = com::get(*processor, &IWevoProcessor::get_ErrorFileName);
        if (file.starts_with(folder / "")) file.erase(0, (folder / "").size());
        return text::format("%s(%d) %s", file, com::get(*processor, &IWevoProcessor::get_ErrorLine),
                            com::get(*processor, &IWevoProcessor::get_ErrorDescription));
    }
    std::string process(const std::string& html) {
        Bstr document;
        return outcome(processor->ProcessHtmlEx(Bstr(html), Bstr(folder / "a.htm"), document.put()), document);
    }
    std::string processFile(const std::string& name) {
        Bstr document;
        return outcome(processor->ProcessHtmlFile(Bstr(name), document.put()), document);
    }
    void expectAll(std::initializer_list<std::pair<std::string, std::string>> cases) {
        for (const auto& [html, expected] : cases)
            EXPECT_EQ(process(html), expected) << html;
    }

    TemporaryFolder folder;
    Ref<IWevoProcessor> processor = com::make<CWevoProcessor>();
};

}

TEST_F(Templates, CodeAndTextMakeTheDocument) {
    expectAll({
        {R"(<p><?for(var i=0;i<2;i++){?><b><?%i+"<&'\""?></b><?}?></p>)",
         "<p><b>0&lt;&amp;&apos;&quot;</b><b>1&lt;&amp;&apos;&quot;</b></p>"},
        {"no code ?> here", "no code ?> here"},
        {"a<?"
         "?>b<?%1+1",
         "ab2"},
        {"a<?(function(){Write('>')})()?>b", "a&gt;b"},
        {"<?%1.5?> <?%true?> <?%[1,'x']?> <?%({toString(){return 'o'}})?> <?%undefined?><?%null?>.",
         "1.5 true 1,x o ."},
        {"<?%'é\\0cut'?>", "é"},
        {"<?wRiTe('<'); writeex('<', false); WriteBlock(1)?>x", "&lt;<xx"},
        {"<?undeclared = 4; var write = 5; function f(){return write}?><?%undeclared + f()?><?%typeof nope?>",
         "9undefined"},
        {"<?%typeof undeclared?>", "undefined"},
        {"<?%BaseDir?>", folder / ""},
        {"<?function Map(){} var JSON, Object = 1?><?%[2]?>", "2"},
        {"<?Encoding = false; Write('<' + Encoding); WriteEx('<', true); encoding = 1?><?%'<'?>", "<false&lt;&lt;"},
    });
}

TEST_F(Templates, ErrorsNameTheirFileAndLine) {
    files::replace(folder / "good.js", "var a = 'é';\n\nvar b = 2; // no line break");
    files::replace(folder / "bad.js", "\nfunction f() {\n  nope; }");
    expectAll({
        {"\n\n<?%1?>\n\n\n<?1;\r\n2;\nnope;?>", "a.htm(7) ReferenceError: nope is not defined"},
        {"<?1?>\n\n\n<?%1 +\nnope?>", "a.htm(4) ReferenceError: nope is not defined"},
        {"\n<?\nthrow 'text'?>", "a.htm(2) Error: text"},
        {"\n<?throw new RangeError('far')?>", "a.htm(1) RangeError: far"},
        {"\n\n<?var = 1?>", "a.htm(2) SyntaxError: Expected token `identifier'"},
        {"\n<?WriteBlock(1)?>", "a.htm(1) Error: WriteBlock: The parameter is incorrect."},
        {"<?Include('good.js')?>", "a.htm(0) Error: Include: Not implemented"},
        {"<?new SyntaxError('only a value')", ""},
        {"<? #include \"good.js\" Write(a + b) ?>", "é2"},
        {"\n<? #include\n\"GOOD.js\"\nnope ?>", "a.htm(3) ReferenceError: nope is not defined"},
        {"<? #include \"good.js\" #include \"bad.js\" f() ?>", "bad.js(2) ReferenceError: nope is not defined"},
        {"\n<?\n#include \"missing.js\" ?>", "a.htm(2) Unable to open file"},
        {"\n<? #include good.js ?>", "a.htm(1) Invalid include directive"},
        {"<? #include \"good.js ?>\"", "a.htm(0) Invalid include directive"},
        {"<? #include?>", "a.htm(0) Invalid include directive"},
    });
}

TEST_F(Templates, EndlessScriptsFailAndTheNextRunWorks) {
    for (const char* html : {"<?for(;;);?>", "<?for(;;) try { Write([1]) } catch (e) {}?>"}) {
        const auto limit = shortTimeLimit();
        EXPECT_EQ(process(html), "a.htm(-1) Error: The script has run for too long") << html;
    }
    EXPECT_THAT(process("<?function f(){f()} f()?>"), testing::HasSubstr("RangeError"));
    EXPECT_EQ(process("<?%1?>"), "1");
}

TEST_F(Templates, MarkersAndTheGeneratorsNameCanBeChosen) {
    processor->put_StartMarker(Bstr("[["));
    processor->put_EndMarker(Bstr("]"));
    processor->put_DocGenName(Bstr("doc"));
    expectAll({{"<?[[%typeof Write]?>[[ doc.Write(5 %3) ]", "<?undefined?>2"}});
    processor->put_StartMarker(nullptr);
    processor->put_EndMarker(nullptr);
    expectAll({{"[[%1]", "[[%1]"}});
}

TEST_F(Templates, NamedItemsAreBoundByName) {
    const auto project = com::create<IPlixFile>(CLSID_PlixFile);
    project->put_ProjectName(Bstr("Sign"));
    processor->AddNamedItem(Bstr("p"), project.get());
    processor->AddNamedItemNoRef(nullptr, host->face());
    expectAll({
        {"<?%p.projectname?>", "Sign"},
        {"<?var i = p.CreateItem('basic'); i.CursorPos = '12'?><?%p.Item(0) === i?> <?%i.CursorPos + 1?>", "true 13"},
        {"<?var b = p.Item(0).Breakpoints; b.Items = [3, 5]?><?%b.Count?> <?%b.Items.join('+')?>", "2 3+5"},
        {"<?Data = 7; print(Global00000002.Data); DocGenNameGlobal2.Write('x')?>", "x"},
    });
    EXPECT_EQ(host->printed, "7;");
    EXPECT_EQ(host->references(), 1u);

    processor->AddNamedItem(Bstr("P"), host->face());
    expectAll({{"<?%p.Data + P.Data?>", "14"}});
    EXPECT_EQ(processor->RemoveNamedItem(Bstr("p")), S_OK);
    EXPECT_EQ(host->references(), 1u);
    EXPECT_EQ(processor->RemoveAllNamedItems(), S_OK);
    EXPECT_EQ(processor->RemoveNamedItem(Bstr("p")), E_INVALIDARG);
    expectAll({{"<?%typeof p + typeof Data?>", "undefinedundefined"}});
}

TEST_F(Templates, AScriptCanRunAnotherTemplateOnItsProcessor) {
    processor->AddNamedItemNoRef(Bstr("self"), processor.get());
    expectAll({{"a<?%self.ProcessHtmlEx('x<'+'?%1?'+'>y', '')?>b", "ax1yb"}});
}

TEST_F(Templates, FilesAreUtf8OrElseBytes) {
    files::replace(folder / "utf8.htm", "\xEF\xBB\xBFé<?%'é'.length?>");
    files::replace(folder / "bytes.htm", std::string_view("\xE9\0cut", 5));
    EXPECT_EQ(processFile(folder / "utf8.htm"), "é1");
    processor->put_BaseDir(Bstr(folder / ""));
    EXPECT_EQ(processFile("bytes.htm"), "é");
    EXPECT_EQ(processFile("none.htm"), "none.htm(0) Unable to open file");
}

TEST_F(Templates, OnlyOneLanguageHasAnEngine) {
    EXPECT_EQ(processor->put_Language(EWevoLang(2)), E_INVALIDARG);
    EXPECT_EQ(processor->put_Language(EWevoLang_VBScript), S_OK);
    EXPECT_EQ(process("text"), "text");
    Bstr document;
    EXPECT_EQ(processor->ProcessHtmlEx(Bstr("<?%1?>"), nullptr, document.put()), REGDB_E_CLASSNOTREG);
}
