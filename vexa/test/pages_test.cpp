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

class Pages : public Story {
protected:
    void SetUp() override {
        if (geteuid() != 0 || !isInOwnNetwork) GTEST_SKIP() << "needs the right to make the virtual cable";
    }
    // The next story finds a network without the cable.
    void TearDown() override {
        if (!IsSkipped()) enterOwnNetwork();
    }
};

}

TEST_F(Pages, ARequestStopsInThePageAndItsAnswerHasTheChangedValue) {
    open({{"index.html", page}, {"main.kbs", server}});
    pressOnLine(5, "F9");
    press("F7");
    ASSERT_TRUE(Ide::waitFor(State::built)) << output();
    simulator.launch({"--network", app().project->imagePath()});
    dialogs.expect("Device Explorer", selectFirstDevice);
    Ide::run(Command::selectTarget);
    press("F5");
    ASSERT_TRUE(awaitOutput("listening")) << output();

    QTcpSocket browser;
    browser.setProxy(QNetworkProxy::NoProxy);
    browser.connectToHost("10.9.8.2", 80);
    browser.write("GET /index.html HTTP/1.1\r\n\r\n");
    ASSERT_EQ(lineOfNextStop(), 5) << output();
    EXPECT_THAT(breakpoints.rows(), ElementsAre("index.html (5) yellow"));
    watch("visits");
    EXPECT_EQ(watches.value("visits"), "1 (&h0001)");
    EXPECT_EQ(lineAfter(Command::stepOver), 6);
    EXPECT_THAT(locals.rows(), ElementsAre("number|BASIC|word|1000 (&h03e8) red"));
    modify(dialogs, locals, "number", "4242");

    press("F5");
    QByteArray answer;
    EXPECT_TRUE(eventually([&] { return (answer += browser.readAll()).contains("</p>"); }));
    EXPECT_THAT(answer.toStdString(), AllOf(HasSubstr(" 200 "), HasSubstr("<p>Visit 4242.</p>")));
    EXPECT_THAT(ide.user.heard, IsEmpty());
}
