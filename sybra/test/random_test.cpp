// A client that does anything at any time, also from inside the events.

#include "sybra/test/browser_fixture.h"

namespace {

// "$" stands for a number that changes with each edit.
const std::pair<std::string, std::string> sources[] = {
    {"base.kh", "#ifndef BASE\n#define BASE\n#include \"loop.kh\"\nstruct point { int x; };\nint base$;\n#endif\n"},
    {"loop.kh", "#ifndef LOOP\n#define LOOP\n#include \"base.kh\"\nint loop$;\n#endif\n"},
    {"a.kc", "#include <base.kh>\nstruct point a$;\nstruct point* p;\nvoid f(int n) {\n    f(p->x + speed);\n}\n"},
    {"b.kc", "#includeb \"shared.kbh\"\n#include \"loop.kh\"\nint b$[SIZE];\nvoid g(int n) {\n    g(count);\n}\n"},
    {"shared.kbh", "Declare count As Word\nConst shared$ = speed\n"},
    {"c.kbs",
     "Include \"shared.kbh\"\nDim count As Word\nDim c$(3) As String(SIZE)\nSub h(n As Byte)\n    h(count)\nEnd Sub\n"},
    {"d.html", "<?\nInclude \"shared.kbh\"\nDim d$ As Byte ?>\n<p>\n<? count = speed ?>\n"},
    {"e.htmlc", "<?\n#include \"base.kh\"\nint e$; ?>\n<p>\n<? e$ = speed; ?>\n"},
};

class RandomClient : public BrowsedProject {
public:
    explicit RandomClient(unsigned seed) : random_(seed) {
        write("p.kph", "#define PORTS 2\nConst speed = 9600\n");
        for (const auto& [name, text] : sources)
            write(name, numbered(text));
        browser->put_ParseDelay(EKvParse_Module, 0);
        browser->put_ParseDelay(EKvParse_Delimiters, 0);
        open();
        onEvent = [this](const std::string&) {
            if (depth_ < 4 && below(3) == 0) act();
        };
    }

    void act() {
        ++depth_;
        const size_t index = below(std::size(sources));
        if (const Ref<IKvBrowserFile> file = files_[index]; file && below(3) != 0)
            actOn(*file, sources[index].second);
        else if (below(2) == 0)
            files_[index] = add(sources[index].first);
        else
            actOnBrowser(sources[index].first, sources[index].second);
        --depth_;
    }

    // What a fresh browser would find must be what this one has come to.
    void expectSameAsAFreshBrowser() {
        onEvent = nullptr;
        open();
        BrowsedProject fresh;
        fresh.usePlatform(folder / "p.kph");
        configure(fresh);
        for (const auto& [name, text] : sources)
            fresh.add(folder / name)->put_Reader(com::get(*add(name), &IKvBrowserFile::get_Reader).get());
        browser->InvalidateAllFiles();
        EXPECT_THAT(globalNames(), testing::UnorderedElementsAreArray(fresh.globalNames()));
    }

private:
    LONG below(size_t count) { return LONG(random_() % count); }

    std::string numbered(std::string text) {
        const std::string number = std::to_string(below(1000));
        for (size_t at; (at = text.find('$')) != text.npos;)
            text.replace(at, 1, number);
        return text;
    }

    void configure(BrowsedProject& project) {
        project.includeFolders()->Add(Bstr(folder / ""));
        project.browser->put_ProjectDefines(Bstr("/dSIZE=4"));
    }

    void open() {
        const Ref<IKvBrowserFile> header = add("p.kph", EKvBrowserFileFlag_NoInvalidate);
        browser->put_PlatformModule(com::get(*header, &IKvBrowserFile::get_Module).get());
        configure(*this);
    }

    void actOn(IKvBrowserFile& file, const std::string& text) {
        const LONG line = 3 + below(2), column = below(14);
        switch (below(12)) {
        case 0: file.Remove(); break;
        case 1: file.put_Reader(nullptr), file.Invalidate(0); break;
        case 2: com::get(file, &IKvBrowserFile::get_Module); break;
        case 3: itemsOf(com::get(file, &IKvBrowserFile::get_ErrorList)); break;
        case 4: itemsOf(com::get(file, &IKvBrowserFile::get_DelimiterList)); break;
        case 5: shownBy(quickInfoAt(file, {line, column}).get()); break;
        case 6: completionAt(file, {line, column}); break;
        case 7:
        case 8: EXPECT_EQ(file.AsyncCodeAssist(EKvCodeAssist(below(4)), line, column, Variant(u"file")), S_OK); break;
        default: file.put_Reader(com::make<EditorText>(numbered(text)).get()), file.Invalidate(below(5));
        }
    }

    void actOnBrowser(const std::string& name, const std::string& text) {
        const auto kind = EKvCodeAssist(below(4));
        switch (below(13)) {
        case 0: EXPECT_EQ(browser->Reset(), S_OK); break;
        case 1: open(); break;
        case 2: browser->put_PlatformModule(nullptr); break;
        case 3: browser->put_ProjectDefines(Bstr(numbered("/dSIZE=1$"))); break;
        case 4: includeFolders()->Clear(); break;
        case 5: browser->put_MaxThreadCount(below(5)); break;
        case 6: browser->InvalidateAllFiles(); break;
        case 7: browser->CancelCodeAssist(kind); break;
        case 8: globalNames(); break;
        case 9: browser->Wait(below(2), nullptr); break;
        case 10: browser->AsyncCodeAssist(languageOf(name), kind, Bstr(numbered(text)), 4, 7, Variant(u"text")); break;
        default: loop::MessageLoop::current().dispatchWaiting();
        }
    }

    std::mt19937 random_;
    Ref<IKvBrowserFile> files_[std::size(sources)];
    int depth_ = 0;
};

}

TEST(RandomClient, NeitherHangsNorConfusesTheBrowser) {
    static unsigned seed = 0; // goes on when the test is repeated
    for (const unsigned end = seed + 8; seed < end; ++seed) {
        SCOPED_TRACE(seed);
        RandomClient client(seed);
        for (int step = 0; step < 400; ++step)
            client.act();
        if (seed % 2 == 0) client.expectSameAsAFreshBrowser();
        client.onEvent = nullptr; // the others end in the middle of their work
    }
    EXPECT_FALSE(loop::MessageLoop::current().dispatchWaiting());
    EXPECT_EQ(com::moduleUseCount, 0); // no reader is held any more; the address sanitizer sees to the rest
}
