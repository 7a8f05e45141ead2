// A browser asks the device for a page, and the debugger stops in the page's code.

#include "vexa/test/story.h"

#include <QNetworkProxy>
#include <QTcpSocket>

using namespace vexa;
using namespace testing;

namespace {

constexpr const char* server = R"(Public Dim visits As Word
Sub on_sys_init()
    net.ip = "10.9.8.2"
    net.netmask = "255.255.255.0"
    sock.protocol = PROTOCOL_TCP
    sock.httpports = "80"
    sock.accept = ACCEPT_ANYBODY
    sock.receivebuffer(2)
    sock.sendbuffer(4)
    sock.variablesbuffer(1)
    sys.allocate()
    sys.debugprint("listening")
End Sub
)";

constexpr const char* page = R"(<p>Visit <?
Declare visits As Word
Dim number As Word
visits = visits + 1
number = visits * 1000
sock.write(str(number))
sock.send()
?>.</p>
)";

// Each page has its own copy of the three procedures that all share.
constexpr const char* shared = R"(Declare Sub put(text As String)
Public Sub menu()
    put("menu ")
End Sub
Public Sub header()
    put("header ")
End Sub
Public Sub put(text As String)
    sock.write(text)
    sock.send()
    DoEvents
End Sub
)";
constexpr const char* sharingPage = R"(<?
Declare visits As Word
Declare Sub menu()
Declare Sub header()
Include "part.kbh"
header()
menu()
?>end
)";

std::string nameOf(int page) { return "p" + std::to_string(page) + ".html"; }

Demo::Sources siteOf(int pages) {
    Demo::Sources sources{{"shared.kbs", shared}, {"part.kbh", "visits = 0\n"}, {"main.kbs", server}};
    for (int page = 0; page < pages; ++page)
        sources.emplace_back(nameOf(page), sharingPage);
    return sources;
}

class Pages : public Story {
protected:
    void SetUp() override {
        if (geteuid() != 0 || !isInOwnNetwork) GTEST_SKIP() << "needs the right to make the virtual cable";
    }
    // Opens the project on a device with a cable, and runs it.
    void serve(const Sources& sources) {
        open(sources);
        press("F7");
        ASSERT_TRUE(Ide::waitFor(State::built)) << output();
        simulator.launch({"--network", app().project->imagePath()});
        dialogs.expect("Device Explorer", selectFirstDevice);
        Ide::run(Command::selectTarget);
        press("F5");
        ASSERT_TRUE(awaitOutput("listening")) << output();
    }
    struct Browser : QTcpSocket {
        explicit Browser(const std::string& page) {
            setProxy(QNetworkProxy::NoProxy);
            connectToHost("10.9.8.2", 80);
            write(("GET /" + page + " HTTP/1.1\r\n\r\n").c_str());
        }
        bool awaitEnd(const char* end) {
            return eventually([&] { return (answer += readAll()).contains(end); });
        }
        QByteArray answer;
    };
    // The program goes on until somebody asks for the page.
    static int lineInPage(const std::string& page, Command command) {
        if (!Ide::run(command) || !Ide::waitFor(State::running)) return -1;
        const Browser browser(page);
        return lineOfNextStop();
    }
    // The next story finds a network without the cable.
    void TearDown() override {
        if (!IsSkipped()) enterOwnNetwork();
    }
};

}

TEST_F(Pages, ARequestStopsInThePageAndItsAnswerHasTheChangedValue) {
    serve({{"index.html", page}, {"main.kbs", server}});
    pressOnLine(5, "F9");
    Browser browser("index.html");
    ASSERT_EQ(lineOfNextStop(), 5) << output();
    EXPECT_THAT(breakpoints.rows(), ElementsAre("index.html (5) yellow"));
    watch("visits");
    EXPECT_EQ(watches.value("visits"), "1 (&h0001)");
    EXPECT_EQ(lineAfter(Command::stepOver), 6);
    EXPECT_THAT(locals.rows(), ElementsAre("number|BASIC|word|1000 (&h03e8) red"));
    modify(dialogs, locals, "number", "4242");

    press("F5");
    EXPECT_TRUE(browser.awaitEnd("</p>"));
    EXPECT_THAT(browser.answer.toStdString(), AllOf(HasSubstr(" 200 "), HasSubstr("<p>Visit 4242.</p>")));
    EXPECT_THAT(ide.user.heard, IsEmpty());
}

TEST_F(Pages, WhatTenPagesShareStopsInEveryOne) {
    serve(siteOf(10));
    toggleBreakpoint("shared.kbs", 3);
    toggleBreakpoint("shared.kbs", 6);
    toggleBreakpoint("part.kbh", 1);
    for (int page = 0; page < 10; ++page) {
        Browser browser(nameOf(page));
        ASSERT_EQ(lineOfNextStop(), 1) << page << output();
        ASSERT_EQ(lineAfter(Command::run), 6) << page;
        ASSERT_EQ(lineAfter(Command::run), 3) << page;
        Ide::run(Command::run);
        EXPECT_TRUE(browser.awaitEnd("end")) << page;
    }

    // The first waits while the second runs.
    Browser first(nameOf(2)), second(nameOf(7));
    std::vector<int> stops{lineOfNextStop()};
    while (stops.size() < 6)
        stops.push_back(lineAfter(Command::run));
    EXPECT_THAT(stops, UnorderedElementsAre(1, 1, 3, 3, 6, 6));
    Ide::run(Command::run);
    EXPECT_TRUE(first.awaitEnd("end") && second.awaitEnd("end"));
    EXPECT_THAT(output(), Not(HasSubstr("no room")));
}

TEST_F(Pages, WithTwentyPagesTheBreakpointInThePageItselfHolds) {
    serve(siteOf(20));
    for (const int line : {3, 6})
        toggleBreakpoint("shared.kbs", line);
    EXPECT_TRUE(awaitOutput("no room"));
    for (const int page : {19, 4, 18}) {
        toggleBreakpoint(nameOf(page), 6);
        Browser browser(nameOf(page));
        ASSERT_EQ(lineOfNextStop(), 6) << page;
        EXPECT_EQ(app().project->FindItem(nameOf(page)),
                  app().project->FindItem(app().executionPoint.place()->line->path));
        EXPECT_EQ(lineAfter(Command::run), 6) << page;
        EXPECT_EQ(lineAfter(Command::run), 3) << page;
        Ide::run(Command::run);
        EXPECT_TRUE(browser.awaitEnd("end")) << page;
    }
}

TEST_F(Pages, WhereAPageBeginsTheProgramStandsOnlyForItsUser) {
    Sources sources = siteOf(12);
    for (auto& [name, text] : sources)
        if (name == "part.kbh") text = "menu()\n";
    serve(sources);
    ASSERT_TRUE(Browser(nameOf(0)).awaitEnd("end")); // on_sys_init has ended: the program can be paused between events
    for (const int line : {3, 6})
        toggleBreakpoint("shared.kbs", line);

    Ide::run(Command::pause);
    ASSERT_TRUE(Ide::waitFor(State::paused));
    ASSERT_TRUE(app().documents.OpenDocumentByPath("part.kbh"));
    EXPECT_EQ(lineInPage(nameOf(0), Command::runToCursor), 1);
    while (shownLine() != 8)
        ASSERT_NE(lineAfter(Command::stepOver), -1);
    EXPECT_EQ(lineInPage(nameOf(7), Command::stepOver), 1);
    Ide::run(Command::run);

    // The device may still have the breakpoints from before.
    for (int page = 0; page < 100; ++page) {
        Browser browser(nameOf(page % 12));
        EXPECT_TRUE(eventually([&, turns = 0]() mutable {
            if (++turns % 3 == 0) toggleBreakpoint("shared.kbs", turns % 2 ? 3 : 6);
            if (app().session.state() == State::stopped) {
                EXPECT_THAT(shownLine(), AnyOf(3, 6));
                Ide::run(Command::run);
            }
            return (browser.answer += browser.readAll()).contains("end");
        }));
    }
}
