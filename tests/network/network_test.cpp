// Applications as users write them, and the samples that they copy, talk to this computer's TCP.

#include "simulator/network/network.h"
#include "testing/devices/application.h"
#include "testing/network/cable.h"
#include "testing/projects/guide_example.h"

#include <arpa/inet.h>
#include <deque>
#include <gmock/gmock.h>

namespace {

using testing::EndsWith;

// A socket of this computer. Whatever it waits for, it gives up after some seconds.
class Peer {
public:
    explicit Peer(int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) : descriptor_(descriptor) {
        timeval patience{.tv_sec = 10, .tv_usec = 0};
        for (int option : {SO_RCVTIMEO, SO_SNDTIMEO})
            setsockopt(descriptor_, SOL_SOCKET, option, &patience, sizeof patience);
    }
    ~Peer() { close(descriptor_); }
    Peer(const Peer&) = delete;

    bool connect(uint16_t port) { return at("10.0.0.1", port, ::connect); }
    bool listen(uint16_t port) { return at("10.0.0.2", port, ::bind) && !::listen(descriptor_, 8); }
    Peer accept() { return Peer(accept4(descriptor_, nullptr, nullptr, SOCK_CLOEXEC)); }
    void endSending() { shutdown(descriptor_, SHUT_WR); }
    void resetAtEnd() {
        const linger noTime{.l_onoff = 1, .l_linger = 0};
        setsockopt(descriptor_, SOL_SOCKET, SO_LINGER, &noTime, sizeof noTime);
    }
    void send(std::string_view text) { ::send(descriptor_, text.data(), text.size(), MSG_NOSIGNAL); }
    // So many bytes, or all up to the end.
    std::string receive(size_t size = 70000) {
        std::string text(size, '\0');
        text.resize(size_t(std::max<ssize_t>(0, recv(descriptor_, text.data(), size, MSG_WAITALL))));
        return text;
    }

private:
    bool at(const char* ip, uint16_t port, auto call) {
        sockaddr_in place{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {inet_addr(ip)}, .sin_zero = {}};
        return !call(descriptor_, reinterpret_cast<sockaddr*>(&place), sizeof place);
    }

    int descriptor_;
};

std::vector<uint8_t> imageForCable(const ProjectCopy& project) {
    project.change(project.mainSource(), "\"10.9.8.2\"", "\"10.0.0.1\"");
    if (files::readText(project.file()).find("debug=on") != std::string::npos) // it would wait for a debugger
        project.change(project.name() + ".kpr", "debug=on", "debug=off");
    process::Result result = make(project.file());
    if (result.exitCode) throw std::runtime_error(result.output);
    return files::read(project.image());
}

bool comesTrue(const std::function<bool()>& condition) {
    for (int attempt = 0; attempt < 2000 && !condition(); ++attempt)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return condition();
}

bool hasConnection(Device& device) {
    std::lock_guard lock(device.mutex);
    return std::ranges::any_of(device.part<Network>().table.sockets,
                               [](const Socket& socket) { return socket.state != SocketState::idle; });
}

// The device is ready for clients when its application has given the sockets their buffers.
void waitForStart(Device& device) {
    EXPECT_TRUE(comesTrue([&] {
        std::lock_guard lock(device.mutex);
        auto& buffers = device.part<BufferMemory>();
        return buffers.BufferCapacity(buffers.of(0, SocketBuffer::receive)) > 0;
    }));
}

// While it lives, the device repeats what has found no answer ten times as soon.
std::jthread hurry(Device& device) {
    return std::jthread([&device](std::stop_token stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1)))
            device.PostMessage(messageNetworkTimer);
    });
}

std::vector<uint8_t> client(bool connectsAgain) {
    ProjectCopy project("samples/echo");
    files::replace(project / "main.kbs", R"(
Sub on_sys_init()
    net.ip = "10.9.8.2"
    net.netmask = "255.255.255.0"
    sock.protocol = PROTOCOL_TCP
    sock.targetip = "10.0.0.2"
    sock.targetport = 7000
    sock.receivebuffer(1)
    sock.sendbuffer(1)
    sys.allocate()
    sock.connect()
End Sub

Sub on_sock_state(code As Byte, state As Byte)
    If state = SOCK_CONNECTED Then
        sock.write("hello")
        sock.send()
    End If
    If state = SOCK_CLOSED Then sock.connect()
End Sub
)");
    if (!connectsAgain) project.change("main.kbs", "Then sock.connect()", "Then sock.discard()");
    return imageForCable(project);
}

TEST(Network, ClientConnectsAtEveryStart) {
    withCable([image = client(false)] {
        Peer server;
        ASSERT_TRUE(server.listen(7000));
        std::deque<std::unique_ptr<Peer>> remembered; // the computer never hears of their end
        for (int start = 0; start < 6; ++start) {
            CableDevice device(image);
            auto haste = hurry(device);
            remembered.emplace_back(new Peer(server.accept()));
            ASSERT_EQ(remembered.back()->receive(5), "hello") << start;
        }
    });
}

TEST(Network, ClientConnectsAgainAndAgain) {
    withCable([image = client(true)] {
        Peer server;
        ASSERT_TRUE(server.listen(7000));
        CableDevice device(image);
        auto haste = hurry(device);
        for (int connection = 0; connection < 1000; ++connection)
            ASSERT_EQ(server.accept().receive(5), "hello") << connection;
    });
}

class WebProjects : public testing::TestWithParam<const char*> {};

std::string form(size_t size) {
    return "POST / HTTP/1.0\r\nContent-Length: " + std::to_string(size) + "\r\n\r\n" + std::string(size, 'x');
}

std::string fetch(const std::string& request) {
    Peer browser;
    EXPECT_TRUE(browser.connect(80));
    browser.send(request);
    return browser.receive();
}

TEST_P(WebProjects, AnswerLargeFormsAndOutliveAbandonedOnes) {
    withCable([image = imageForCable(ProjectCopy(GetParam()))] {
        CableDevice device(image);
        waitForStart(device);
        EXPECT_THAT(fetch(form(2000)), EndsWith("</html>\n"));
        std::deque<Peer> silent;
        for (int browser = 1; browser <= 20; ++browser) {
            ASSERT_TRUE(silent.emplace_back().connect(80)) << browser;
            silent.back().send(form(2000).substr(0, 1000));
            if (browser % 4) continue;
            ASSERT_TRUE(comesTrue([&] {
                device.PostMessage(messageHalfSecond); // its time goes a hundred times as fast
                return !hasConnection(device);
            }));
        }
        EXPECT_THAT(fetch(form(2000)), EndsWith("</html>\n"));
    });
}

TEST_P(WebProjects, DeliverLongGeneratedPagesWhole) {
    ProjectCopy project(GetParam());
    const std::string inBasic = R"(
Dim line As Word
For line = 1000 To 1027
    put(str(line) + repeat(251, "."))
Next line)";
    const std::string inC = R"(for (int line = 1000; line <= 1027; line++) put(str(line) + repeat(251, "."));)";
    project.change("index.html", "</body>", "<? " + (project.mainSource() == "main.kc" ? inC : inBasic) + " ?></body>");
    std::string lines;
    for (int line = 1000; line <= 1027; ++line)
        lines += std::to_string(line) + std::string(251, '.');
    withCable([&, image = imageForCable(project)] {
        CableDevice device(image);
        waitForStart(device);
        const std::string request = "GET / HTTP/1.0\r\n\r\n";
        {
            Peer leaving;
            ASSERT_TRUE(leaving.connect(80));
            leaving.send(request);
            leaving.receive(2000);
        }
        std::array<Peer, 3> browsers;
        for (Peer& browser : browsers) {
            ASSERT_TRUE(browser.connect(80));
            browser.send(request);
        }
        for (Peer& browser : browsers)
            EXPECT_THAT(browser.receive(), EndsWith(lines + "</body>\n</html>\n"));
        EXPECT_THAT(fetch(request), EndsWith(lines + "</body>\n</html>\n")); // its socket has served one before
    });
}

INSTANTIATE_TEST_SUITE_P(Network, WebProjects,
                         testing::Values("samples/page", "platforms/simulator/templates/Web page/src",
                                         "platforms/simulator/templates/Web page in C/src"),
                         [](auto& info) {
                             return info.index == 0 ? "sample" : info.index == 1 ? "template" : "templateInC";
                         });

TEST(Network, PageWithCRepeatsItsText) {
    ProjectCopy project("platforms/simulator/templates/Web page in C/src");
    files::replace(project / "index.html",
                   "<? int i; for (i = 1; i <= 3; i++) { ?><b><? sock.write(stri(i)); sock.send(); ?></b><? } ?>~");
    withCable([image = imageForCable(project)] {
        CableDevice device(image);
        waitForStart(device);
        EXPECT_THAT(fetch("GET / HTTP/1.0\r\n\r\n"), EndsWith("\r\n\r\n<b>1</b><b>2</b><b>3</b>&#126;"));
    });
}

TEST(Network, PageObeysEachQuery) {
    withCable([image = imageForCable(ProjectCopy("samples/page"))] {
        CableDevice device(image);
        waitForStart(device);
        fetch("GET /?lamps=G~ HTTP/1.0\r\n\r\n");
        EXPECT_TRUE(comesTrue([&] { return device.panel.greenLamp && !hasConnection(device); }));
        fetch("GET /?lamps=R~ HTTP/1.0\r\n\r\n");
        EXPECT_TRUE(comesTrue([&] { return device.panel.redLamp && !device.panel.greenLamp; }));
    });
}

TEST(Network, FormOfTheGuideWorksInTheTemplate) {
    ProjectCopy project("platforms/simulator/templates/Web page/src");
    const auto example = [](const char* marks) { return guideExample("pages", "Forms on web pages", marks); };
    files::replace(project / "form.kbh", example("basic form.kbh"));
    files::append(project / project.mainSource(), example("basic\n"));
    files::replace(project / "index.html", example("html"));
    withCable([image = imageForCable(project)] {
        CableDevice device(image);
        waitForStart(device);
        fetch("GET /?lamp=on HTTP/1.0\r\n\r\n");
        EXPECT_TRUE(comesTrue([&] { return device.panel.greenLamp.load(); }));
    });
}

TEST(Network, FilesAreServedWholeUpTo65535Bytes) {
    ProjectCopy project("platforms/simulator/templates/Web page/src");
    std::string text;
    for (int number = 0; text.size() < 65536; ++number)
        text += std::to_string(number) + " ";
    files::replace(project / "whole.txt", text.substr(0, 65535));
    files::replace(project / "long.txt", text.substr(0, 65536));
    files::append(project.file(), "\n[file3]\npath=whole.txt\ntype=text\n[file4]\npath=long.txt\ntype=text\n");
    withCable([&, image = imageForCable(project)] {
        CableDevice device(image);
        waitForStart(device);
        const std::string header = "HTTP/1.0 200 OK\r\nContent-type: text/plain\r\n\r\n";
        EXPECT_TRUE(fetch("GET /whole.txt HTTP/1.0\r\n\r\n") == header + text.substr(0, 65535));
        EXPECT_TRUE(fetch("GET /long.txt HTTP/1.0\r\n\r\n") == header + text.substr(0, 65534));
    });
}

TEST(Network, AdapterMayJoinSegments) {
    withCable([image = imageForCable(ProjectCopy("samples/echo"))] {
        joinSegments();
        CableDevice device(image);
        waitForStart(device);
        Peer client;
        ASSERT_TRUE(client.connect(7));
        std::string text;
        for (int i = 0; text.size() < 20000; ++i)
            text += std::to_string(i);
        const auto start = std::chrono::steady_clock::now();
        client.send(text);
        EXPECT_TRUE(client.receive(text.size()) == text);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    });
}

// Each port has a server of another manner. They remember what they have heard.
constexpr std::string_view servers = R"(
Const sockets = 9
Dim heard As String(250)

Sub on_sys_init()
    net.ip = "10.9.8.2"
    net.netmask = "255.255.255.0"
    Dim number As Byte
    For number = 0 To sockets - 1
        sock.number = number
        sock.protocol = PROTOCOL_TCP
        sock.listenports = str(7000 + number)
        sock.accept = ACCEPT_ANYBODY
        sock.timeout = 20
        sock.targetip = "10.0.0.2"
        sock.targetport = 7100
        sock.receivebuffer(2)
        sock.sendbuffer(2)
    Next number
    sys.allocate()
End Sub

Sub answer(text As String)
    heard = heard + text
    sock.write(text)
    sock.send()
End Sub

Sub line_by_line()
    answer(sock.read(instr(1, sock.peek(255), ";", 1)))
End Sub

Sub pause(time As Word)
    Dim start As Dword = sys.milliseconds
    While sys.milliseconds < start + time
        DoEvents
    Wend
End Sub

Sub in_pieces()
    Dim i As Byte
    For i = 1 To 9
        While sock.room < 100 And sock.state <> SOCK_CLOSED
            DoEvents
        Wend
        answer(str(i) + repeat(99, "."))
        heard = ""
    Next i
End Sub

Sub ask_another()
    Dim text As String = sock.read(255)
    sock.number = 8
    sock.connect()
    While sock.state <> SOCK_CONNECTED
        DoEvents
    Wend
    sock.write(text)
    sock.send()
    While sock.state <> SOCK_CLOSED
        DoEvents
    Wend
    text = sock.read(255)
    sock.number = 7
    sock.clearreceived()
    answer(text)
End Sub

Sub on_sock_data()
    Select Case sock.number
    Case 0
        answer(sock.read(sock.room))
    Case 1
        line_by_line()
    Case 2
        line_by_line()
        pause(50)
    Case 3
        sock.read(255)
        in_pieces()
    Case 4
        answer(sock.read(255))
        While sock.state <> SOCK_CLOSED
            DoEvents
        Wend
    Case 5
        line_by_line()
        While sock.received < 100 And sock.state <> SOCK_CLOSED
            DoEvents
        Wend
    Case 6
        line_by_line()
        sock.close()
    Case 7
        ask_another()
    End Select
End Sub

Sub on_sock_state(code As Byte, state As Byte)
    If state = SOCK_PEER_CLOSED And sock.number = 1 Then sock.close()
    If state <> SOCK_CLOSED Or sock.number = 8 Then Exit Sub
    sock.clearreceived()
    sock.clearsend()
End Sub
)";

// Whether a client still listens or has gone: what it has sent counts.
TEST(Network, ServersReadAndAnswerWhatClientsSendBeforeTheyEnd) {
    std::string nine;
    for (char digit = '1'; digit <= '9'; ++digit)
        nine += digit + std::string(99, '.');
    struct {
        const char* name;
        std::string sent, answer, heard;
    } cases[] = {
        {"echo", std::string(400, 'x'), std::string(400, 'x'), std::string(250, 'x')},
        {"lines", "one;two;three;rest", "one;two;three;", "one;two;three;"},
        {"lines with pauses", "one;two;three;", "one;two;three;", "one;two;three;"},
        {"in pieces", "?", nine, ""},
        {"waits for the end", "one", "one", "one"},
        {"waits for more or the end", "one;tw", "one;", "one;"},
        {"closes", "one;", "one;", "one;"},
        {"asks another server", "who?", "Anna", "Anna"},
    };
    ProjectCopy project("samples/echo");
    files::replace(project / "main.kbs", servers);
    withCable([&, image = imageForCable(project)] {
        const ProgramDatabase database(project.database());
        const uint32_t heard = database.variable("heard");
        Peer other;
        ASSERT_TRUE(other.listen(7100));
        std::jthread otherServer([&] {
            for (int clients = 0; clients < 2; ++clients) {
                Peer client = other.accept();
                if (client.receive(4) != "who?") continue;
                std::this_thread::sleep_for(std::chrono::milliseconds(800)); // a handler that only waits has 500
                client.send("Anna");
            }
        });
        CableDevice device(image);
        waitForStart(device);
        uint16_t port = 7000;
        for (auto& [name, sent, answer, expected] : cases) {
            for (bool listens : {true, false}) {
                std::unique_lock lock(device.mutex);
                device.memory.setString(heard, "");
                lock.unlock();
                {
                    Peer client;
                    ASSERT_TRUE(client.connect(port)) << name;
                    client.send(sent);
                    if (listens) {
                        client.endSending();
                        EXPECT_EQ(client.receive(), answer) << name;
                    }
                }
                EXPECT_TRUE(comesTrue([&] { return !hasConnection(device); })) << name;
                lock.lock();
                EXPECT_EQ(device.memory.string(heard), expected) << name << (listens ? "" : ", has gone");
            }
            ++port;
        }
    });
}

// Each port has a server that takes its time; the last one passes on what it hears.
constexpr std::string_view slowServers = R"(
Dim total As Dword
Dim wish As String

Sub on_sys_init()
    net.ip = "10.9.8.2"
    net.netmask = "255.255.255.0"
    Dim number As Byte
    For number = 0 To 7
        sock.number = number
        sock.protocol = PROTOCOL_TCP
        If number <> 6 Then
            sock.listenports = str(7000 + number)
            sock.accept = ACCEPT_ANYBODY
        End If
        If number = 3 Then sock.reaccept = 3
        sock.targetip = "10.0.0.2"
        sock.targetport = 7100
        sock.receivebuffer(4)
        sock.sendbuffer(4)
    Next number
    sys.allocate()
End Sub

Sub answer(text As String)
    sock.write(text)
    sock.send()
End Sub

Sub answer_later(text As String)
    Dim start As Dword = sys.milliseconds
    While sys.milliseconds - start < 100
        DoEvents
    Wend
    answer(text)
End Sub

Sub pass_on()
    sock.number = 6
    Dim room As Word = sock.room
    sock.number = 5
    Dim text As String = sock.read(room)
    sock.number = 6
    answer(text)
End Sub

Sub on_sock_data()
    Dim text As String
    Select Case sock.number
    Case 0, 3:
        text = sock.read(255)
        answer_later(text)
    Case 1:
        While True
            text = sock.read(255)
            If text <> "" Then answer_later(text)
            DoEvents
        Wend
    Case 2:
        answer(sock.read(255))
        While sock.state <> SOCK_CLOSED
            DoEvents
        Wend
    Case 4: total = total + len(sock.read(100))
    Case 5: pass_on()
    Case 7:
        wish = sock.read(255)
        sock.notify(0)
    End Select
End Sub

Sub on_sock_room()
    Dim text As String = wish
    Dim start As Dword = sys.milliseconds
    While sys.milliseconds - start < 100
        DoEvents
    Wend
    answer(text)
End Sub

Sub on_sock_state(code As Byte, state As Byte)
    If sock.number = 4 And state = SOCK_PEER_CLOSED Then answer(lstr(total))
    If sock.number = 5 Then
        sock.number = 6
        If state = SOCK_CONNECTED Then sock.connect()
        If state = SOCK_CLOSED Then sock.close()
    End If
    If state <> SOCK_CLOSED Or sock.number = 6 Then Exit Sub
    sock.clearreceived()
    sock.clearsend()
End Sub
)";

TEST(Network, SlowServersLoseNothingAndAnswerNobodyElse) {
    ProjectCopy project("samples/echo");
    files::replace(project / "main.kbs", slowServers);
    withCable([&, image = imageForCable(project)] {
        Peer target;
        ASSERT_TRUE(target.listen(7100));
        struct {
            const char* name;
            uint16_t port;
            bool stays = false; // until the next one has taken its place
        } cases[] = {{"answers later", 7000},
                     {"reads in a loop that never ends", 7001},
                     {"waits for the end", 7002},
                     {"hears whoever comes last", 7003, true},
                     {"answers when there is room", 7007}};
        for (auto& [name, port, stays] : cases) {
            CableDevice device(image);
            waitForStart(device);
            for (int round = 0; round < 3; ++round) {
                std::optional<Peer> last(std::in_place);
                ASSERT_TRUE(last->connect(port)) << name << round;
                last->send("last");
                if (round % 2) last->resetAtEnd();
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                if (!stays) last.reset();
                Peer next;
                ASSERT_TRUE(next.connect(port)) << name << round;
                next.send("next");
                if (round == 2) next.endSending();
                ASSERT_EQ(next.receive(4), "next") << name << round;
            }
        }

        std::string file;
        for (int i = 0; file.size() < 20000; ++i)
            file += std::to_string(i) + ",";
        CableDevice device(image);
        waitForStart(device);
        Peer counted;
        ASSERT_TRUE(counted.connect(7004));
        counted.send(file);
        counted.endSending();
        EXPECT_EQ(counted.receive(), std::to_string(file.size())); // its end is told behind all data
        {
            Peer client;
            ASSERT_TRUE(client.connect(7005));
            client.send(file);
        }
        Peer reader = target.accept();
        std::string text;
        for (std::string part; !(part = reader.receive(1000)).empty(); text += part)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        EXPECT_TRUE(text == file) << text.size();
    });
}

TEST(Network, EchoGivesEachClientItsOwnBytes) {
    withCable([image = imageForCable(ProjectCopy("samples/echo"))] {
        CableDevice device(image);
        waitForStart(device);
        // The first client reads all, or leaves early.
        for (size_t read : {20000, 100, 0}) {
            for (char letter : {'a', 'b'}) {
                ASSERT_TRUE(comesTrue([&] { return !hasConnection(device); })); // so both get the same socket
                Peer client;
                ASSERT_TRUE(client.connect(7));
                client.send(std::string(20000, letter));
                size_t size = letter == 'a' ? read : 20000;
                EXPECT_TRUE(client.receive(size) == std::string(size, letter)) << letter << " " << read;
            }
        }
    });
}

TEST(Network, EchoOutlivesClientsThatVanish) {
    withCable([image = imageForCable(ProjectCopy("samples/echo"))] {
        CableDevice device(image);
        waitForStart(device);
        std::array<Peer, 4> silent;
        for (Peer& client : silent)
            ASSERT_TRUE(client.connect(7));
        EXPECT_TRUE(comesTrue([&] {
            device.PostMessage(messageHalfSecond); // its time goes a hundred times as fast
            return !hasConnection(device);
        }));
        Peer client;
        ASSERT_TRUE(client.connect(7));
        client.send("hello");
        EXPECT_EQ(client.receive(5), "hello");
    });
}

}
