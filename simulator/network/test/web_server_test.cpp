#include "simulator/network/network.h"
#include "simulator/ports/buffers.h"
#include "testing/devices/test_device.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// An application with resource files, and browsers that are connected already.
class WebServerTest : public testing::Test {
protected:
    TestImage image{.code = {pcode::RET}};
    TestDevice device;
    Sockets& sockets = device.part<Network>().table.sockets;
    BufferMemory& buffers = device.part<BufferMemory>();
    std::function<void()> code = [] {}; // what the code of pages does, in a system call that no service has
    const uint16_t callCode = [this] {
        uint16_t number = 721;
        while (device.syscalls.has(number))
            --number;
        return number;
    }();

    // A marker whose code calls `code`, after so many doevents.
    std::string marker(int waits = 0) {
        std::vector<uint8_t> procedure{pcode::SYSCALL2, uint8_t(callCode), uint8_t(callCode >> 8), pcode::RET};
        while (waits--)
            procedure.insert(procedure.begin(), {pcode::SYSCALL, 135});
        return text::format("~%06x", image.add(procedure));
    }
    void start(uint16_t variablePages = 1) {
        device.startWith(image);
        device.syscalls.add(callCode, [this](Syscall&) { code(); });
        device.settle();
        for (uint8_t socket : {0, 1}) {
            device.call(204, socket);
            device.result<uint16_t>(89, uint16_t(2));
            device.result<uint16_t>(90, uint16_t(2));
            device.result<uint16_t>(93, variablePages);
        }
        device.call(82);
    }
    void connect(uint8_t number) {
        Socket& socket = sockets[number];
        socket.protocol = tcpSocket;
        socket.state = SocketState::established;
        socket.httpMode = socket.dataArmed = socket.variablesArmed = 1;
        socket.proxyOutput = 0;
        socket.finWasSent = false;
        socket.http = {};
        for (auto buffer : {SocketBuffer::receive, SocketBuffer::transmit, SocketBuffer::variables})
            buffers.BufferClear(buffers.of(number, buffer));
    }
    void send(std::string_view request, uint8_t socket = 0) {
        for (char c : request) {
            ASSERT_TRUE(buffers.append(buffers.of(socket, SocketBuffer::receive), {&c, 1}));
            device.settle();
        }
    }
    // What has been sent since the last time.
    std::string receive(uint8_t socket = 0) {
        std::string all, part;
        do {
            device.settle(1);
            part = buffers.take(buffers.of(socket, SocketBuffer::transmit), 1000);
            all += part;
        } while (!part.empty());
        return all;
    }
    std::string ask(std::string_view request) {
        connect(0);
        send(request);
        std::string response = receive();
        EXPECT_EQ(sockets[0].state, SocketState::finSent) << request;
        return response;
    }
    std::string get(std::string_view path, std::string_view header = {}) {
        return ask(text::format("GET %s HTTP/1.1\r\nHost: 10.0.0.1\r\n%s\r\n", path, header));
    }
    std::string variables() { return device.text(556, uint8_t(255)); }
    // For the code of a page.
    void write(std::string_view text) {
        device.call(239, device.stringVariable(text));
        device.call(240);
    }
    void goOn(const std::string& page, std::string_view where, bool last = false) {
        device.call(last ? 60 : 510, uint16_t(page.find(where)));
    }
};

TEST_F(WebServerTest, PathsNameFiles) {
    for (std::string name : {"index.html", "a b.htm", "style.css", "style.css.gz", "img/logo.png", "notes.txt.gz",
                             "data.html", "data.json", "feed.html", "old.htm", "old.htm.gz", "404.html"})
        image.files[name] = "<" + name + ">";
    start();
    device.variable(0x10000); // the last variables of a large application
    device.call(542, device.stringVariable("feed.xml,api,data.JSON,01234567890123456789cut off"));
    uint32_t list = device.stringVariable("", 50);
    device.call(541, list);
    EXPECT_EQ(device.memory.string(list), "feed.xml,api,data.JSON,01234567890123456");

    struct {
        const char *path, *file;
        bool compressed = false;
    } cases[] = {
        {"/", "index.html"},
        {"/x", "index.html"},
        {"/a%20b.htm", "a b.htm"},
        {"/%61%2", "404"},
        {"/INDEX.HTML?a=1", "index.html"},
        {"/style.css", "style.css.gz", true},
        {"/style.css.gz", "style.css.gz", true},
        {"/img/logo.png", "img/logo.png"},
        {"/notes.txt", "notes.txt.gz", true},
        {"/data.json", "data.html"},
        {"/feed.xml", "feed.html"},
        {"/old.htm.gz", "404.html"},
        {"/none.html", "404.html"},
        {"/none.txt", "404.html"},
        {"/none.js", "404"},
    };
    for (auto& [path, file, compressed] : cases) {
        std::string response = get(path);
        if (std::string(file) == "404") {
            EXPECT_EQ(response, "HTTP/1.0 404 Not found\r\n\r\n") << path;
            continue;
        }
        EXPECT_THAT(response, EndsWith(text::format("\r\n\r\n<%s>", file))) << path;
        EXPECT_EQ(response.find("\r\nContent-Encoding: gzip\r\n") != response.npos, compressed) << path;
    }
}

TEST_F(WebServerTest, HeadersTellTheTypeAndWhatHasChanged) {
    image.files = {{"a.html", "<a>"}, {"a.png", "<b>"}, {"a.bin", "<c>"}};
    start();
    const std::string picture = "HTTP/1.0 200 OK\r\nDate: Sat, 01-Jan-00 00:00:00\r\nContent-type: image/png\r\n"
                                "Last-modified: Sat, 26-Dec-26 10:00:00  GMT\r\n\r\n<b>";
    EXPECT_EQ(get("/a.html"), "HTTP/1.0 200 OK\r\nContent-type: text/html\r\n\r\n<a>");
    EXPECT_EQ(get("/a.png"), picture);
    EXPECT_EQ(get("/a.bin"), "HTTP/1.0 200 OK\r\nContent-type: application/octet-stream\r\n\r\n<c>");

    struct {
        const char* date;
        bool current;
    } cases[] = {
        {"Sat, 26-Dec-26 10:00:00  GMT", true},
        {"Sat, 26 Dec 2026 10:00:00 GMT", true},
        {"Sat, 26 DEC 2026 10:00:00 GMT", true},
        {"Fri, 01 Jan 2027 00:00:00 GMT", false}, // from another application
        {"Sat, 26 Dec 2026 09:59:59 GMT", false},
        {"Mon, 30 Nov 2026 10:00:00 GMT", false},
        {"Fri, 26-Dec-25 10:00:00 GMT", false},
        {"Sat Dec 26 10:00:00 2026", false},
        {"Sat, 27", false},
        {"", false},
    };
    for (auto& [date, current] : cases) {
        std::string header = text::format("If-Modified-Since: %s\r\n", date);
        EXPECT_EQ(get("/a.png", header), current ? "HTTP/1.0 304 Not modified\r\n\r\n" : picture) << date;
        EXPECT_THAT(get("/a.html", header), EndsWith("<a>")) << date;
    }
}

TEST_F(WebServerTest, VariablesReachTheApplication) {
    image.files["form.html"] = "done";
    start();
    struct {
        const char *request, *variables;
    } cases[] = {
        {"GET /form.html?a=1&b=%20 HTTP/1.0\r\n\r\n", "a=1&b=%20 HTTP/1.0"},
        {"POST /form.html HTTP/1.0\r\nContent-Length: 7\r\n\r\n\nx=1\r\n2", "\nx=1\r\n2"},
        {"POST /form.html HTTP/1.0\r\ncontent-length: 16777217\r\n\r\nx", "x"}, // counted in 24 bits
        {"POST /form.html HTTP/1.0\r\nX:short\r\nContent-Length: 0\r\n\r\n", ""},
        {"POST /form.html HTTP/1.0\r\nX:a-line-without-any-blank\r\n\r\n", ""},
    };
    for (auto& [request, expected] : cases) {
        EXPECT_THAT(ask(request), EndsWith("\r\n\r\ndone")) << request;
        EXPECT_EQ(variables(), expected);
        EXPECT_EQ(device.result<uint8_t>(465), request[0] == 'P');
    }

    connect(0);
    send("POST /form.html HTTP/1.0\r\nContent-Length: 5\r\n\r\nabcd");
    EXPECT_EQ(receive(), "");
    send("e");
    EXPECT_THAT(receive(), EndsWith("done"));
}

TEST_F(WebServerTest, LongBodiesWaitForTheApplication) {
    image.files["form.html"] = "done";
    start();
    connect(0);
    const std::string body(300, 'x');
    send("POST /form.html HTTP/1.0\r\nContent-Length: 300\r\n\r\n" + body);
    EXPECT_EQ(receive(), "");
    std::string read = variables();
    EXPECT_EQ(read.size(), 223);
    EXPECT_THAT(receive(), EndsWith("done"));
    EXPECT_EQ(read + variables(), body);
}

TEST_F(WebServerTest, BodiesThatNobodyWantsDontHoldUpTheResponse) {
    image.files["form.html"] = "done";
    start(0);
    EXPECT_THAT(ask("POST /form.html?a=1 HTTP/1.0\r\nContent-Length: 5\r\n\r\nabcde"), EndsWith("done"));
}

TEST_F(WebServerTest, CodeWritesIntoItsPage) {
    std::string start_ = marker(), again = marker(), end = marker();
    const std::string page = "<ul>" + start_ + "<li>" + again + "</ul>" + std::string(900, '.') + "!" + end;
    image.files["page.html"] = page;
    start();
    int step = 0;
    code = [&] {
        ++step;
        if (step == 1) return goOn(page, "<li>");
        write(std::to_string(step));
        if (step < 4) return goOn(page, "<li>");
        if (step == 4) return goOn(page, "</ul>");
        device.call(60, uint16_t(page.size()));
    };
    EXPECT_THAT(get("/page.html"), EndsWith("\r\n\r\n<ul><li>2<li>3<li>4</ul>" + std::string(900, '.') + "!5"));
}

TEST_F(WebServerTest, OnlyMarkersOfCodeRun) {
    const std::string real = marker();
    const std::string lookalikes = "~ ~~ ~00000 ~00000g ~-00001 ~ffffff ~+00000 ~" + std::string(600, '~') + "~00000";
    image.files = {{"a.js", lookalikes}, {"a.png", real}, {"b.js.gz", real}, {"c.json", real + "!"}};
    start();
    int runs = 0;
    code = [&] { ++runs; };
    EXPECT_THAT(get("/a.js"), EndsWith("\r\n\r\n" + lookalikes));
    EXPECT_THAT(get("/a.png"), EndsWith(real));
    EXPECT_THAT(get("/b.js"), EndsWith(real));
    EXPECT_EQ(runs, 0);
    EXPECT_THAT(get("/c.json"), EndsWith("\r\n\r\n!"));
    EXPECT_EQ(runs, 1);
}

// A browser that asks whether it has changed would keep the old value.
TEST_F(WebServerTest, FilesWithCodeAreMadeAnewForEachRequest) {
    const std::string value = marker();
    image.files = {{"a.json", "{" + value + "}"}, {"a.svg", std::string(3000, ' ') + value}, {"a.css", "{}"}};
    start();
    int runs = 0;
    code = [&] { write(std::to_string(++runs)); };
    const std::string current = "If-Modified-Since: Sat, 26 Dec 2026 10:00:00 GMT\r\n";
    EXPECT_EQ(get("/a.json"), "HTTP/1.0 200 OK\r\nContent-type: application/json\r\n\r\n{1}");
    EXPECT_THAT(get("/a.json", current), EndsWith("\r\n\r\n{2}"));
    EXPECT_THAT(get("/a.svg", current), EndsWith(" 3"));
    EXPECT_EQ(get("/a.css", current), "HTTP/1.0 304 Not modified\r\n\r\n");
}

// The variables in a page's code exist only once.
TEST_F(WebServerTest, PageServesOneBrowserAfterTheOther) {
    const std::string page = marker() + std::string(1000, '.') + marker();
    image.files = {{"page.html", page}, {"other.html", marker() + "!"}};
    start();
    std::string order;
    code = [&] { order += std::to_string(device.result<uint8_t>(203)); };
    connect(0);
    connect(1);
    send("GET /page.html\r\n\r\n", 0);
    send("GET /page.html\r\n\r\n", 1);
    EXPECT_EQ(order, "0");
    device.settle(5);
    EXPECT_EQ(order, "0");
    receive(0);
    EXPECT_THAT(receive(1), EndsWith("."));
    EXPECT_EQ(order, "0011");

    // Nor does a browser that has gone hold up the others.
    connect(0);
    connect(1);
    send("GET /page.html\r\n\r\n", 0);
    send("GET /page.html\r\n\r\n", 1);
    device.part<Network>().table.close(sockets[0], codeResetByPeer);
    receive(1);
    EXPECT_EQ(order, "0011011");
}

// Its code goes on to its next text, and until then nobody else may begin it.
TEST_F(WebServerTest, PageWaitsForTheCodeOfABrowserThatHasGone) {
    image.files = {{"page.html", marker(100)}, {"other.html", "!"}};
    start();
    int runs = 0;
    code = [&] { ++runs; };
    connect(0);
    buffers.append(buffers.of(0, SocketBuffer::receive), "GET /page.html\r\n\r\n");
    while (!sockets[0].pageWaits)
        device.pass() || device.machine.cycle();
    device.part<Network>().table.close(sockets[0], codeResetByPeer);
    connect(1);
    buffers.append(buffers.of(1, SocketBuffer::receive), "GET /page.html\r\n\r\n");
    for (int i = 0; i < 60; ++i)
        device.pass() || device.machine.cycle();
    EXPECT_FALSE(sockets[1].http.pageRuns);
    connect(0);
    for (int i = 0; i < 60; ++i)
        device.pass() || device.machine.cycle();
    EXPECT_FALSE(sockets[1].http.pageRuns);
    device.settle(5);
    EXPECT_EQ(runs, 2);
}

// It stands in a doevents for a plain socket.
TEST_F(WebServerTest, AnswersWhileTheHandlerForDataWaits) {
    std::vector<uint8_t> procedure;
    for (int waits = 0; waits < 100; ++waits)
        procedure.insert(procedure.end(), {pcode::SYSCALL, 135});
    procedure.push_back(pcode::RET);
    image.handlers[eventSocketData] = image.add(procedure);
    image.files = {{"page.html", "text"}};
    start();
    int turns = 0;
    auto& resumed = device.eventRules[eventSocketData].resumed;
    resumed = [&, count = resumed](const Event& event) {
        ++turns;
        count(event);
    };
    connect(0);
    sockets[0].httpMode = 0;
    buffers.append(buffers.of(0, SocketBuffer::receive), "x");
    while (!turns)
        device.pass() || device.machine.cycle();
    connect(1);
    buffers.append(buffers.of(1, SocketBuffer::receive), "GET /page.html\r\n\r\n");
    while (!buffers.BufferLength(buffers.of(1, SocketBuffer::transmit)))
        device.pass() || device.machine.cycle();
    EXPECT_LT(turns, 100);
}

TEST_F(WebServerTest, CodeOfAnEndedConnectionWritesNowhere) {
    image.files = {{"slow.html", marker(3)}, {"fast.html", "fast"}};
    start();
    code = [&] {
        int writes = 0;
        while (device.result<uint32_t>(235) >= 4 && writes < 200) { // as long as there is room
            write("slow");
            ++writes;
        }
        EXPECT_LT(writes, 200);
    };
    connect(0);
    buffers.append(buffers.of(0, SocketBuffer::receive), "GET /slow.html\r\n\r\n");
    while (!sockets[0].pageWaits)
        device.pass() || device.machine.cycle();
    connect(0);
    buffers.append(buffers.of(0, SocketBuffer::receive), "GET /fast.html\r\n\r\n");
    EXPECT_EQ(receive(), "HTTP/1.0 200 OK\r\nContent-type: text/html\r\n\r\nfast");
    EXPECT_FALSE(sockets[0].pageWaits);
}

// The socket was a plain one before, and somebody waited for room there.
TEST_F(WebServerTest, CodeWritesForWhoeverAsksNow) {
    image.files = {{"page.html", marker()}};
    start();
    code = [&] { write("text"); };
    Endings& endings = device.part<Network>().table.endings;
    endings.roomWanted(sockets[0]);
    endings.begin(sockets[0]);
    EXPECT_THAT(get("/page.html"), EndsWith("\r\n\r\ntext"));
}

TEST_F(WebServerTest, ProxyKeepsItsConnection) {
    image.files = {{"a.html", "first"}, {"b.html", "second"}};
    start();
    connect(0);
    sockets[0].proxyOutput = 1;
    const std::string end("<kavor_relaywharf_http_proxy_end_of_output>\0", 44);
    send("GET /a.html?x HTTP/1.0\r\n\r\nGET /b.html HTTP/1.0\r\n\r\n"); // the next one comes early
    EXPECT_EQ(receive(), "HTTP/1.0 200 OK\r\nContent-type: text/html\r\n\r\nfirst" + end +
                             "HTTP/1.0 200 OK\r\nContent-type: text/html\r\n\r\nsecond" + end);
    EXPECT_TRUE(sockets[0].isEstablished());
    EXPECT_EQ(variables(), "");
}

}
