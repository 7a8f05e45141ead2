#include "testing/files/temporary_folder.h"
#include "testing/windows/web_engine.h"
#include "wevo/browser/browser.h"
#include "wevo/browser/dialog.h"
#include "wevo/templates/processor.h"
#include "wevo/test/host.h"

#include <QElapsedTimer>
#include <QLineEdit>
#include <QTcpServer>
#include <QTcpSocket>
#include <QWebEngineView>
#include <csignal>
#include <sys/stat.h>

namespace {

std::string scripted(const std::string& script) { return "<body><script>" + script + "</script></body>"; }

class Pages : public WithHost {
protected:
    void SetUp() override {
        site->SetExternal(host->face());
        ASSERT_EQ(site->Install(browser.get()), S_OK);
        browser->get_Window(&window);
        window->resize(400, 300);
        window->show();
    }
    void TearDown() override {
        completion = {};
        browser = nullptr;
        site = nullptr;
        WithHost::TearDown();
    }

    void show(const std::string& html) {
        isComplete = false;
        com::check(browser->ShowHtml(Bstr(html)));
        ASSERT_TRUE(eventually([&] { return isComplete; }));
    }
    QWebEnginePage& page() const { return *static_cast<QWebEngineView*>(window)->page(); }
    void run(const QString& script) const { page().runJavaScript(script); }
    std::string text() const { return com::get(*browser, &IWevoBrowser::get_Text); }
    // A page takes no clicks before it is painted.
    void clickUntil(Qt::MouseButton button, const std::function<bool()>& hasEffect) const {
        QTimer again;
        again.callOnTimeout([&] { QTest::mouseClick(window->focusProxy(), button, {}, {20, 20}); });
        again.start(100);
        EXPECT_TRUE(eventually(hasEffect));
    }

    Ref<IWevoBrowser> browser = com::make<CWevoBrowser>();
    Ref<IWevoClientSite> site = com::make<CWevoClientSite>();
    QWidget* window = nullptr;
    bool isComplete = false;
    com::Subscription completion{browser.get(), _IWevoBrowserEvents::iid,
                                 [this](DISPID, const com::Arguments&) { isComplete = true; }};
};

// Serves one page, and notes what is asked for.
class WebServer : public QTcpServer {
public:
    explicit WebServer(const std::string& html) {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, [this, html] {
            QTcpSocket* socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [this, socket, html] {
                asked << socket->readAll().split(' ').value(1);
                socket->write(("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n" + html).c_str());
                socket->disconnectFromHost();
            });
        });
    }
    std::string address() const { return text::format("http://127.0.0.1:%d/", serverPort()); }

    QByteArrayList asked;
};

}

TEST_F(Pages, PageAndScriptKeepEachOthersChanges) {
    const Script script(*host, "var d = {a: 1, b: 1, odd: '\\udc80é', rows: [], sum() { return this.a + this.b; }};"
                               "external.Data = d;");
    show(scripted("var d = external.Data, row = {n: 1}; d.rows.push(row); external.Print(d.sum() + d.odd);"
                  "row.n = 2; d.a = 10; d.page = window; d.click = function () {};"));
    EXPECT_EQ(host->printed, "2\x80é;");
    script("d.b = 20");
    EXPECT_EQ(browser->FetchChanges(), S_OK);
    EXPECT_EQ(script("[d.a, d.b, d.rows[0].n, escape(d.odd)].join()"), "10,20,2,%uDC80%E9");
    EXPECT_THAT(script("d.page.name"), testing::StartsWith("TypeError"));
    EXPECT_EQ(script("d.click()"), "TypeError: A page's function can be called only in that page");
    run("external.Print(d.sum() + ' ' + (d.page === window))");
    EXPECT_EQ(host->awaitLines(2), "2\x80é;30 true;");
}

TEST_F(Pages, MembersKeepTheirOrderFromPageToPage) {
    show(scripted("var d = external.Data = {x: 1, y: 2, z: 3}; delete d.x; d.w = 0; d.x = 1; external.Modified = 1"));
    show(scripted("external.Print(Object.keys(external.Data))"));
    EXPECT_EQ(host->printed, "y,z,w,x;");
}

TEST_F(Pages, WhatComesAndGoesStaysWhatItWas) {
    const Script script(*host, R"(
        var d = {one: {x: 0}, list: [1], row: {n: 1, get twice() { return 2 * this.n; }}};
        d.seen = () => JSON.stringify(d) + ('a' in d.one);
        external.Data = d;)");
    show(scripted(R"(
        const d = external.Data, names = ['a', 'b', 'c', 'd', '7', 'e'];
        let seed = 2, difference = 'none';
        const dice = count => (seed = seed * 16807 % 2147483647) % count;
        for (let i = 1; i <= 600 && difference === 'none'; ++i) {
            for (const object of [d.one, d.list, d.row])
                for (const name of names)
                    if (dice(4) === 0) delete object[name];
                    else if (dice(3) === 0) object[name] = i;
            if (i % 3) continue;
            const expected = JSON.stringify(d) + ('a' in d.one), seen = d.seen();
            if (seen !== expected) difference = i + ': ' + seen + ' is not ' + expected;
        }
        external.Print(difference);)"));
    EXPECT_EQ(host->printed, "none;");
}

TEST_F(Pages, DataThatWasDroppedCanBeSharedAgain) {
    const Script script(*host, "var d = {}; external.Data = d;");
    show(scripted(R"(
        var d = external.Data, first;
        for (var round = 0; round < 6; ++round) {
            d.rows = Array.from({length: 400}, (_, n) => ({n}));
            first = first || d.rows;
            external.Modified = true;
        }
        first[7].n = 'changed';
        d.first = first;
        external.Modified = true;)"));
    EXPECT_EQ(script("d.first[7].n + d.first[8].n + d.rows[399].n"), "changed8399");
}

TEST_F(Pages, AlertConfirmAndPromptAreMessagesOfTheProgram) {
    DialogAnswers user;
    const QString caption = QApplication::applicationDisplayName();
    user.expect(caption, "<b>Done", "OK");
    user.expect(caption, "Sure?", "Yes");
    user.expect(caption, "Sure?", "No");
    user.expect(caption, [](QWidget& dialog) {
        EXPECT_EQ(labelsOf(dialog), "<p>&lt;b&gt;Name?</p>");
        EXPECT_EQ(dialog.findChild<QLineEdit*>()->text(), "old");
        QTest::keyClicks(dialog.findChild<QLineEdit*>(), "new");
        click(dialog, "OK");
    });
    user.expect(caption, "<p>Name?</p>", "Cancel");
    show("<body>");
    run("alert('<b>Done'); external.Print([confirm('Sure?'), confirm('Sure?'), prompt('<b>Name?', 'old'),"
        "String(prompt('Name?'))].join())");
    EXPECT_EQ(host->awaitLines(1), "true,false,new,null;");
}

TEST_F(Pages, EventsComeLaterAndInOrder) {
    show(scripted("external.OnChanged = function (x) { external.Print(x.n || x); nope; }"));
    Script(*host, "external.Data = {n: 'object'}");
    host->fireChanged(u"text");
    host->fireChanged(std::exchange(host->data, {}));
    EXPECT_EQ(host->printed, "");
    EXPECT_EQ(host->awaitLines(2), "text;object;");
}

TEST_F(Pages, KeysPassTheFilterOfEachPage) {
    struct NoDigits : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            return event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->text().at(0).isDigit();
        }
    } filter;
    browser->SetInputFilter(&filter);
    for (int round = 0; round < 2; ++round) {
        show("<input onclick='external.Print(0)' oninput='external.Print(value)' style='height: 50px'>");
        clickUntil(Qt::LeftButton, [&] { return !host->printed.empty(); });
        browser->FetchChanges();
        host->printed.clear();
        QTest::keyClicks(window->focusProxy(), "a1bc");
        EXPECT_THAT(host->awaitLines(3), testing::EndsWith("a;ab;abc;"));
    }
}

TEST_F(Pages, FilesAreFoundFromTheBaseElement) {
    const TemporaryFolder folder;
    const std::string odd = folder / "C#  100%25 R&D?/";
    files::makeFolders(odd);
    files::replace(odd + "a b.js", "external.Print('é')");
    const Ref<IWevoProcessor> processor = com::make<CWevoProcessor>();
    show("<head><meta charset=latin1><base href='" + folder / "C#  100%25 R&amp;D?/" +
         "'></head><script src='A b.js'></script>" + std::string(5'000'000, ' ') + "é");
    EXPECT_EQ(host->printed + text(), "é;é");
    EXPECT_EQ(processor->SetBaseDirFromHtml(browser.get()), S_OK);
    EXPECT_EQ(com::get(*processor, &IWevoProcessor::get_BaseDir), odd);

    show("none");
    EXPECT_EQ(processor->SetBaseDirFromHtml(browser.get()), E_ACCESSDENIED);
    EXPECT_EQ(com::get(*processor, &IWevoProcessor::get_BaseDir), "");
}

TEST_F(Pages, NothingReplacesAFormAndItStaysOffTheNetwork) {
    const TemporaryFolder folder;
    files::replace(folder / "other.htm", "other");
    const WebServer server("web");
    const std::string web = server.address();
    show("<base href='" + folder / "" + "'><a id=out href='" + web + "'></a><a id=within href='#end'></a><img src='" +
         web + "'><iframe src='" + web + "'></iframe><script>var mark = 'same'</script>");
    for (const char* attempt : {"out.click()", "location = 'other.htm'", "location = 'about:blank'",
                                "location.reload()", "open('other.htm')", "within.click()"}) {
        run(QString(attempt) + "; setTimeout(() => external.Print(mark + location.hash), 100)");
        EXPECT_EQ(host->awaitLines(1), attempt[0] == 'w' ? "same#end;" : "same;") << attempt;
    }
    EXPECT_TRUE(server.asked.isEmpty());
    run("external.Print([typeof RTCPeerConnection, typeof webkitRTCPeerConnection, typeof WebTransport])");
    EXPECT_EQ(host->awaitLines(1), "undefined,undefined,undefined;");
}

TEST_F(Pages, NeverWaitForAPipe) {
    const TemporaryFolder folder;
    ASSERT_EQ(mkfifo((folder / "pipe.png").c_str(), 0600), 0);
    show("<img src='file://" + folder / "pipe.png" + "' onerror='external.Print(\"no picture\")'>");
    EXPECT_EQ(host->awaitLines(1), "no picture;");
}

TEST_F(Pages, APageThatHangsOrHasDiedIsGivenUp) {
    show(scripted("external.Data = {}"));
    run("for (;;);");
    QElapsedTimer timer;
    timer.start();
    EXPECT_EQ(browser->FetchChanges(), S_FALSE);
    EXPECT_LT(timer.elapsed(), 4000);

    show("next");
    EXPECT_EQ(text(), "next");
    ASSERT_GT(page().renderProcessPid(), 0);
    kill(pid_t(page().renderProcessPid()), SIGKILL);
    EXPECT_EQ(browser->FetchChanges(), S_FALSE);
}

TEST_F(Pages, OneIsAskedWithinTheCallOfAnother) {
    const Ref<IWevoBrowser> other = com::make<CWevoBrowser>();
    other->ShowHtml(Bstr("other"));
    EXPECT_TRUE(eventually([&] { return com::get(*other, &IWevoBrowser::get_Text) == "other"; }));
    int answers = 0;
    host->act = [&](LONG) { return answers += other->FetchChanges() == S_OK; };
    show(scripted("for (let call = 0; call < 20; ++call) external.Act(call)"));
    EXPECT_EQ(answers, 20);
}

TEST_F(Pages, ACallSurvivesTheEndOfItsPageAndOfTheControl) {
    host->act = [&](LONG step) {
        if (step == 1) {
            EXPECT_EQ(browser->FetchChanges(), S_OK);
            browser->ShowHtml(Bstr(scripted("external.Act(2)")));
            eventually([&] { return !browser; });
        } else {
            completion = {};
            browser = nullptr;
        }
        QTest::qWait(20);
        return host->Print(Bstr(std::to_string(step)));
    };
    browser->ShowHtml(Bstr(scripted("external.Act(1); external.Print('late')")));
    EXPECT_EQ(host->awaitLines(2), "2;1;");
    EXPECT_EQ(site->Uninstall(), S_FALSE);
}

TEST_F(Pages, TheSiteDecidesOnMenuAndExternal) {
    show("<body oncontextmenu='external.Print(1)'><input style='width: 200px; height: 100px'>");
    site->EnableContextMenu(VARIANT_FALSE);
    clickUntil(Qt::RightButton, [&] { return host->printed.size() >= 4; });
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    site->EnableContextMenu(VARIANT_TRUE);
    clickUntil(Qt::RightButton, [] { return QApplication::activePopupWidget(); });
    if (QWidget* menu = QApplication::activePopupWidget()) menu->close();

    EXPECT_EQ(site->Uninstall(), S_OK);
    EXPECT_EQ(site->Uninstall(), S_FALSE);
    run("try { external.Print('late') } catch (error) { document.body.innerText = error.message }");
    EXPECT_TRUE(eventually([&] { return text() == "The page has been closed"; }));

    EXPECT_EQ(site->Install(host->face()), E_NOINTERFACE);
    site->SetExternal(nullptr);
    site->Install(browser.get());
    show(scripted("document.write(external === null)"));
    EXPECT_EQ(text(), "true");
}

TEST_F(Pages, WebPagesAreOnlyRead) {
    const TemporaryFolder folder;
    const WebServer spy("");
    files::replace(folder / "local.htm", "<img src='" + spy.address() + "'>secret");
    const WebServer server("shown<script>document.write('ran')</script><iframe src='file://" + folder / "local.htm" +
                           "'></iframe><iframe src='wevo://form" + folder / "local.htm" + "'></iframe>");
    EXPECT_EQ(browser->Navigate(Bstr("file://" + folder / "local.htm")), E_INVALIDARG);
    EXPECT_EQ(browser->Navigate(Bstr(server.address())), S_OK);
    ASSERT_TRUE(eventually([&] { return isComplete; }));
    EXPECT_EQ(QString::fromStdString(text()).trimmed(), "shown");
    EXPECT_TRUE(spy.asked.isEmpty());
}

namespace {

class Dialogs : public WithHost {
protected:
    void SetUp() override {
        dialog->put_External(host->face());
        host->act = [this](LONG code) { return dialog->EndDialog(code); };
    }
    void TearDown() override {
        dialog = nullptr;
        WithHost::TearDown();
    }
    LONG show(const std::string& html) {
        dialog->put_Html(Bstr(html));
        return com::get(*dialog, &IWevoDialog::DoModal);
    }

    Ref<IWevoDialog> dialog = com::make<CWevoCoDialog>();
    DialogAnswers user;
};

}

TEST_F(Dialogs, ThePageGivesTheSize) {
    const std::string html =
        "<div id=auto_size style='position:absolute; left:10px; top:10px; width:300px; height:200px'>";
    user.expect("HTML Dialog", [](QWidget& window) {
        EXPECT_TRUE(eventually([&] { return window.size() == QSize(320, 220); }));
        EXPECT_EQ(window.minimumSize(), window.maximumSize());
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        QTest::keyClick(window.focusWidget(), Qt::Key_Escape);
    });
    EXPECT_EQ(show(html), 2);

    dialog->put_Caption(Bstr("Other"));
    dialog->put_IsResizable(VARIANT_TRUE);
    dialog->put_IsScrollable(VARIANT_TRUE);
    user.expect("Other", [](QWidget& window) {
        EXPECT_TRUE(eventually([&] { return window.size() == QSize(335, 220); }));
        window.resize(400, 300);
        EXPECT_TRUE(eventually([&] { return window.findChild<QWebEngineView*>()->size() == QSize(400, 300); }));
        window.close();
    });
    EXPECT_EQ(show(html), 2);
}

TEST_F(Dialogs, EscapeClosesAnOpenListFirst) {
    user.expect("HTML Dialog", [](QWidget& window) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        const auto hasList = [] { return QApplication::activePopupWidget() != nullptr; };
        const auto press = [&](Qt::Key key) {
            const QWidget* list = QApplication::activePopupWidget();
            QTest::keyClick((list ? list : &window)->windowHandle(), key);
        };
        for (int round = 0; round < 2; ++round) {
            ASSERT_TRUE(eventually([&] { // a page takes no keys before it is painted
                press(Qt::Key_F4);
                QTest::qWait(100);
                return hasList();
            }));
            press(Qt::Key_Escape);
            ASSERT_TRUE(eventually([&] { return !hasList(); }));
            EXPECT_TRUE(window.isVisible());
        }
        press(Qt::Key_Escape);
    });
    EXPECT_EQ(show("<select autofocus><option>one<option>two</select>"), 2);
}

TEST_F(Dialogs, AFlowingPageIsMeasuredAtTheGivenWidth) {
    dialog->put_Width(400);
    user.expect("HTML Dialog", [](QWidget& window) {
        EXPECT_TRUE(eventually([&] { return window.height() == 66; }));
        EXPECT_EQ(window.width(), 400);
        window.close();
    });
    show("<div id=auto_size style='height: 50px'>");
}

TEST_F(Dialogs, ThePageEndsItEvenWhileItLoads) {
    EXPECT_EQ(dialog->EndDialog(1), S_FALSE);
    const Script caller(*host, "var d = {}; external.Data = d;");
    EXPECT_EQ(show(scripted("var d = external.Data; external.Act(5); d.second = external.Act(6);")), 5);
    EXPECT_EQ(caller("d.second"), "1");
    EXPECT_EQ(dialog->EndDialog(1), S_FALSE);
}

TEST_F(Dialogs, APageThatNeverCompletesIsShown) {
    user.expect("HTML Dialog", [](QWidget& window) {
        EXPECT_EQ(window.size(), QSize(512, 384));
        window.close();
    });
    EXPECT_EQ(show(scripted("for (;;);")), 2);
}

TEST_F(Dialogs, ADialogOpensFromADialog) {
    const Ref<IWevoDialog> inner = com::make<CWevoCoDialog>();
    inner->put_External(host->face());
    inner->put_Html(Bstr(scripted("onload = () => setTimeout(() => { external.Data.n *= 2; external.Act(-1); }, 50)")));
    host->act = [&](LONG code) {
        return code > 0 ? dialog->EndDialog(code)
               : code   ? inner->EndDialog(3)
                        : com::get(*inner, &IWevoDialog::DoModal);
    };
    EXPECT_EQ(show(scripted("var d = external.Data = {n: 20}; external.Act(external.Act(0) + d.n)")), 43);
}
