// Sockets as the application sets, joins and watches them.

#include "simulator/network/test/test_network.h"

namespace {

using Codes = std::vector<int>;

TEST_F(NetworkTest, AddressTextsChangeTheNumbersThatTheyName) {
    struct {
        std::string_view text, result;
    } cases[] = {
        {"192.168.1.10", "192.168.1.10"}, {"10.0", "10.0.1.10"},   {"1.2.3.300", "1.2.3.44"}, {"7 8.9", "7.2.3.44"},
        {"1.2.3.4.5.6", "1.2.3.4"},       {"x1.1.1.1", "1.2.3.4"}, {"", "1.2.3.4"},           {"5..6", "5.0.6.4"},
    };
    for (auto& [text, result] : cases) {
        setText(213, text);
        EXPECT_EQ(device.text(212), result) << text;
    }
    setText(483, "1.2.3.4.5.6");
    EXPECT_EQ(device.text(482), "1.2.3.4.5.6");
    EXPECT_EQ(device.text(529, device.stringVariable("65.66.67.")), "ABC");
    EXPECT_EQ(device.text(528, device.stringVariable("ABC")), "65.66.67");
}

TEST_F(NetworkTest, SettingsOfAConnectionStayWhileItLasts) {
    struct {
        uint32_t get, set;
        uint8_t value, inUse, closed;
    } cases[] = {
        {207, 208, 1, 0, 1},   // protocol
        {207, 208, 9, 0, 2},   // at most 2
        {65, 251, 1, 0, 1},    // messages
        {38, 39, 1, 0, 1},     // commands
        {40, 41, 7, 255, 7},   // escape character
        {42, 43, 7, 13, 7},    // end character
        {46, 47, 1, 1, 1},     // HTTP mode, which can be turned on but not off
        {46, 47, 0, 1, 0},     // ...
        {246, 247, 200, 3, 3}, // who may take over
        {530, 531, 3, 0, 0},   // there is no PPP
        {530, 531, 1, 1, 1},
    };
    listen(0, udpSocket, "2000");
    sendUdp(7, 2000, "x");
    for (auto& [get, set, value, inUse, closed] : cases) {
        device.call(set, value);
        EXPECT_EQ(device.result<uint8_t>(get), inUse) << get;
    }
    setText(200, "10.0.0.254");
    EXPECT_EQ(device.text(199), "0.0.0.0");
    device.call(47, uint8_t(0));
    sockets[0].httpMode = 0;
    command(0, 229);
    for (auto& [get, set, value, inUse, closed] : cases) {
        device.call(set, value);
        EXPECT_EQ(device.result<uint8_t>(get), closed) << get;
    }
    setText(200, "10.0.0.254");
    EXPECT_EQ(device.text(199), "10.0.0.254");
    setText(211, std::string(40, '1'));
    EXPECT_EQ(device.text(210), std::string(32, '1'));
    set(204, uint8_t(20));
    EXPECT_EQ(device.result<uint8_t>(203), 15);
}

TEST_F(NetworkTest, EndOfAConnectionIsToldWhenThereIsRoomForIt) {
    listen(0, udpSocket, "2000");
    sendUdp(7, 2000, "x");
    EXPECT_EQ(codes(), Codes{0x80});
    device.call(229);
    while (device.PostEvent(eventTimer)) {
    }
    device.pass();
    EXPECT_EQ(sockets[0].state, SocketState::closed);
    device.settle();
    EXPECT_EQ(codes(), Codes{0x11});
    EXPECT_EQ(sockets[0].state, SocketState::idle);
}

TEST_F(NetworkTest, HandlerThatLeavesDataIsCalledAgainAtTheNextTick) {
    listen(0, udpSocket, "2000");
    command(0, 229);
    set(208, uint8_t(tcpSocket));
    buffers.append(buffers.of(0, SocketBuffer::receive), "0123456789");
    int calls = 0;
    bool reads = false;
    handlers[eventSocketData] = [&](const Event&) {
        ++calls;
        if (reads) read(0, 3);
    };
    device.settle();
    EXPECT_EQ(calls, 1);
    pass(2);
    EXPECT_EQ(calls, 3);
    reads = true;
    pass(1);
    EXPECT_EQ(calls, 7); // 3, 3, 3, 1
}

TEST_F(NetworkTest, RoomEventComesOnceForEachWish) {
    listen(0, udpSocket, "2000");
    sendUdp(7, 2000, "x");
    std::vector<int> waiting;
    bool wishes = true;
    handlers[eventSocketRoom] = [&](const Event&) {
        waiting.push_back(int(device.result<uint32_t>(233)));
        if (std::exchange(wishes, false)) set(243, uint16_t(0));
        buffers.append(buffers.of(0, SocketBuffer::transmit), std::string(18, '\0'));
    };
    device.settle();
    EXPECT_EQ(waiting, std::vector<int>{});
    set(243, uint16_t(0));
    device.settle();
    EXPECT_EQ(waiting, (std::vector{0, 0}));
}

// Another socket's handler for room stands in a doevents when it is due.
TEST_F(NetworkTest, RoomEventThatWasRefusedComesWhenTheOtherHasEnded) {
    listen(0, udpSocket, "2000");
    sendUdp(7, 2000, "x");
    int calls = 0;
    handlers[eventSocketRoom] = [&](const Event&) { ++calls; };
    set(243, uint16_t(0));
    device.pass();
    Event due;
    while (due.code != eventSocketRoom)
        due = device.events.take().value();
    device.eventRules[eventSocketRoom].refused(due);
    device.settle();
    EXPECT_EQ(calls, 0);
    device.eventRules[eventSocketRoom].end({.code = eventSocketRoom, .count = 1, .parameters = {1}});
    device.settle();
    EXPECT_EQ(calls, 1);
}

// The handler for the first socket's data stands in a doevents, and leaves data behind.
TEST_F(NetworkTest, SocketsTakeTurnsBehindAHandlerThatWaits) {
    for (uint8_t number : {0, 1, 2}) {
        listen(number, tcpSocket, "80");
        buffers.append(buffers.of(number, SocketBuffer::receive), "xx");
    }
    auto due = [&] {
        device.pass();
        std::vector<Event> events;
        while (auto event = device.events.take())
            if (event->code == eventSocketData) events.push_back(*event);
        return events;
    };
    const std::vector<Event> events = due();
    ASSERT_EQ(events.size(), 3u);
    const EventRules& rules = device.eventRules[eventSocketData];
    rules.begin(events[0]);
    rules.refused(events[1]);
    rules.refused(events[2]);
    EXPECT_EQ(due().size(), 0u);
    EXPECT_EQ(read(0, 1), "x");
    rules.end(events[0]);
    std::vector<int> order;
    for (const Event& event : due())
        order.push_back(event.object());
    EXPECT_EQ(order, (std::vector{1, 2, 0}));
}

// A UDP and a TCP socket that pass on each other's data.
TEST_F(NetworkTest, RedirectedSocketsMakeABridge) {
    listen(0, udpSocket, "2000", 4);
    EXPECT_EQ(device.result<uint8_t>(81, uint8_t(7)), 7);
    EXPECT_EQ(device.result<uint8_t>(81, uint8_t(22)), 0);
    listen(1, tcpSocket, "80", 4);
    EXPECT_EQ(device.result<uint8_t>(81, uint8_t(6)), 6);
    select(0);
    setText(213, "10.0.0.2");
    set(215, uint16_t(7));

    sendTcp({.from = 5000, .to = 80, .sequence = 10, .flags = syn, .window = 1000});
    uint32_t known = receive().tcp.sequence + 1;
    auto send = [&](std::string_view data) {
        sendTcp({.from = 5000, .to = 80, .sequence = 11, .acknowledgement = known, .flags = ack, .window = 1000}, data);
    };
    send("");
    sendUdp(7, 2000, "to the stream");
    EXPECT_EQ(receive().data, "to the stream");
    known += 13;
    send("to the host");
    std::vector<std::string> answers{receive().data, receive().data};
    std::ranges::sort(answers);
    EXPECT_EQ(answers, (std::vector<std::string>{"", "to the host"}));
    expectNothing();
}

// The application can't take from a connection what its peer may need once more.
TEST_F(NetworkTest, RedirectedDataBelongsToItsConnection) {
    listen(1, tcpSocket, "80", 4);
    listen(0, udpSocket, "2000", 4);
    handlers[eventSocketData] = [&](const Event&) {
        read(0, 3);
        device.result<uint8_t>(81, uint8_t(7));
    };
    sendTcp({.from = 5000, .to = 80, .sequence = 10, .flags = syn, .window = 1000});
    uint32_t known = receive().tcp.sequence + 1;
    auto acknowledge = [&] {
        sendTcp({.from = 5000, .to = 80, .sequence = 11, .acknowledgement = known, .flags = ack, .window = 1000});
    };
    acknowledge();
    write(1, "on its way");
    device.settle();
    sendUdp(7, 2000, "redirects");
    EXPECT_EQ(read(0), "");
    device.result<uint8_t>(189);
    device.call(236);
    EXPECT_EQ(receive().data, "on its way");
    pass(200);
    EXPECT_EQ(receive().data, "on its way");
    known += 10;
    acknowledge();
    expectNothing();
}

TEST_F(NetworkTest, ConnectionsEndWhenTheirBuffersChange) {
    listen(0, tcpSocket, "80", 4);
    for (uint16_t pages : {4, 5}) {
        sendTcp({.from = 5000, .to = 80, .sequence = 10, .flags = syn, .window = 1000});
        uint32_t known = receive().tcp.sequence + 1;
        sendTcp({.from = 5000, .to = 80, .sequence = 11, .acknowledgement = known, .flags = ack, .window = 1000});
        write(0, "on its way");
        device.settle();
        receive();
        codes();
        device.result<uint16_t>(90, pages);
        device.call(82);
        device.settle();
        EXPECT_EQ(codes(), pages == 4 ? Codes{} : Codes{0x11});
        sendTcp({.from = 5000, .to = 80, .flags = rst});
    }
}

}
