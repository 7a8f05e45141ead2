// TCP, segment by segment.

#include "simulator/network/test/test_network.h"

#include <numeric>

namespace {

using packets::TcpHeader;
using Codes = std::vector<int>;

const std::string mss500("\x02\x04\x01\xF4", 4);

class TcpTest : public NetworkTest {
protected:
    static constexpr uint16_t port = 5000, devicePort = 80;
    static constexpr uint32_t start = 0xFFFFFF00; // the host's numbers soon begin again at 0

    // Connects the host to socket 0.
    void connect(uint16_t pages = 8, std::string_view options = mss500) {
        listen(0, tcpSocket, "80", pages);
        handshake(options);
        EXPECT_EQ(codes(), (Codes{0x40, 0x80}));
    }
    void handshake(std::string_view options = mss500) {
        own = start;
        send(syn, "", options);
        Frame answer = receive();
        EXPECT_EQ(answer.tcp.flags, syn | ack);
        EXPECT_EQ(answer.tcp.acknowledgement, start + 1);
        known = answer.tcp.sequence + 1;
        own = start + 1;
        send(ack);
        expectNothing();
    }
    // A segment at the host's present position, which stays.
    void send(uint8_t flags, std::string_view data = {}, std::string_view options = {}) {
        sendTcp({.from = port,
                 .to = devicePort,
                 .sequence = own,
                 .acknowledgement = flags & ack ? known : 0,
                 .flags = flags,
                 .window = window},
                data, options);
        frames.push_back(lastFrame);
        expectWhole();
    }
    // While a handler runs: the main loop finds these frames.
    void arrive(const std::vector<std::vector<uint8_t>>& again) {
        for (const auto& frame : again)
            device.testHost().network.arriving.push_back({frame, {}});
        while (device.pass()) {
        }
    }
    void expectSegment(uint8_t flags, uint32_t sequence, std::string_view data = {}) {
        Frame frame = receive();
        EXPECT_EQ(frame.tcp.flags, flags);
        EXPECT_EQ(frame.tcp.sequence, sequence);
        EXPECT_EQ(frame.data, data);
        EXPECT_EQ(frame.tcp.acknowledgement, own);
        expectWhole();
    }
    // All that the device has sent, with its end as the last of it.
    std::string answerUpToTheEnd() {
        std::string answer;
        bool hasEnded = false;
        while (auto frame = next()) {
            EXPECT_FALSE(hasEnded);
            answer += frame->data;
            hasEnded = frame->tcp.flags & fin;
        }
        EXPECT_TRUE(hasEnded);
        return answer;
    }
    // Lets socket 0 call the host.
    void aimAtHost(uint16_t localPort = 0) {
        listen(0, tcpSocket, "");
        setText(213, "10.0.0.2");
        set(215, port);
        set(191, localPort);
    }
    // Tells the device where the host is; its SYN follows.
    TcpHeader answerArp() {
        EXPECT_EQ(receive().arp.targetIp, hostIp);
        sendFrame(packets::typeArp,
                  bytes(packets::ArpPacket{
                      .operation = packets::ArpPacket::reply, .senderMac = hostMac, .senderIp = hostIp}));
        return receive().tcp;
    }
    void answer(const TcpHeader& call, uint8_t flags) {
        sendTcp({.from = port,
                 .to = call.from,
                 .sequence = start,
                 .acknowledgement = call.sequence + 1,
                 .flags = flags,
                 .window = window});
    }
    // Bytes in flight are those that have been read but not released.
    void expectWhole() {
        const Socket& socket = sockets[0];
        uint32_t control = socket.state == SocketState::synSent || socket.state == SocketState::synReceived ||
                           (socket.finWasSent && socket.sendNext == socket.finSequence + 1 &&
                            socket.sendUnacknowledged != socket.sendNext);
        auto buffer = socket.inbandCommands ? SocketBuffer::combined : SocketBuffer::transmit;
        if (!socket.inUse()) return;
        EXPECT_EQ(socket.sendNext - socket.sendUnacknowledged,
                  buffers.BufferPendingRead(buffers.of(0, buffer)) + control);
    }

    uint32_t own = start; // the host's next number
    uint32_t known = 0;   // the device's next number, as far as the host knows
    uint16_t window = 4000;
    std::vector<std::vector<uint8_t>> frames; // all that the host has sent
};

TEST_F(TcpTest, DataGoesBothWays) {
    connect();
    send(ack | psh, "hello");
    own += 5;
    expectSegment(ack, known);
    EXPECT_EQ(read(0), "hello");

    std::string text(1200, '\0');
    std::iota(text.begin(), text.end(), 'a');
    write(0, text);
    device.settle();
    expectSegment(ack | psh, known, text.substr(0, 500));
    expectSegment(ack | psh, known + 500, text.substr(500, 500));
    expectSegment(ack | psh, known + 1000, text.substr(1000));
    known += 700;
    send(ack);
    EXPECT_EQ(buffers.BufferLength(buffers.of(0, SocketBuffer::transmit)), 500);
    known += 500;
    send(ack);
    EXPECT_EQ(buffers.BufferLength(buffers.of(0, SocketBuffer::transmit)), 0);
    pass(500);
    expectNothing();
}

TEST_F(TcpTest, OptionsOfASynLimitSegments) {
    struct {
        std::string options;
        size_t size;
    } cases[] = {
        {"", 255},
        {mss500, 500},
        {std::string("\1\1\1\1", 4) + mss500, 500},
        {std::string("\3\3\7\1", 4) + mss500, 500},
        {std::string("\0\0\0\0", 4) + mss500, 255}, // ended
        {std::string("\3\0\1\1", 4) + mss500, 255}, // no length
        {std::string("\3\1\1\1", 4) + mss500, 255},
        {std::string("\3\x20\1\1", 4) + mss500, 255}, // beyond the end
        {std::string("\1\1\2\4", 4), 255},
    };
    for (auto& [options, size] : cases) {
        connect(8, options);
        write(0, std::string(600, 'x'));
        device.settle();
        EXPECT_EQ(receive().data.size(), size) << testing::PrintToString(options);
        command(0, 229);
        device.testHost().network.sent.clear();
        command(0, 237);
        codes();
    }
}

TEST_F(TcpTest, RepeatsEverythingFromTheFirstLostByteOn) {
    connect();
    std::string text = std::string(500, 'a') + std::string(500, 'b') + std::string(200, 'c');
    write(0, text);
    device.settle();
    for (int i = 0; i < 3; ++i)
        receive();
    uint32_t first = known;
    known = first + 500; // the second segment is lost
    send(ack);
    expectNothing();
    pass(200);
    expectSegment(ack | psh, first + 500, text.substr(500, 500));
    expectSegment(ack | psh, first + 1000, text.substr(1000));
    known = first + 1200;
    send(ack);
    pass(500);
    expectNothing();
}

// An acknowledgement that was only late, after the device has begun to send again.
TEST_F(TcpTest, LateAcknowledgementsSpareRepetitions) {
    connect();
    write(0, std::string(1400, 'x'));
    device.settle();
    uint32_t first = known;
    device.testHost().network.sent.clear();
    window = 0;
    known = first + 100;
    send(ack); // and now the device sends one segment at most
    pass(200);
    device.testHost().network.sent.clear();
    window = 4000;
    known = first + 1400;
    send(ack);
    expectNothing();
    EXPECT_EQ(buffers.BufferLength(buffers.of(0, SocketBuffer::transmit)), 0);
}

TEST_F(TcpTest, TakesOnlyDataThatFollows) {
    connect();
    own += 3;
    send(ack | psh, "later");
    own -= 3;
    expectSegment(ack, known); // for what is missing
    send(ack | psh, "abc");
    own += 3;
    expectSegment(ack, known);
    own -= 1;
    send(ack | psh, "c, then");
    own += 7;
    expectSegment(ack, known);
    EXPECT_EQ(read(0), "abc, then");
}

// Otherwise the host would neither take the answers for a sign of loss nor ever get to the end of what is missing.
TEST_F(TcpTest, OffersNoMoreRoomWhileDataIsMissing) {
    connect();
    set(245, uint8_t(0)); // no events
    window = 0;
    send(ack | psh, "abc");
    own += 3;
    uint16_t room = receive().tcp.window;
    read(0);
    write(0, "answer");
    window = 4000;
    own += 3;
    for (std::string_view data : {"", "answer"}) {
        if (data.empty()) send(ack | psh, "later");
        Frame frame = receive();
        EXPECT_EQ(frame.data, data);
        EXPECT_EQ(frame.tcp.acknowledgement, own - 3);
        EXPECT_EQ(frame.tcp.window, room);
    }
    known += 6;
    own -= 3;
    send(ack | psh, "def");
    own += 3;
    EXPECT_EQ(receive().tcp.window, room - 3);
    read(0);
    device.settle();
    expectNothing();
    send(ack | psh, "later");
    EXPECT_EQ(receive().tcp.window, room - 2); // 3 bytes of "abc" have gone, 5 have come
}

// An adapter joins what arrives in a row, and has checked it.
TEST_F(TcpTest, TakesAllOfAJoinedSegmentThatFits) {
    connect(16);
    adapterChecks = true;
    send(ack | psh, std::string(3000, 'x'));
    own += 3000;
    expectSegment(ack, known);
    for (int i = 0; i < 12; ++i)
        read(0);
    send(ack | psh, std::string(6000, 'y'));
    Frame answer = receive();
    EXPECT_EQ(answer.tcp.acknowledgement, own + 16 * 256 - 33);
    EXPECT_EQ(answer.tcp.window, 0);
}

TEST_F(TcpTest, EndWaitsForAHandlerWithDataToRead) {
    device.image.handlers[eventSocketData] = device.image.handlers[eventSocketRoom] = {.present = true};
    struct {
        const char* name;
        std::string_view sent;
        std::function<void()> handler;
        std::string answer;
        size_t left;
    } cases[] = {
        {"line by line", "onetwotri", [&] { write(0, read(0, 3)); }, "onetwotri", 0},
        {"nothing to read", "", [&] { write(0, "?"); }, "", 0},
        {"half a line", "onetw",
         [&] {
             if (buffers.BufferLength(buffers.of(0, SocketBuffer::receive)) >= 3) write(0, read(0, 3));
         },
         "one", 2},
        {"closes", "one",
         [&] {
             write(0, read(0, 3));
             device.call(227);
         },
         "one", 0},
        {"slowly, letter by letter", "0123456789",
         [&, turns = 0]() mutable {
             if (++turns % 8 == 0) read(0, 1);
         },
         "", 0},
        {"more when there is room", "one",
         [&] {
             read(0, 3);
             set(243, uint16_t(0));
         },
         "123", 0},
    };
    for (auto& test : cases) {
        connect();
        handlers[eventSocketData] = [&](const Event&) { test.handler(); };
        int parts = 0;
        handlers[eventSocketRoom] = [&](const Event&) {
            arrive({}); // it waits in a doevents
            write(0, std::to_string(++parts));
            if (parts < 3) set(243, uint16_t(0));
        };
        send(ack | psh | fin, test.sent);
        own += uint32_t(test.sent.size()) + 1;
        std::string answer;
        bool hasEnded = false;
        for (int i = 0; i < 100 && !hasEnded; ++i) {
            pass(1);
            while (auto frame = next()) {
                EXPECT_FALSE(hasEnded) << test.name;
                answer += frame->data;
                known = frame->tcp.sequence + uint32_t(frame->data.size());
                hasEnded = frame->tcp.flags & fin;
            }
            known += hasEnded;
            send(ack);
        }
        EXPECT_TRUE(hasEnded) << test.name;
        EXPECT_EQ(answer, test.answer) << test.name;
        EXPECT_EQ(codes(), (Codes{0xA0, 0x01})) << test.name;
        EXPECT_EQ(buffers.BufferLength(buffers.of(0, SocketBuffer::receive)), test.left) << test.name;
        device.call(236);
    }
}

TEST_F(TcpTest, CommandOfWhoLeavesAtOnceIsObeyed) {
    device.image.handlers[eventSocketCommand] = {.present = true};
    listen(0, tcpSocket, "80");
    givePages(0, {1, 1, 1, 1, 0, 1});
    set(39, uint8_t(1));
    handshake();
    int calls = 0;
    handlers[eventSocketCommand] = [&](const Event&) {
        if (++calls < 3) return; // something else comes first
        const std::string command = device.text(50);
        arrive({});
        setText(51, "done: " + command);
    };
    send(ack | psh | fin, "\xFF\1go\r");
    own += 6;
    pass(5);
    EXPECT_EQ(answerUpToTheEnd(), "done: go\r");
}

// The application asks for data itself, or another socket sends it on.
TEST_F(TcpTest, EndWaitsForNobodyWhereNoHandlerReads) {
    device.image.handlers[eventSocketData] = {.present = true};
    givePages(1, {1, 1});
    for (bool isRedirected : {false, true}) {
        connect();
        set(245, uint8_t(isRedirected));
        device.result<uint8_t>(81, uint8_t(isRedirected ? 7 : 0));
        send(ack | psh | fin, "x");
        EXPECT_EQ(codes(), Codes{0xA0}) << isRedirected;
        command(0, 228);
        device.call(236);
        device.testHost().network.sent.clear();
        codes();
    }
}

TEST_F(TcpTest, EndWaitsForTheHandlerThatIsToldOfIt) {
    device.image.handlers[eventSocketState] = {.present = true};
    connect();
    handlers[eventSocketState] = [&](const Event& event) {
        if (event.parameters[1] == 0xA0) write(0, "bye");
    };
    send(ack | psh | fin, "x");
    own += 2;
    EXPECT_EQ(answerUpToTheEnd(), "bye");
}

TEST_F(TcpTest, LastAnswerGoesTogetherWithTheEnd) {
    device.image.handlers[eventSocketState] = device.image.handlers[eventSocketData] = {.present = true};
    connect();
    bool isSlow = false;
    handlers[eventSocketData] = [&](const Event&) {
        write(0, read(0));
        while (device.pass()) {
        }
        EXPECT_EQ(receive().tcp.flags, ack);
        expectNothing();
        if (!isSlow) return;
        device.tick();
        device.pass();
        EXPECT_EQ(receive().data, "x");
    };
    send(ack | psh | fin, "x");
    own += 2;
    expectSegment(ack | psh | fin, known, "x");
    known += 2;
    send(ack);

    isSlow = true;
    handshake();
    send(ack | psh | fin, "x");
    own += 2;
    expectSegment(ack | fin, known + 1);
}

// "While sock.state <> SOCK_CLOSED" without a doevents would wait for ever.
TEST_F(TcpTest, EndComesForAHandlerThatOnlyWaitsForIt) {
    device.image.handlers[eventSocketData] = {.present = true};
    connect();
    const uint32_t state = device.valueVariable(uint8_t());
    int questions = 0;
    handlers[eventSocketData] = [&](const Event&) {
        read(0);
        for (; questions < 2000 && !device.part<Network>().table.endings.mayEnd(sockets[0]); ++questions) {
            device.call(185, state);
            if (questions % 100 == 99) device.tick();
        }
    };
    send(ack | psh | fin, "x");
    EXPECT_GT(questions, 100); // a program may well ask a few times
    EXPECT_LT(questions, 2000);
}

// It waits in a doevents for what the event of the end will change.
TEST_F(TcpTest, EndComesForAHandlerThatLeavesTheSocketAlone) {
    device.image.handlers[eventSocketData] = {.present = true};
    connect();
    int ticks = 0;
    handlers[eventSocketData] = [&](const Event& event) {
        read(0);
        for (; ticks < 100 && !device.part<Network>().table.endings.mayEnd(sockets[0]); ++ticks) {
            device.eventRules[eventSocketData].resumed(event);
            device.tick();
            device.pass();
        }
    };
    send(ack | psh | fin, "x");
    EXPECT_EQ(ticks, 50);
}

// The handler of another socket stands in a doevents, and keeps the one for this data from coming. Ticks that come late
// follow each other at once.
TEST_F(TcpTest, EndComesForWhomAnotherHandlerHoldsUp) {
    device.image.handlers[eventSocketData] = device.image.handlers[eventSocketState] = {.present = true};
    handlers[eventSocketState] = [&, note = handlers[eventSocketState]](const Event& event) {
        note(event);
        if (event.parameters[1] == 0xA0) write(0, "bye");
    };
    const struct {
        const char* name;
        uint8_t accepts; // anybody, or nobody: it has called a server
        std::optional<EventCode> hasTurns;
        int ticks;
    } cases[] = {{"client", 3, eventSocketData, 500},
                 {"client, and all calculate", 3, {}, 1000},
                 {"server", 0, eventSocketData, 5},
                 {"server, and a timer's handler keeps the other one waiting", 0, eventTimer, 500},
                 {"server, and all calculate", 0, {}, 1000}};
    for (const auto& test : cases) {
        connect();
        set(193, test.accepts);
        sockets[0].dataArmed = Socket::refused;
        send(ack | psh | fin, "x");
        own += 2;
        expectSegment(ack, known);
        int ticks = 0;
        for (; device.testHost().network.sent.empty() && ticks < 1000; ++ticks) {
            if (test.hasTurns) device.eventRules[*test.hasTurns].resumed({.code = *test.hasTurns, .parameters = {1}});
            pass(1);
        }
        EXPECT_EQ(ticks, test.ticks) << test.name;
        EXPECT_EQ(next().value_or(Frame()).data, ticks < 1000 ? "bye" : "") << test.name;
        command(0, 228);
        device.testHost().network.sent.clear();
        device.call(236);
        device.call(237);
        codes();
    }
}

// It does so in a loop with a doevents.
TEST_F(TcpTest, EndWaitsWhileAHandlerWaitsForRoom) {
    device.image.handlers[eventSocketData] = {.present = true};
    const struct {
        const char* name;
        uint8_t handled, target; // sockets
        uint32_t question;       // sock.room or sock.sendlength
    } cases[] = {{"passes on what a client has sent", 0, 1, 235},
                 {"passes on what a server has answered to another client", 1, 1, 235},
                 {"answers in pieces", 0, 0, 242}};
    for (const auto& test : cases) {
        listen(1, tcpSocket, "");
        set(193, uint8_t(0)); // so it keeps what is written
        connect();
        if (test.handled != 0) {
            set(193, uint8_t(0));
            sockets[0].dataArmed = Socket::refused;
            buffers.append(buffers.of(test.handled, SocketBuffer::receive), "question");
        }
        int waits = 0;
        handlers[eventSocketData] = [&](const Event& event) {
            if (event.object() != test.handled || waits) return;
            read(test.handled, 1);
            write(test.target, "piece");
            for (; waits < 300; ++waits) {
                device.eventRules[eventSocketData].resumed(event);
                device.result<uint32_t>(test.question);
                device.tick();
                device.pass();
            }
            EXPECT_EQ(sockets[0].state, SocketState::peerClosed) << test.name;
        };
        send(ack | psh | fin, test.target == 0 ? "x" : "a file");
        EXPECT_EQ(waits, 300);
        command(1, 237);
        command(0, 228);
        device.call(236);
        pass(1);
        device.testHost().network.sent.clear();
        codes();
    }
}

// The handler waits in a doevents for its own server, or until the client has taken the first part.
TEST_F(TcpTest, ClientThatHasEndedGetsAllOfAnAnswerThatTakesASecond) {
    device.image.handlers[eventSocketData] = {.present = true};
    listen(1, udpSocket, "2000");
    sendUdp(7, 2000, "");
    codes();
    for (bool asksServer : {true, false}) {
        connect();
        send(ack);
        const auto hasRoom = lastFrame;
        handlers[eventSocketData] = [&](const Event& event) {
            read(0);
            if (!asksServer) write(0, "long ");
            for (int ticks = 0; ticks < 100; ++ticks) {
                device.eventRules[eventSocketData].resumed(event);
                select(1);
                if (asksServer) device.result<uint32_t>(232);
                device.tick();
                device.pass();
                if (ticks == 90) arrive({hasRoom});
            }
            write(0, "answer");
        };
        window = asksServer ? 4000 : 0;
        send(ack | psh | fin, "question");
        window = 4000;
        std::string answer;
        while (auto frame = next())
            answer += frame->data;
        EXPECT_EQ(answer, asksServer ? "answer" : "long answer");
        command(0, 228);
        device.testHost().network.sent.clear();
        codes();
    }
}

TEST_F(TcpTest, CallsBackOnTheSameSocketAndReadsTheQuestionThen) {
    aimAtHost();
    set(193, uint8_t(3));
    handlers[eventSocketData] = [&](const Event&) {
        device.call(226);
        write(0, "back: " + read(0));
    };
    buffers.append(buffers.of(0, SocketBuffer::receive), "question");
    device.settle();
    answer(answerArp(), syn | ack);
    EXPECT_EQ(receive().data, "back: question");
}

TEST_F(TcpTest, AcknowledgesOnlyWhatFits) {
    connect(1);
    set(245, uint8_t(0));
    send(ack | psh, std::string(300, 'x'));
    own += 223;
    Frame answer = receive();
    EXPECT_EQ(answer.tcp.acknowledgement, own);
    EXPECT_EQ(answer.tcp.window, 0);

    // The peer learns of new room once there is much of it, and when it asks.
    read(0, 50);
    device.settle();
    expectNothing();
    --own;
    send(ack);
    ++own;
    expectSegment(ack, known);
    read(0, 100);
    device.settle();
    EXPECT_EQ(receive().tcp.window, 150);
    expectNothing();
}

TEST_F(TcpTest, EndCountsOnlyBehindAllData) {
    connect(1);
    set(245, uint8_t(0));
    own += 10;
    send(ack | fin);
    own -= 10;
    expectSegment(ack, known);
    send(ack | psh | fin, std::string(230, 'x')); // 223 fit
    own += 223;
    expectSegment(ack, known);
    EXPECT_EQ(codes(), Codes{});
    EXPECT_EQ(read(0).size(), 223);
    device.testHost().network.sent.clear();

    send(ack | psh | fin, std::string(7, 'y'));
    own += 8;
    expectSegment(ack | fin, known);
    EXPECT_EQ(codes(), Codes{0xA0});
    EXPECT_EQ(read(0).size(), 7);
    ++known;
    send(ack);
    EXPECT_EQ(codes(), Codes{0x01});
    expectNothing();
}

TEST_F(TcpTest, ClosesBehindItsDataAndRepeatsTheEnd) {
    connect();
    window = 500;
    send(ack);
    write(0, std::string(700, 'x'));
    command(0, 227);
    command(0, 227); // each of two handlers may close it
    EXPECT_EQ(codes(), Codes{0xC0});
    expectSegment(ack | psh, known, std::string(500, 'x'));
    expectNothing();
    known += 500;
    send(ack);
    expectSegment(ack | psh | fin, known, std::string(200, 'x'));
    write(0, "too late");
    pass(200);
    expectSegment(ack | psh | fin, known, std::string(200, 'x'));
    known += 200;
    send(ack);
    pass(200);
    expectSegment(ack | fin, known);
    known += 1;
    send(ack);
    expectNothing();
    EXPECT_EQ(codes(), Codes{});

    send(ack | psh, "nobody reads this");
    own += 17;
    expectSegment(ack, known);
    send(ack | fin);
    own += 1;
    expectSegment(ack, known);
    EXPECT_EQ(codes(), Codes{0x02});
    EXPECT_EQ(read(0), "");
    EXPECT_EQ(sockets[0].state, SocketState::idle);
}

TEST_F(TcpTest, WhatComesBehindTheDevicesEndNeedsNoRoom) {
    connect();
    send(ack | psh, std::string(1500, 'x'));
    own += 1500;
    EXPECT_LT(receive().tcp.window, 1500);
    command(0, 227);
    EXPECT_GT(receive().tcp.window, 1500);
    known += 1;
    send(ack | psh, "x"); // behind the answer to that end, too
    own += 1;
    EXPECT_GT(receive().tcp.window, 1500);
}

TEST_F(TcpTest, BothSidesCloseAtOnce) {
    struct {
        bool known;
        Codes codes;
    } cases[] = {{true, {0xC0, 0x02}}, {false, {0xC0, 0xA0, 0x01}}};
    for (auto& [knows, expected] : cases) {
        connect();
        command(0, 227);
        expectSegment(ack | fin, known);
        known += knows;
        send(ack | fin);
        own += 1;
        EXPECT_EQ(receive().tcp.acknowledgement, own);
        known += !knows;
        if (!knows) send(ack);
        EXPECT_EQ(codes(), expected);
        expectNothing();
    }
}

TEST_F(TcpTest, RepeatedSynGetsTheSameAnswer) {
    listen(0, tcpSocket, "80");
    listen(1, tcpSocket, "80");
    send(syn, "", mss500);
    Frame first = receive();
    pass(50); // the first number of new connections has changed
    send(syn, "", mss500);
    Frame second = receive();
    EXPECT_EQ(second.tcp.flags, syn | ack);
    EXPECT_EQ(second.tcp.sequence, first.tcp.sequence);
    pass(200);
    EXPECT_EQ(receive().tcp.sequence, first.tcp.sequence);
    own = start + 1;
    known = first.tcp.sequence + 1;
    send(ack);
    EXPECT_EQ(codes(), (Codes{0x40, 0x80}));
    own = start;
    send(syn, "", mss500); // one that was long on its way
    own = start + 1;
    expectSegment(ack, known);
    EXPECT_EQ(sockets[1].state, SocketState::idle);
}

TEST_F(TcpTest, PeerThatHasForgottenItsConnectionGetsInAgain) {
    listen(1, tcpSocket, "80");
    connect();
    own = 5000;
    send(syn, "", mss500);
    Frame answer = receive();
    EXPECT_EQ(answer.tcp.flags, ack); // which the peer resets
    EXPECT_EQ(answer.tcp.sequence, known);
    own = answer.tcp.acknowledgement;
    send(rst);
    expectNothing();
    own = 5000;
    send(syn, "", mss500);
    EXPECT_EQ(receive().tcp.flags, syn | ack);
    EXPECT_EQ(sockets[1].state, SocketState::idle);
}

TEST_F(TcpTest, RefusesWhatNobodyWaitsFor) {
    send(syn);
    Frame refusal = receive();
    EXPECT_EQ(refusal.tcp.flags, rst | ack);
    EXPECT_EQ(refusal.tcp.acknowledgement, start + 1);
    known = 77;
    send(ack | psh, "x");
    refusal = receive();
    EXPECT_EQ(refusal.tcp.flags, rst);
    EXPECT_EQ(refusal.tcp.sequence, 77);
    send(rst);
    expectNothing();

    // In use: other ports refuse, web ports stay silent, so that a browser tries again.
    connect();
    auto ask = [&](uint16_t from) { sendTcp({.from = from, .to = devicePort, .flags = syn}); };
    ask(1);
    EXPECT_EQ(receive().tcp.flags, rst | ack);
    select(0);
    setText(49, "80");
    ask(1);
    expectNothing();
}

TEST_F(TcpTest, WhoCallsRightBehindTheLastOneGetsItsSocket) {
    listen(0, tcpSocket, "80");
    send(syn, "", mss500);
    const std::vector<uint8_t> call = lastFrame;
    receive();
    handlers[eventSocketState] = [&](const Event& event) {
        if (event.parameters[1] != 0x09) return;
        EXPECT_EQ(receive().tcp.flags, rst);
        device.testHost().network.arriving.push_back({call, {}});
        device.pass();
        expectNothing();
        device.call(227); // for the one that has ended
    };
    command(0, 228);
    EXPECT_EQ(receive().tcp.flags, syn | ack);
    expectNothing();
}

TEST_F(TcpTest, WhoCallsWhileAConnectionEndsIsNotRefused) {
    auto callFrom = [&](uint16_t from) { sendTcp({.from = from, .to = devicePort, .flags = syn}); };
    callFrom(1);
    const std::vector<uint8_t> call = lastFrame;
    EXPECT_EQ(receive().tcp.flags, rst | ack);
    device.image.handlers[eventSocketState] = {.present = true};
    connect();
    handlers[eventSocketState] = [&](const Event& event) {
        if (event.parameters[1] != 0xA0) return;
        EXPECT_EQ(receive().tcp.flags, ack);
        device.testHost().network.arriving.push_back({call, {}});
        device.pass();
        expectNothing();
    };
    send(ack | fin);
    own += 1;
    expectSegment(ack | fin, known);
    callFrom(2);
    expectNothing();
    known += 1;
    send(ack);
    Frame second = receive(), first = receive();
    EXPECT_EQ(first.tcp.to, 1);
    EXPECT_EQ(first.tcp.flags, syn | ack);
    EXPECT_EQ(second.tcp.to, 2);
    EXPECT_EQ(second.tcp.flags, rst | ack);
}

// The handler for the last one's data or command is at work in a loop with a doevents, and a timer's handler looks at
// the socket.
TEST_F(TcpTest, NobodyGetsTheAnswerToTheLastOne) {
    listen(0, tcpSocket, "80");
    for (EventCode code : {eventSocketData, eventSocketCommand}) {
        const Event event{.code = code, .count = 1, .parameters = {0}};
        device.eventRules[code].begin(event);
        for (int i = 0; i < 100; ++i) {
            device.eventRules[code].resumed(event);
            device.result<uint8_t>(185);
            pass(1);
        }
        send(syn, "", mss500);
        expectNothing();
        device.eventRules[code].end(event);
        device.settle();
        EXPECT_EQ(receive().tcp.flags, syn | ack);
        command(0, 228);
        device.testHost().network.sent.clear();
    }
}

// The last one has left a letter and a wish for room. Their events are on their way when the next one connects.
TEST_F(TcpTest, NextOneIsToldOfBeforeItsData) {
    connect();
    send(ack | psh, "x");
    write(0, "last");
    set(243, uint16_t(0));
    device.settle();
    Codes events;
    handlers[eventSocketData] = [&](const Event& event) { events.push_back(event.code); };
    handlers[eventSocketRoom] = handlers[eventSocketData];
    handlers[eventSocketState] = [&, next = frames](const Event& event) {
        events.push_back(event.parameters[1]);
        if (events.size() > 1) return;
        device.tick();
        device.pass();
        device.call(236);
        for (const auto& frame : next)
            device.testHost().network.arriving.push_back({frame, {}});
    };
    ++own;
    send(rst);
    EXPECT_EQ(events, (Codes{0x05, 0x40, 0x80, eventSocketData}));
}

TEST_F(TcpTest, NextOneGetsNothingFromHandlersForTheLastOne) {
    device.image.handlers[eventSocketData] = {.present = true};
    for (EventCode code : {eventSocketData, eventSocketRoom}) {
        frames.clear();
        connect();
        const auto next = frames;
        send(rst);
        const auto reset = frames.back();
        handshake();
        int calls = 0;
        handlers[code] = [&](const Event&) {
            if (++calls > 1) return;
            read(0);
            arrive({reset});
            device.eventRules[eventSocketState].end({.code = eventSocketState, .count = 2, .parameters = {0, 0x05}});
            arrive(next);
            write(0, "late");
            set(243, uint16_t(0));
        };
        code == eventSocketData ? send(ack | psh, "x") : set(243, uint16_t(0));
        device.settle(3);
        arrive(next); // who has called while the handler ran calls again
        device.settle();
        EXPECT_EQ(calls, 1) << int(code);
        device.testHost().network.sent.clear();
        write(0, "next");
        device.settle();
        expectSegment(ack | psh, known, "next");
        send(rst);
        codes();
    }
}

// The client may have ended its own direction.
TEST_F(TcpTest, NobodyGetsWhatIsWrittenBehindTheEnd) {
    device.image.handlers[eventSocketData] = {.present = true};
    for (uint8_t clientEnds : {uint8_t(0), fin}) {
        connect();
        handlers[eventSocketData] = [&](const Event&) {
            write(0, read(0));
            device.call(227);
            arrive({});
            EXPECT_TRUE(sockets[0].finWasSent) << int(clientEnds);
            write(0, "late");
            EXPECT_EQ(device.result<uint32_t>(233), 5 + 4); // the answer is still on its way
        };
        send(ack | psh | clientEnds, "first");
        own += 5 + (clientEnds != 0);
        known += 5 + 1;
        send(ack | (fin - clientEnds));
        device.testHost().network.sent.clear();
        handshake();
        device.settle();
        expectNothing();
        send(rst);
        codes();
    }
}

TEST_F(TcpTest, HandlerThatReadsOnServesWhoTakesOver) {
    sendTcp({.from = port + 1, .to = devicePort, .flags = syn});
    const auto next = lastFrame;
    device.testHost().network.sent.clear();
    connect();
    set(247, uint8_t(3));
    handlers[eventSocketData] = [&](const Event&) {
        read(0);
        arrive({next});
        write(0, "to the last one");
        buffers.append(buffers.of(0, SocketBuffer::receive), "question");
        write(0, "answer to " + read(0));
        EXPECT_EQ(buffers.take(buffers.of(0, SocketBuffer::transmit), 100), "answer to question");
    };
    send(ack | psh, "x");
}

// They don't look whether somebody is still there.
TEST_F(TcpTest, LoopsThatFillTheBufferEndWhenTheClientHasGone) {
    const auto room = [&] { return device.result<uint32_t>(235); };
    const auto unsent = [&] { return device.result<uint32_t>(233); };
    uint32_t left = 0;
    const auto writePiece = [&] {
        const uint32_t size = std::min({left, room(), 50u});
        setText(239, std::string(size, 'x'));
        return left -= size;
    };
    const struct {
        const char* name;
        std::function<bool()> goesOn;
        bool writes;
    } loops[] = {{"as long as there is room", [&] { return room() >= 10; }, true},
                 {"waits for room", [&] { return room() < 10; }, false},
                 {"until enough waits to be sent", [&] { return unsent() < 400; }, true},
                 {"waits until all is sent", [&] { return unsent() > 0; }, false},
                 {"pieces for which there is room, if any", writePiece, false},
                 {"as long as there is room again", [&] { return room() >= 10; }, true}};
    for (bool isNextThere : {false, true}) { // in place of the last one
        connect(2);
        const uint32_t whole = room();
        send(rst);
        const auto reset = lastFrame;
        sendTcp({.from = port + 1, .to = devicePort, .flags = syn});
        const auto next = lastFrame;
        command(0, 228);
        device.testHost().network.sent.clear();
        handshake();
        set(247, uint8_t(3));
        handlers[eventSocketData] = [&](const Event&) {
            read(0);
            write(0, "on its way");
            arrive({});
            arrive({isNextThere ? next : reset});
            left = 1000;
            for (const auto& loop : loops) {
                int rounds = 0;
                for (; loop.goesOn() && rounds < 100; ++rounds)
                    if (loop.writes) write(0, "0123456789");
                EXPECT_LT(rounds, 100) << loop.name;
            }
        };
        send(ack | psh, "x");
        command(0, 228);
        device.testHost().network.sent.clear();
        handshake();
        EXPECT_EQ(room(), whole);
        write(0, "next");
        device.settle();
        expectSegment(ack | psh, known, "next");
        send(rst);
        codes();
    }
}

TEST_F(TcpTest, GreetingWaitsForTheNextOne) {
    listen(0, tcpSocket, "80");
    bool hasRoom = false;
    handlers[eventSocketRoom] = [&](const Event&) { hasRoom = true; };
    write(0, "hello");
    set(243, uint16_t(0));
    pass(1);
    send(syn, "", mss500);
    known = receive().tcp.sequence + 1;
    ++own;
    send(ack);
    expectSegment(ack | psh, known, "hello");
    EXPECT_FALSE(hasRoom);
    known += 5;
    send(ack);
    EXPECT_TRUE(hasRoom);
}

TEST_F(TcpTest, WhoWaitsForRoomDoesNotHoldASocketThatIsReset) {
    connect();
    write(0, "unacknowledged");
    set(243, uint16_t(0));
    device.settle();
    receive();
    send(rst);
    device.settle(3);
    handshake();
}

TEST_F(TcpTest, NobodyGetsWhatWasOnItsWayToTheLastOne) {
    connect();
    write(0, "last");
    device.settle();
    expectSegment(ack | psh, known, "last");
    send(rst);
    handshake();
    write(0, "next");
    device.settle();
    expectSegment(ack | psh, known, "next");
}

// It reads and answers in a loop that never ends.
TEST_F(TcpTest, HandlerThatReadsOnServesTheNextOne) {
    listen(0, tcpSocket, "80");
    send(syn, "", mss500);
    const std::vector<uint8_t> call = lastFrame;
    command(0, 228);
    device.testHost().network.sent.clear();
    handlers[eventSocketData] = [&](const Event&) {
        device.testHost().network.arriving.push_back({call, {}});
        device.pass();
        expectNothing();
        for (int questions = 1; questions <= 100; ++questions) {
            read(0);
            if (questions % 10) continue;
            device.tick();
            device.pass();
        }
        EXPECT_EQ(receive().tcp.flags, syn | ack);
    };
    buffers.append(buffers.of(0, SocketBuffer::receive), "x");
    device.settle();
}

TEST_F(TcpTest, ConnectsToAHost) {
    struct {
        uint16_t localPort;
        bool answered;
        uint8_t flags;
        Codes codes;
    } cases[] = {{0, true, syn | ack, {0x20, 0x60, 0x81}},
                 {300, true, syn | ack, {0x20, 0x60, 0x81}},
                 {0, true, rst | ack, {0x20, 0x60, 0x04}},
                 {0, true, ack, {0x20, 0x60}},
                 {0, false, 0, {0x20, 0x60, 0x0B}}};
    for (auto& [localPort, answered, flags, expected] : cases) {
        aimAtHost(localPort);
        command(0, 226);
        std::vector<TcpHeader> tries{answerArp()};
        for (int i = 0; i < (answered ? 1 : 6); ++i) {
            pass(200);
            tries.push_back(receive().tcp);
        }
        EXPECT_EQ(tries[0].flags, syn);
        EXPECT_EQ(tries[1].from, localPort ? localPort : tries[0].from + 1);
        if (answered)
            answer(tries.back(), flags);
        else
            pass(200);
        EXPECT_EQ(codes(), expected);
        int last = flags == (syn | ack) ? ack : flags & rst ? 0 : rst;
        EXPECT_EQ(next().value_or(Frame{.tcp = {.flags = 0}}).tcp.flags, last);
        command(0, 229);
        codes();
    }
}

// A handler that waits in a doevents above another one may go on between two of the events. The one for them may wait
// for a later state.
TEST_F(TcpTest, StatesDontGoBack) {
    connect();
    const auto next = frames;
    send(rst);
    const auto reset = frames.back();
    Codes states;
    auto ask = [&] { states.push_back(device.result<uint8_t>(224)); };
    handlers[eventSocketState] = [&](const Event& event) {
        ask();
        if (event.parameters[1] != 0x80) return;
        arrive({reset});
        ask();
    };
    arrive(next);
    device.machine.cycle();
    ask();
    device.settle();
    EXPECT_EQ(states, (Codes{0x40, 0x80, 0x80, 0x05, 0x05}));
}

TEST_F(TcpTest, ConnectsToAHostThatRemembersTheLastConnection) {
    aimAtHost();
    command(0, 226);
    TcpHeader call = answerArp();
    for (const int otherPort : {0, 1}) { // the second refusal is that of a host that ignores the reset
        sendTcp({.from = port, .to = call.from, .acknowledgement = 77, .flags = ack});
        const TcpHeader refusal = receive().tcp;
        EXPECT_EQ(refusal.flags, rst);
        EXPECT_EQ(refusal.sequence, 77);
        pass(1);
        call = receive().tcp;
        EXPECT_EQ(call.from, refusal.from + otherPort);
    }
    answer(call, syn | ack);
    EXPECT_EQ(codes(), (Codes{0x20, 0x60, 0x81}));
}

// The main loop sees the calls while the handler that is told of the end still runs.
TEST_F(TcpTest, ConnectOnAClosedSocketWaitsUntilItIsIdle) {
    struct {
        std::vector<uint32_t> calls;
        SocketState state;
    } cases[] = {
        {{226}, SocketState::arpPending}, {{226, 227}, SocketState::idle}, {{229, 226}, SocketState::arpPending}};
    for (auto& test : cases) {
        handlers[eventSocketState] = [&](const Event& event) {
            if (event.parameters[1] != 0x04) return;
            for (uint32_t call : test.calls) {
                device.call(call);
                device.pass();
                EXPECT_FALSE(device.pass()); // it rests meanwhile
            }
            expectNothing();
        };
        aimAtHost();
        command(0, 226);
        answer(answerArp(), rst | ack);
        EXPECT_EQ(sockets[0].state, test.state) << testing::PrintToString(test.calls);
        command(0, 229);
        device.testHost().network.sent.clear();
    }
}

TEST_F(TcpTest, AsksAPeerWithoutRoomUntilItGivesUp) {
    connect();
    window = 0;
    send(ack);
    write(0, "waits");
    device.settle();
    expectNothing();
    for (int i = 0; i < 2; ++i) {
        pass(200);
        expectSegment(ack, known - 1); // has to be answered
        send(ack);
    }
    window = 100;
    send(ack);
    expectSegment(ack | psh, known, "waits");
    known += 5;
    window = 0;
    for (int i = 0; i < 7; ++i) {
        send(ack);
        expectNothing();
        EXPECT_EQ(codes(), Codes{});
        pass(200);
        EXPECT_EQ(receive().tcp.flags, i < 6 ? ack : rst);
    }
    EXPECT_EQ(codes(), Codes{0x0C});
}

// sock.takesent makes room for something urgent.
TEST_F(TcpTest, TakesBackOnlyWhatCanNotHaveArrived) {
    connect();
    window = 1000;
    send(ack);
    write(0, std::string(500, 'a') + std::string(500, 'b') + "old news");
    device.settle();
    window = 0;
    send(ack);
    EXPECT_EQ(device.text(637, uint16_t(255)), "");
    pass(200); // the first segment again
    known += 500;
    send(ack);
    EXPECT_EQ(device.text(637, uint16_t(255)), "");
    known += 500;
    send(ack);
    device.testHost().network.sent.clear();
    EXPECT_EQ(device.text(637, uint16_t(255)), "old news");
    write(0, "urgent");
    window = 4000;
    send(ack);
    expectSegment(ack | psh, known, "urgent");
}

TEST_F(TcpTest, SilentPeerIsResetAfterTheTimeout) {
    connect();
    set(219, uint16_t(2));
    pass(100);
    expectNothing();
    send(ack);
    pass(150);
    EXPECT_EQ(receive().tcp.flags, rst);
    EXPECT_EQ(codes(), Codes{0x0F});
}

TEST_F(TcpTest, AResetByTheApplicationEndsTheConnectionAtOnce) {
    connect();
    write(0, "12345");
    device.settle();
    receive();
    command(0, 228);
    EXPECT_EQ(receive().tcp.flags, rst);
    EXPECT_EQ(codes(), Codes{0x09});
    pass(500);
    expectNothing();
}

TEST_F(TcpTest, StrayAcknowledgementEndsTheConnection) {
    connect();
    write(0, "12345");
    device.settle();
    receive();
    known += 6;
    send(ack);
    EXPECT_EQ(receive().tcp.flags, rst);
    EXPECT_EQ(codes(), Codes{0x10});
}

TEST_F(TcpTest, OnlyASynTakesOver) {
    connect();
    set(247, uint8_t(3));
    sendTcp({.from = 1, .to = devicePort, .acknowledgement = 5, .flags = ack | fin}, "", "", otherIp);
    EXPECT_EQ(receive().tcp.flags, rst);
    send(ack | psh, "still here");
    own += 10;
    expectSegment(ack, known);
    sendTcp({.from = 1, .to = devicePort, .flags = syn}, "", "", otherIp);
    EXPECT_EQ(receive().ip.to, otherIp);
    EXPECT_EQ(codes(), Codes{0x40});
}

TEST_F(TcpTest, InbandCommandsTravelBetweenTheData) {
    givePages(0, {8, 1, 1, 1, 0, 1});
    set(208, uint8_t(tcpSocket));
    set(193, uint8_t(3));
    setText(211, "80");
    set(39, uint8_t(1));
    handshake();
    send(ack | psh, "da\xFF");
    own += 3;
    receive();
    send(ack | psh, std::string("\1abc\r\xFF\xFFta\xFF\2", 11) + std::string(300, 'z') + "\r!");
    own += 313;
    expectSegment(ack, known);
    EXPECT_EQ(read(0), "da\xFFta!");
    EXPECT_EQ(device.text(427), "abc\r");
    EXPECT_EQ(device.text(50), "abc\r"); // the long one is lost
    EXPECT_EQ(device.text(50), "");

    setText(51, "re\xFFply");
    write(0, "x\xFFy");
    device.settle();
    expectSegment(ack | psh, known, "re\xFFplyx\xFF\xFFy");
}

TEST_F(TcpTest, MessagesAreAnnouncedAndSentWhole) {
    listen(0, tcpSocket, "80");
    set(251, uint8_t(1));
    handshake();
    std::vector<int> sizes;
    handlers[eventSocketMessage] = [&](const Event& event) {
        sizes.push_back(event.parameters[0] << 8 | event.parameters[1]);
    };
    send(ack | psh, std::string(300, 'x'));
    own += 300;
    receive();
    EXPECT_EQ(sizes, std::vector{300});

    write(0, std::string(600, 'y'));
    device.settle();
    expectNothing(); // more than the host takes at once
    command(0, 229);
    command(0, 237);
    handshake();
    write(0, std::string(500, 'y'));
    device.settle();
    EXPECT_EQ(receive().data.size(), 500);
}

}
