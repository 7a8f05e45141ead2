#include "testing/windows/web_engine.h"
#include "vexa/forms/test/forms.h"
#include "vexa/shell/help/help.h"

#include <QTextBrowser>
#include <csignal>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace vexa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct FormDocuments : testing::Test, Forms {
    CXTextDoc& showKv(const std::string& content = "abc") {
        addHandler("kv", kvScript, kvPage);
        openProject({{"a.kv.xtxt", content}});
        return show("a.kv.xtxt");
    }
    static void clickGo(CXTextDoc& form) {
        QTest::mouseClick(app().frame().windowHandle(), Qt::LeftButton, {},
                          form.view()->mapTo(&app().frame(), QPoint(40, 60)));
    }
    // A page takes no clicks before it is painted.
    static bool clickGoUntilItIsHeard(CXTextDoc& form) {
        return eventually([&] {
            clickGo(form);
            return inPage(form, "document.title") == "clicked";
        });
    }
};

// Of the processes below this one, those of pages are known by the name of a thread.
void killPageProcesses(pid_t process = getpid()) {
    const std::string threads = text::format("/proc/%d/task/", process);
    for (const std::string& thread : files::list(threads)) {
        std::ifstream children(threads + thread + "children");
        for (pid_t child; children >> child;)
            killPageProcesses(child);
        std::string name;
        std::ifstream(threads + thread + "comm") >> name;
        if (name == "Compositor" && process != getpid()) kill(process, SIGKILL);
    }
}

TEST_F(FormDocuments, SaveWhatWasDoneInThePage) {
    CXTextDoc& form = showKv();
    EXPECT_TRUE(comesToShow(form, "abc"));
    ASSERT_TRUE(clickGoUntilItIsHeard(form));
    EXPECT_TRUE(form.title().ends_with(" *"));
    press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(contentOf("a.kv.xtxt"), "abc|7\xC3\xA9");
    EXPECT_FALSE(form.IsModified());
}

TEST_F(FormDocuments, HaveAPageOfTheManual) {
    showKv();
    const std::string installed = std::exchange(helpFolder(), ide.home / "");
    files::replace(ide.home / "forms.htm", "about forms");
    press(Qt::Key_F1);
    EXPECT_EQ(app().frame().findChild<QTextBrowser*>()->toPlainText(), "about forms");
    helpFolder() = installed;
}

TEST_F(FormDocuments, SaveTheChangesOfPageAndScriptTogether) {
    CXTextDoc& form = showKv();
    inPage(form, "(data => setTimeout(() => { data.n = 5; document.body.append('done'); }))(external.Data)");
    ASSERT_TRUE(comesToShow(form, "done"));
    start(form, "Sexternal.Data.v = 'script'");
    ASSERT_TRUE(form.DoFileSave());
    EXPECT_EQ(contentOf("a.kv.xtxt"), "script|5é");
}

TEST_F(FormDocuments, SaveWhatGoesThroughSettersAndPastGetters) {
    addHandler("kv", R"(function Decode(text) {
            return {_port: 80, get port() { return this._port; }, set port(port) { this._port = port; },
                    rows: [{n: text}], get first() { return this.rows[0].n; }, clear() { this.rows = []; }};
        }
        function Encode(data) { return data._port + data.rows.map(row => row.n).join(); })",
               "");
    openProject({{"a.kv.xtxt", "abc"}});
    CXTextDoc& form = show("a.kv.xtxt");
    inPage(form, "external.Data.port = 8080, external.Data.clear(), external.Data.rows.push({n: 'x'})");
    ASSERT_TRUE(form.DoFileSave());
    EXPECT_EQ(contentOf("a.kv.xtxt"), "8080x");
}

TEST_F(FormDocuments, SaveWhatWasJustTyped) {
    addHandler("kv", "function Decode(t) { return {t}; } function Encode(d) { return d.t; }",
               "<input autofocus oninput='external.Data.t = value; external.Modified = true'>");
    openProject({{"a.kv.xtxt", ""}});
    CXTextDoc& form = show("a.kv.xtxt");
    EXPECT_TRUE(eventually([&] { return type("x"), form.IsModified(); })); // it takes no keys before it is painted
    inPage(form, "document.querySelector('input').value = external.Data.t = ''");
    ASSERT_TRUE(form.DoFileSave());
    const auto typeAsAUser = [](const char* key) { // who takes a moment to reach the next one
        type(key);
        QThread::msleep(200);
    };
    for (const std::string written : {"a", "ab", "abc"}) {
        typeAsAUser(&written.back());
        EXPECT_TRUE(app().SaveAll());
        EXPECT_EQ(contentOf("a.kv.xtxt"), written);
    }
    typeAsAUser("d");
    EXPECT_TRUE(app().documents.close(form));
    EXPECT_THAT(takeHeard(), ElementsAre("Save changes to a.kv.xtxt?"));
    EXPECT_EQ(contentOf("a.kv.xtxt"), "abcd");
}

TEST_F(FormDocuments, TakeOnlyTheirOwnKeysForTyping) {
    addHandler("kv", "function Decode(t) { return {t}; } function Encode(d) { return d.t; }",
               "<input autofocus onkeyup='external.Data.t = value; external.Modified = true'>");
    openProject({{"a.kv.xtxt", ""}});
    CXTextDoc& form = show("a.kv.xtxt");
    EXPECT_TRUE(eventually([&] { return type("x"), form.IsModified(); })); // it takes no keys before it is painted
    type("z");
    EXPECT_TRUE(eventually([&] { return inPage(form, "external.Data.t").ends_with('z'); })); // the page has all of them
    EXPECT_TRUE(form.DoFileSave());
    const auto expectNoChange = [&] {
        inPage(form, "0");
        EXPECT_FALSE(form.IsModified());
    };
    QWindow* const window = QApplication::focusWindow();
    QTest::keyPress(window, Qt::Key_Control);
    press(Qt::Key_S, Qt::ControlModifier);
    QTest::keyRelease(window, Qt::Key_Control);
    expectNoChange();
    press(Qt::Key_F7);
    expectNoChange();

    QTest::keyPress(window, Qt::Key_Y);
    press(Qt::Key_F7);
    QTest::keyRelease(window, Qt::Key_Y);
    EXPECT_TRUE(eventually([&] { return form.IsModified(); }));
    EXPECT_TRUE(form.DoFileSave());

    app().frame().setFocus();
    app().documents.FocusActiveView();
    QTest::keyRelease(window, Qt::Key_Return); // the one that has opened the form
    expectNoChange();
}

TEST_F(FormDocuments, KeepEveryByteOfTheText) {
    using namespace std::string_literals;
    CXTextDoc& form = showKv();
    for (const auto& [read, written] :
         Files{{"", ""}, {"\xEF\xBB\xBFé\r\n", "é\r\n"}, {"\xE9\xFF😀", "\xE9\xFF😀"}, {"a\0b"s, "a"}}) {
        files::replace(form.path(), read);
        ASSERT_TRUE(app().documents.reload(form));
        ASSERT_TRUE(form.DoFileSave());
        EXPECT_EQ(contentOf("a.kv.xtxt"), written + "|0é");
    }
}

TEST_F(FormDocuments, AFailedSaveLosesNothing) {
    CXTextDoc& form = showKv();
    const std::string notConverted = "Error converting Encode() retval to string";
    const Files cases{
        {"", notConverted},
        {"return null", notConverted},
        {"return {}", notConverted},
        {"throw 'no'", "Error executing script Encode() function\n" + handlerFile("kv/s.js") + "(2)\nError: no"},
    };
    for (const auto& [body, message] : cases) {
        addHandler("kv", "function Decode(t) {}\nfunction Encode(d) {" + body + "}", "");
        ASSERT_TRUE(app().documents.reload(form));
        form.SetModifiedFlag(true);
        EXPECT_FALSE(form.DoFileSave());
        EXPECT_THAT(takeHeard(), ElementsAre(message));
        EXPECT_EQ(contentOf("a.kv.xtxt"), "abc");
        EXPECT_TRUE(form.IsModified());
    }
}

TEST_F(FormDocuments, AFullDiskLeavesTheFileWhole) {
    CXTextDoc& form = showKv();
    inScript(form, "external.Modified = true, external.Data.v = 'x'.repeat(2e6), 0");
    {
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit tight{1 << 20, usual.rlim_max};
        const auto handler = signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &tight);
        EXPECT_FALSE(form.DoFileSave());
        setrlimit(RLIMIT_FSIZE, &usual);
        signal(SIGXFSZ, handler);
    }
    EXPECT_EQ(takeHeard().size(), 1u);
    EXPECT_EQ(contentOf("a.kv.xtxt"), "abc");
    EXPECT_TRUE(form.IsModified());

    std::filesystem::remove_all(pathOf(""));
    EXPECT_FALSE(form.DoFileSave());
    EXPECT_THAT(takeHeard(), ElementsAre("Unable to open the file\n" + form.path()));
}

TEST_F(FormDocuments, WhatIsNoFormOpensAsText) {
    addHandler("syntax", "\nfunction (", kvPage);
    addHandler("half", "function Decode(t) {}", kvPage);
    addHandler("decode", "function Encode(d) {}\n\nfunction Decode(t) { nope; }", kvPage);
    addHandler("page", kvScript, "\n<? nope ?>");
    const Files cases{
        {"absent", "x-text handler not found or invalid (ini file was not found.)"},
        {"syntax", "Error parsing script file\n" + handlerFile("syntax/s.js") + "(2)\nSyntaxError: "},
        {"half", "Error parsing script file\n" + handlerFile("half/s.js") + "(0)\n"},
        {"decode", "Error executing script Decode() function\n" + handlerFile("decode/s.js") +
                       "(3)\nReferenceError: nope is not defined"},
        {"page",
         "Error processing HTML file\n" + handlerFile("page/p.html") + "(2)\nReferenceError: nope is not defined\n"},
    };
    Files sources;
    for (const auto& [handler, message] : cases)
        sources.emplace_back("a." + handler + ".xtxt", "abc");
    openProject(sources);
    for (const auto& [handler, message] : cases) {
        CVexaDocument* document = app().documents.OpenDocumentByPath("a." + handler + ".xtxt");
        ASSERT_TRUE(document);
        EXPECT_EQ(document->selectionOrWord(), "abc");
        EXPECT_THAT(takeHeard(), ElementsAre(testing::StartsWith(message), "Failed to open document."));
    }
}

TEST_F(FormDocuments, AReloadShowsTheNewFileOrLeavesTheOldForm) {
    CXTextDoc& form = showKv();
    files::replace(form.path(), "from outside");
    app().output->Clear();
    ASSERT_TRUE(app().documents.reload(form));
    awaitOutput("shown");
    EXPECT_TRUE(comesToShow(form, "from outside"));

    files::replace(handlerFile("kv/p.html"), "<? nope ?>");
    files::replace(form.path(), "never seen");
    EXPECT_FALSE(app().documents.reload(form));
    files::remove(form.path());
    EXPECT_FALSE(app().documents.reload(form));
    EXPECT_EQ(takeHeard().back(), "Unable to open the file\n" + form.path());
    inPage(form, "external.Data.n = 3");
    ASSERT_TRUE(form.DoFileSave());
    EXPECT_EQ(contentOf("a.kv.xtxt"), "from outside|3é");
}

TEST_F(FormDocuments, ALockedOneAsksBeforeTheFirstKey) {
    CXTextDoc& form = showKv();
    inPage(form, "keys = '', onkeydown = event => { if (event.key != 'Control') keys += event.key + ' '; }");
    app().projects->SetItemLock(form.item(), true);
    ide.user.answers = {false, false, false, false};
    type("x");
    press(Qt::Key_V, Qt::ControlModifier);
    press(Qt::Key_Delete);
    clickGo(form);
    press(Qt::Key_Down);
    EXPECT_EQ(takeHeard().size(), 4u);
    type("yz");
    EXPECT_THAT(takeHeard(), ElementsAre("This file is currently locked. Would you like to unlock it?"));
    EXPECT_TRUE(eventually([&] { return inPage(form, "keys") == "ArrowDown y z "; })) << inPage(form, "keys");
    EXPECT_FALSE(form.IsModified());
}

TEST_F(FormDocuments, ClosingAsks) {
    CXTextDoc& form = showKv();
    inPage(form, "external.Modified = true");
    ide.user.answers = {std::nullopt};
    EXPECT_FALSE(app().documents.close(form));
    press(Qt::Key_F4, Qt::ControlModifier);
    EXPECT_THAT(app().documents.all(), IsEmpty());
    EXPECT_THAT(takeHeard(), ElementsAre("Save changes to a.kv.xtxt?", "Save changes to a.kv.xtxt?"));
    EXPECT_EQ(contentOf("a.kv.xtxt"), "abc|0é");
}

TEST_F(FormDocuments, OneClosesWhileItsScriptLoops) {
    CXTextDoc& form = showKv();
    QTimer::singleShot(0, [] { Ide::run(Command::closeFile); }); // comes while the script waits for the page
    start(form, "Swhile (external.LoadXText(external.FileName) === external.Data); external.Data.v");
    EXPECT_THAT(output(), testing::EndsWith("=abc\n"));
    EXPECT_THAT(app().documents.all(), IsEmpty());
    EXPECT_EQ(inPage(show("a.kv.xtxt"), "external.Data.v"), "abc");
}

TEST_F(FormDocuments, APageThatHangsOrDiesTakesNothingWithIt) {
    app().documents.close(showKv());
    app().documents.close(open("a.kv.xtxt")); // while it loads

    for (const bool dies : {false, true}) {
        files::replace(pathOf("a.kv.xtxt"), "abc");
        CXTextDoc& form = show("a.kv.xtxt");
        start(form, std::string("Pexternal.Data.n = 4; external.Modified = true;") + (dies ? "" : "for (;;);"));
        ASSERT_TRUE(eventually([&] { return form.IsModified(); }));
        if (dies) killPageProcesses();
        EXPECT_FALSE(app().documents.close(form)); // though the user wants it saved
        EXPECT_EQ(contentOf("a.kv.xtxt"), "abc|4é");
        app().output->Clear();
        Ide::run(Command::build);
        EXPECT_EQ(output(), "");
        ide.user.answers = {false};
        EXPECT_TRUE(app().documents.close(form));
        const std::string question = "Save changes to a.kv.xtxt?",
                          missing = "The form of a.kv.xtxt does not answer. What was entered last is not saved yet.";
        EXPECT_THAT(takeHeard(), ElementsAre(question, missing, missing, question));
    }
    EXPECT_EQ(inPage(show("a.kv.xtxt"), "1 + 1"), "2");
}

}
}
