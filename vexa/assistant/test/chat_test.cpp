#include "testing/windows/web_engine.h"
#include "vexa/assistant/test/assisting.h"

#include <QClipboard>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTcpServer>
#include <QTcpSocket>

using namespace vexa;
using testing::ElementsAre;

namespace {

// The search service and the documentation site. It is silent about a path for which it has no page.
struct WebServer {
    WebServer() {
        server.listen(QHostAddress::LocalHost);
        address = text::format("http://127.0.0.1:%d", server.serverPort());
        QObject::connect(&server, &QTcpServer::newConnection, [this] {
            QTcpSocket* client = server.nextPendingConnection();
            QObject::connect(client, &QTcpSocket::readyRead, [this, client] { serve(*client); });
        });
        settings::Key web = settingsKey("Web");
        web.set("SearchService", address + "/v1");
        web.set("SearchKey", "K");
        web.set("SearchEngine", "C");
        web.set("Documentation", address);
    }

    void serve(QTcpSocket& client) {
        const std::string request = client.readAll().toStdString();
        if (!request.starts_with("GET ")) return;
        requests.push_back(text::split(request, ' ')[1]);
        const auto page = pages.find(text::split(requests.back(), '?')[0]);
        if (page == pages.end()) return;
        // Without its length, the answer's end may overtake it in a busy client, which then asks again.
        const std::string& answer = page->second;
        client.write(text::format("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nContent-Length: %d\r\n\r\n%s",
                                  answer.size(), answer)
                         .c_str());
    }

    std::map<std::string, std::string> pages;
    std::vector<std::string> requests;
    QTcpServer server;
    std::string address;
};

class Chat : public testing::Test {
protected:
    static QPlainTextEdit& box() { return widgetNamed<QPlainTextEdit>(assistant(), "Message"); }
    static void send(const QString& line) {
        box().setPlainText(line);
        QTest::keyClick(&box(), Qt::Key_Return);
    }
    static std::string ask(const QString& line) { return send(line), lastWord(); }
    static QString after(Qt::Key key) { return QTest::keyClick(&box(), key), box().toPlainText(); }

    AssistedIde ide{advanced};
    DialogAnswers dialogs;
};

}

TEST_F(Chat, CalculatesCopiesAndClears) {
    send("  ");
    box().setPlainText(" 0x123 to bin ");
    click(assistant(), "Send");
    EXPECT_EQ(box().toPlainText(), "");
    ASSERT_TRUE(eventually([] { return bubbles().back()->isVisible(); }));
    click(assistant(), "Copy value to clipboard");
    EXPECT_EQ(QApplication::clipboard()->text(), "0001 0010 0011");
    QTest::keyClick(&box(), Qt::Key_V, Qt::ControlModifier);
    QApplication::clipboard()->setMimeData(new QMimeData); // as when the program that it came from has ended
    QTest::keyClick(&box(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(box().toPlainText(), "0001 0010 0011");
    ide.run(Command::undo);
    EXPECT_EQ(box().toPlainText(), "");
    ask("a<b");
    EXPECT_THAT(messages(),
                ElementsAre("0x123 to bin", "Calculator: 0001 0010 0011", "a<b",
                            "VEXA: No search service is set up.\nPress F1 on a word in the editor to read about it, "
                            "or open Help > Manual."));
    EXPECT_EQ(ask("debug:x.htm"), "VEXA: Debug query failed");
    app().commands.run(Command::clearMessages, &assistant());
    EXPECT_THAT(messages(), ElementsAre());
}

TEST_F(Chat, EscapeEndsNoDebugSession) {
    bool isStopped = false;
    app().commands.on(Command::stop, [&] { isStopped = true; });
    QTest::keyClick(&box(), Qt::Key_Escape);
    EXPECT_FALSE(isStopped);
}

TEST_F(Chat, BreaksAWordThatIsWiderThanItsBubble) {
    send("x");
    lastWord();
    box().setPlainText(QString(2000, 'x'));
    QApplication::processEvents();
    EXPECT_FALSE(box().verticalScrollBar()->isVisible());
    send(QString(200, 'x'));
    EXPECT_GT(bubbles().at(2)->heightForWidth(250), 2 * bubbles().at(0)->heightForWidth(250));
}

TEST_F(Chat, RemembersTwentyLines) {
    for (int number = 0; number <= 20; ++number)
        send(QString("%1+0").arg(number));
    send("5+0");
    ide.restart();
    EXPECT_EQ(after(Qt::Key_Up), "5+0");
    EXPECT_EQ(after(Qt::Key_Up), "20+0");
    EXPECT_EQ(after(Qt::Key_Down), "5+0");
    EXPECT_EQ(after(Qt::Key_Down), "");
    for (int step = 0; step < 20; ++step)
        after(Qt::Key_Up);
    EXPECT_EQ(after(Qt::Key_Up), "1+0");
    QTest::keyClick(&box(), Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_EQ(box().toPlainText(), "1+0\n");
}

TEST_F(Chat, TakesDroppedText) {
    QMimeData dragged;
    dragged.setText("sock.read");
    QDragEnterEvent enter({9, 9}, Qt::CopyAction | Qt::MoveAction, &dragged, Qt::LeftButton, {});
    QDropEvent drop({9, 9}, Qt::CopyAction | Qt::MoveAction, &dragged, Qt::LeftButton, {});
    QApplication::sendEvent(box().viewport(), &enter);
    QApplication::sendEvent(box().viewport(), &drop);
    EXPECT_EQ(box().textCursor().selectedText(), "sock.read");
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

TEST_F(Chat, AsksTheSearchService) {
    WebServer web;
    web.pages["/v1"] = R"({"spelling":{"correctedQuery":"c++"}})";
    ask("a & b#");
    EXPECT_FALSE(settingsKey("Web").text("SearchKey"));

    web.pages["/v1"] = R"({"items":[{"title":"T&C","link":")" + web.address +
                       R"(/page?a\u003d1&b=2","htmlSnippet":"p <b>q</b> <i>r</i>\u003cbr\u003e s"}]})";
    followLink();
    EXPECT_EQ(lastWord(), "VEXA: T&C\np q r s");
    EXPECT_THAT(web.requests, ElementsAre("/v1?key=K&cx=C&num=5&q=a+%26+b%23", "/v1?key=K&cx=C&num=5&q=c%2B%2B"));

    dialogs.expect("T&C", [&](QWidget& dialog) {
        EXPECT_THROW(widgetNamed(dialog, "Copy and close"), std::runtime_error);
        EXPECT_TRUE(eventually([&] { return std::ranges::count(web.requests, "/page?a=1&b=2"); }));
        dialog.close();
    });
    followLink();
}

TEST_F(Chat, GoesOnAfterEveryFailure) {
    WebServer web;
    for (const std::string& reply : {std::string(R"({"items":[{"ti)"), std::string(100'000, '[')}) {
        web.pages["/v1"] = reply;
        EXPECT_EQ(ask("x"), "VEXA: Something is wrong with Kavor's reply.\nPlease try again later.");
    }
    web.pages["/v1"] = "{}" + std::string(5'000'000, ' ');
    EXPECT_EQ(ask("x"), "VEXA: Kavor is not answering.\nPlease try again later.");
    web.server.close();
    EXPECT_EQ(ask("x"), "VEXA: Kavor is not answering.\nPlease try again later.");
    EXPECT_EQ(ask("2+2"), "Calculator: 4");
}

TEST_F(Chat, IsBusyWhileASearchRunsOrMessagesWait) {
    send("x");
    assistant().queueMessage("queued");
    ASSERT_TRUE(eventually([] { return messages().size() == 2; }));
    EXPECT_FALSE(assistant().AnswerChatLine("1+1"));
    EXPECT_EQ(lastWord(), "VEXA: queued");

    WebServer silent;
    send("y");
    assistant().queueMessage("queued");
    ASSERT_TRUE(eventually([] { return messages().size() == 5; }));
    send("2+2");
    EXPECT_EQ(box().toPlainText(), "2+2");
    const QDeadlineTimer soon(std::chrono::seconds(4));
    ide.quit();
    EXPECT_FALSE(soon.hasExpired());
}

TEST_F(Chat, OpensOnlyWebPagesForLinksFromOutside) {
    WebServer web;
    web.pages["/v1"] = R"({"items":[{"title":"T","link":"file:///etc/passwd"}]})";
    ask("x");
    followLink();

    web.pages["/norik/sock.htm"] = R"(<a href="sock_ex.htm">Example</a>)";
    web.pages["/norik/sock_ex.htm"] = "<pre>sock.send</pre>";
    ask("debug:sock.htm");
    QApplication::clipboard()->clear();
    dialogs.expect("Code Sample", [&](QWidget& dialog) {
        EXPECT_TRUE(eventually([&] { return std::ranges::count(web.requests, "/favicon.ico"); }));
        click(dialog, "Copy and close");
    });
    followLink();
    EXPECT_EQ(QApplication::clipboard()->text().trimmed(), "sock.send");

    web.pages["/norik/forged.htm"] = R"(<a href="action:0" action_type="query" action_value="1+1">x</a>)";
    ask("debug:forged.htm");
    dialogs.expect("", [](QWidget& dialog) { dialog.close(); });
    followLink();
    EXPECT_EQ(lastWord(), "VEXA: x");
}

TEST_F(Chat, CountsWhatAHiddenPaneIsTold) {
    ide.run(Command::chatPane);
    app().updateChecked(false);
    app().updateChecked(true);
    assistant().AnswerChatLine("1+1");
    EXPECT_FALSE(isChatShown());
    EXPECT_EQ(app().frame().menus().chatBadge(), 2);

    app().updateChecked(true);
    EXPECT_EQ(lastWord(), "VEXA: A new version of VEXA is available!");
    bool isChecked = false;
    app().commands.on(Command::checkForUpdates, [&] { isChecked = true; });
    followLink();
    EXPECT_TRUE(eventually([&] { return isChecked; }));
}
