// ARP, ICMP, UDP, raw frames, PPP and the monitor, frame by frame.

#include "simulator/device/device_threads.h"
#include "simulator/network/test/test_network.h"
#include "simulator/ports/ports.h"

namespace {

using namespace packets;
using Codes = std::vector<int>;

TEST_F(NetworkTest, TellsItsMacAddressToWhoAsksForItsIpAddress) {
    for (uint32_t target : {otherIp, deviceIp}) {
        expectNothing();
        sendFrame(typeArp,
                  bytes(ArpPacket{
                      .operation = ArpPacket::request, .senderMac = hostMac, .senderIp = hostIp, .targetIp = target}),
                  everyone);
    }
    Frame answer = receive();
    EXPECT_EQ(answer.ethernet.to, hostMac);
    EXPECT_EQ(answer.arp.operation, ArpPacket::reply);
    EXPECT_EQ(answer.arp.senderMac, deviceMac);
    EXPECT_EQ(answer.arp.senderIp, deviceIp);
    EXPECT_EQ(answer.arp.targetMac, hostMac);
    EXPECT_EQ(answer.arp.targetIp, hostIp);
}

TEST_F(NetworkTest, AnswersEchoRequestsOfUpTo1028Bytes) {
    struct {
        size_t size;
        bool broadcast, answered;
    } cases[] = {{40, false, true}, {1028, false, true}, {1029, false, false}, {40, true, false}};
    for (auto& [size, broadcast, answered] : cases) {
        std::string message = "\x08" + std::string(size - 1, '\0');
        message[size - 1] = 'x';
        uint16_t sum = Checksum().add(bytesOf(message)).value();
        message[2] = char(sum >> 8), message[3] = char(sum);
        sendIp({.protocol = protocolIcmp, .to = broadcast ? network::broadcastAddress : deviceIp}, bytesOf(message));
        auto answer = next();
        ASSERT_EQ(answer.has_value(), answered) << size;
        if (!answer) continue;
        EXPECT_EQ(answer->data[0], 0);
        EXPECT_EQ(answer->data.substr(4), message.substr(4));
        EXPECT_EQ(Checksum().add(bytesOf(answer->data)).value(), 0);
        EXPECT_EQ(answer->ip.to, hostIp);
    }
}

// What claims more or less than it holds must not reach a socket, nor harm the device.
TEST_F(NetworkTest, PacketsWithWrongLengthsAndSumsAreDropped) {
    listen(0, udpSocket, "2000");
    listen(1, tcpSocket, "2000");
    sendIp({.version = 0x46, .protocol = protocolUdp}, bytes(UdpHeader{.to = 2000, .length = 8}));
    for (uint16_t length : {0, 7, 9, 0xFFFF})
        sendIp({.protocol = protocolUdp}, bytes(UdpHeader{.to = 2000, .length = length}));
    sendIp({.protocol = protocolUdp}, bytes(UdpHeader{.to = 2000, .length = 8, .checksum = 1}));
    for (uint16_t length : {1, 19, 20, 29, 0xFFFF})
        sendIp({.length = length, .protocol = protocolUdp}, bytes(UdpHeader{.to = 2000, .length = 8}));
    for (uint8_t offset : {0, 0x40, 0x60, 0xF0}) {
        IpHeader ip{.protocol = protocolTcp, .from = hostIp, .to = deviceIp};
        TcpHeader tcp{.to = 2000, .offset = offset, .flags = syn};
        tcp.checksum = Checksum().addPseudoHeader(ip, sizeof tcp).add(bytes(tcp)).value();
        sendIp(ip, bytes(tcp));
    }
    for (size_t size = 0; size < 20; ++size)
        for (auto protocol : {protocolIcmp, protocolTcp, protocolUdp})
            sendIp({.protocol = protocol}, std::vector<uint8_t>(size, 8));
    for (uint16_t type : {0x0800, 0x0806, 0x8864})
        sendFrame(type, std::vector<uint8_t>(5));
    expectNothing();
    EXPECT_EQ(codes(), Codes{});

    sendUdp(1, 2000, "good");
    EXPECT_EQ(codes(), Codes{0x80});
}

TEST_F(NetworkTest, UdpDatagramsAreReadOneAtATime) {
    listen(0, udpSocket, "1000, 2000");
    set(245, uint8_t(0)); // no events
    sendUdp(7, 1999, "other port");
    for (std::string_view data : {"first", "", "second"}) {
        sendUdp(7, 2000, data);
        adapterChecks = true;
    }
    auto left = [&] { return device.result<uint16_t>(241); };
    EXPECT_EQ(read(0), "");
    EXPECT_EQ(device.result<uint8_t>(189), 0);
    EXPECT_EQ(left(), 5);
    EXPECT_EQ(read(0, 3), "fir");
    EXPECT_EQ(left(), 2);
    EXPECT_EQ(device.result<uint8_t>(189), 0);
    EXPECT_EQ(read(0), "");
    EXPECT_EQ(device.result<uint8_t>(189), 0);
    EXPECT_EQ(read(0, 300), "second");
    EXPECT_EQ(device.result<uint8_t>(189), 1);
}

TEST_F(NetworkTest, DatagramsStandBehindTheirSendersAddresses) {
    listen(0, udpSocket, "2000");
    set(245, uint8_t(0)); // no events
    sendUdp(0x1234, 2000, "data");
    EXPECT_EQ(buffers.peek(buffers.of(0, SocketBuffer::receive), 99),
              std::string("\4\0\0\2\0\0\0\0\x09\x0A\0\0\2\0\x34\x12\1\0data", 22));
}

TEST_F(NetworkTest, DatagramThatDoesNotFitIsLostWhole) {
    listen(0, udpSocket, "2000", 1);
    set(245, uint8_t(0)); // no events
    int overflows = 0;
    handlers[eventSocketOverflow] = [&](const Event&) { ++overflows; };
    sendUdp(7, 2000, std::string(150, 'a'));
    sendUdp(7, 2000, std::string(100, 'b'));
    sendUdp(7, 2000, "c");
    EXPECT_EQ(overflows, 1);
    device.result<uint8_t>(189);
    EXPECT_EQ(read(0).size(), 150);
    device.result<uint8_t>(189);
    EXPECT_EQ(read(0), "c");
}

// The application hears of it on its own thread while more datagrams come.
TEST_F(NetworkTest, LossesAreToldAgainAndAgain) {
    listen(0, udpSocket, "2000", 1);
    set(245, uint8_t(0)); // no other events
    sendUdp(7, 2000, std::string(200, 'x'));
    struct Flood : TestTransport {
        std::vector<uint8_t> frame;
        std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address&) override {
            std::ranges::copy(frame, buffer.begin());
            return frame.size();
        }
    } flood;
    flood.raw = true;
    flood.frame = lastFrame;
    device.testHost().otherNetwork = &flood;
    std::atomic<int> losses = 0;
    handlers[eventSocketOverflow] = [&](const Event&) { ++losses; };
    DeviceThreads threads(device);
    for (int i = 0; i < 2000 && losses < 5; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_GE(losses, 5);
}

TEST_F(NetworkTest, WritesAndOneSendMakeOneDatagram) {
    Socket& socket = listen(0, udpSocket, "");
    setText(213, "10.0.0.2");
    set(215, uint16_t(9000));
    set(191, uint16_t(300));
    command(0, 226);
    Frame question = receive();
    EXPECT_EQ(question.ethernet.to, everyone);
    EXPECT_EQ(question.arp.targetIp, hostIp);
    EXPECT_EQ(socket.stateCode, 0x20);
    sendFrame(typeArp, bytes(ArpPacket{.operation = ArpPacket::reply, .senderMac = hostMac, .senderIp = hostIp}));
    EXPECT_EQ(codes(), (Codes{0x20, 0x81}));

    setText(239, "one ");
    setText(239, "datagram");
    device.call(240);
    device.call(240); // an empty one
    device.settle();
    Frame datagram = receive();
    EXPECT_EQ(datagram.ethernet.to, hostMac);
    EXPECT_EQ(datagram.ip.to, hostIp);
    EXPECT_EQ(datagram.udp.from, 300);
    EXPECT_EQ(datagram.udp.to, 9000);
    EXPECT_EQ(datagram.data, "one datagram");
    EXPECT_EQ(receive().data, "");
    expectNothing();
}

TEST_F(NetworkTest, HandlerForADatagramAnswersItsSender) {
    listen(0, udpSocket, "2000");
    setText(213, "10.0.0.3");
    set(215, uint16_t(9000));
    std::string sender;
    handlers[eventSocketData] = [&](const Event&) {
        sender = device.text(221) + " " + device.text(220);
        setText(239, "answer to " + read(0, 3));
        device.call(240);
    };
    for (uint8_t reconnectionMode : {0, 3}) {
        set(247, reconnectionMode);
        sendUdp(4321, 2000, "question");
        Frame answer = receive();
        EXPECT_EQ(sender, "10.0.0.2 2.0.0.0.0.9");
        EXPECT_EQ(answer.ip.to, hostIp);
        EXPECT_EQ(answer.udp.to, reconnectionMode ? 4321 : 9000);
        EXPECT_EQ(answer.data, "answer to que");
    }
}

TEST_F(NetworkTest, SocketsListenOnTheirPortsToWhomTheyAccept) {
    struct {
        std::string_view ports;
        uint8_t incomingMode;
        uint16_t from;
        bool accepted;
    } cases[] = {
        {"80, 8080", 3, 1, true}, {"8080", 3, 1, true},
        {"80;8080", 3, 1, false}, {"", 3, 1, false},
        {"8080;", 3, 1, false},   {"808", 3, 1, false},
        {"73616", 3, 1, false},   {"8080", 0, 1, false},
        {"8080", 1, 9000, true},  {"8080", 1, 1, false},
        {"8080", 2, 1, true},     {"1234567890123456789012345678,8080", 3, 1, false}, // cut to 32 characters
    };
    listen(0, udpSocket, "");
    setText(213, "10.0.0.2");
    set(215, uint16_t(9000));
    for (auto& [ports, incomingMode, from, accepted] : cases) {
        setText(211, ports);
        set(193, incomingMode);
        sendUdp(from, 8080, "x");
        EXPECT_EQ(codes(), accepted ? Codes{0x80} : Codes{}) << ports << ' ' << int(incomingMode) << ' ' << from;
        command(0, 229);
        codes();
    }
}

TEST_F(NetworkTest, ReconnectionModeTellsWhoMayTakeOver) {
    struct {
        uint8_t mode;
        uint32_t from;
        bool taken;
    } cases[] = {{0, hostIp, true}, {0, otherIp, false}, {1, otherIp, true}, {2, otherIp, false}, {3, otherIp, true}};
    for (auto& [mode, from, taken] : cases) {
        listen(0, udpSocket, "2000");
        set(247, mode);
        sendUdp(1, 2000, "x");
        sendUdp(2, 2000, "y", {.from = from});
        EXPECT_EQ(sockets[0].remoteIp, taken ? from : hostIp) << int(mode);
        command(0, 229);
    }
}

TEST_F(NetworkTest, LooksForItsPeerSevenTimes) {
    set(208, uint8_t(tcpSocket));
    setText(213, "192.168.0.1");
    setText(200, "10.0.0.254");
    command(0, 226);
    for (int i = 0; i < 7; ++i) {
        EXPECT_EQ(receive().arp.targetIp, 0x0A0000FE); // the gateway
        pass(199);
        expectNothing();
        pass(1);
    }
    expectNothing();
    EXPECT_EQ(codes(), (Codes{0x20, 0x14}));

    set(219, uint16_t(2));
    command(0, 226);
    receive();
    pass(150);
    expectNothing(); // there is nobody yet to be told of the end
    EXPECT_EQ(codes(), (Codes{0x20, 0x0F}));
}

TEST_F(NetworkTest, AutomaticPortsStartAgainAfter256) {
    set(217, uint8_t(1)); // no need to look for anybody
    std::vector<uint16_t> ports;
    for (int i = 0; i < 257; ++i) {
        command(0, 226);
        ports.push_back(device.result<uint16_t>(209));
        command(0, 229);
    }
    EXPECT_EQ(ports[0], 10000);
    EXPECT_EQ(ports[255], 10255);
    EXPECT_EQ(ports[256], 10000);
}

TEST_F(NetworkTest, BroadcastsReachOnlyWhoWantsThem) {
    listen(0, udpSocket, "2000");
    std::vector<std::string> received;
    handlers[eventSocketData] = [&](const Event&) {
        received.push_back(read(0) + std::to_string(device.result<uint8_t>(223)));
    };
    for (uint8_t accepts : {0, 1}) {
        set(206, accepts);
        sendUdp(7, 2000, "all ", {.to = network::broadcastAddress});
        sendUdp(7, 2000, "one ");
    }
    EXPECT_EQ(received, (std::vector<std::string>{"one 0", "all 1", "one 0"}));

    set(217, uint8_t(1));
    write(0, "to all");
    device.settle();
    Frame sent = receive();
    EXPECT_EQ(sent.ethernet.to, everyone);
    EXPECT_EQ(sent.ip.to, network::broadcastAddress);
}

TEST_F(NetworkTest, RawSocketsExchangeFramesOfTheirType) {
    listen(0, rawSocket, "34915"); // PPPoE discovery
    set(247, uint8_t(3));
    handlers[eventSocketData] = [&](const Event&) {
        setText(239, "answer to " + read(0));
        device.call(240);
    };
    sendFrame(0x8862, bytesOf("other"));
    sendFrame(0x8863, bytesOf("frame"));
    Frame answer = receive();
    EXPECT_EQ(answer.ethernet.to, hostMac);
    EXPECT_EQ(answer.ethernet.type, 0x8863);
    EXPECT_EQ(answer.data, "answer to frame");
}

TEST_F(NetworkTest, SilentConnectionsEndAfterTheirTimeout) {
    listen(0, udpSocket, "2000");
    set(219, uint16_t(3));
    sendUdp(7, 2000, "x");
    pass(150);
    EXPECT_EQ(codes(), Codes{0x80});
    pass(50);
    EXPECT_EQ(codes(), Codes{0x15});
}

TEST_F(NetworkTest, HostsReachTheMonitorThroughTheStack) {
    listen(0, udpSocket, "65535");
    sendUdp(777, 65535, "_[0.1.2.3.4.5]N|0000002a");
    Frame reply = receive();
    EXPECT_EQ(reply.data, "[000.001.002.003.004.005]A|0000002a");
    EXPECT_EQ(reply.udp.from, 65535);
    EXPECT_EQ(reply.udp.to, 777);
    EXPECT_EQ(reply.ip.to, hostIp);
    EXPECT_EQ(codes(), Codes{});
    sendUdp(777, 65535, "plain");
    EXPECT_EQ(codes(), Codes{0x80});

    command(0, 229);
    setText(196, "0.0.0.0");
    sendUdp(777, 65535, "_?", {.to = network::broadcastAddress});
    EXPECT_EQ(receive().ip.from, 0x01000001);
}

TEST_F(NetworkTest, PppCarriesIpOverASerialPort) {
    PortObject& port = device.part<Ports>().serial[2];
    port.receivePages = port.transmitPages = 8;
    device.result<uint16_t>(371, uint16_t(6));
    set(462, uint8_t(2));
    setText(491, "10.0.0.1");
    set(460, uint8_t(1));
    listen(0, udpSocket, "2000");
    EXPECT_EQ(device.text(557), "NET,PPP");
    setText(533, "wlan ppp,x");
    EXPECT_EQ(device.text(532), "PPP");
    handlers[eventSocketData] = [&](const Event&) {
        setText(239, read(0) + std::string("}~\x01", 3));
        device.call(240);
    };

    // What the device sends to itself comes back as it was sent.
    Links& links = network.links;
    links.WriteFrame(28, std::array{'h', 'i'});
    links.WriteFrame(20, UdpHeader{.from = 5, .to = 2000, .length = 10});
    links.sendIp({.interface = interfacePpp}, {.protocol = protocolUdp, .from = hostIp, .to = deviceIp}, 10);
    std::string line(textOf(port.nextToSend()));
    port.PortClearTransmit();
    std::string damaged = line;
    damaged[20] ^= 1;
    port.PortDeliver(bytesOf("noise" + damaged + line.substr(0, 9)));
    device.settle();
    EXPECT_EQ(port.written(), 0);
    port.PortDeliver(bytesOf(line.substr(9)));
    device.settle();
    std::string answer(textOf(port.nextToSend()));
    EXPECT_EQ(answer.substr(0, 7), "~\xFF}#} !"); // 7E FF 7D 23 7D 20 21 begins every IP packet
    EXPECT_NE(answer.find("hi}]}^}!"), answer.npos);
    expectNothing();
}

// A port without buffers carries nothing, which is no reason for the device to stand still.
TEST_F(NetworkTest, PppWithoutBuffersLosesDatagrams) {
    set(460, uint8_t(1));
    Socket& socket = listen(0, udpSocket, "2000");
    EXPECT_EQ(device.result<uint8_t>(81, uint8_t(1)), 1); // what arrives is for a serial port
    set(531, uint8_t(interfacePpp));
    command(0, 226);
    EXPECT_TRUE(socket.isEstablished());
    write(0, "lost");
    device.settle();
    EXPECT_EQ(buffers.unread(buffers.of(0, SocketBuffer::transmit)), 0);
}

TEST_F(NetworkTest, PppoeCarriesIpInItsSession) {
    setText(487, "2.0.0.0.0.9");
    setText(478, "10.0.0.1");
    set(448, uint16_t(0x1234));
    listen(0, udpSocket, "2000");
    setText(533, "PPPoE");
    set(247, uint8_t(3));
    handlers[eventSocketData] = [&](const Event&) { device.call(240); };

    std::vector<uint8_t> payload{0x11, 0, 0x12, 0x34, 0, 32, 0, 0x21};
    IpHeader ip{.length = 30, .protocol = protocolUdp, .from = hostIp, .to = deviceIp};
    ip.checksum = Checksum().add(bytes(ip)).value();
    appendBytes(payload, ip);
    appendBytes(payload, UdpHeader{.from = 5, .to = 2000, .length = 10});
    appendBytes(payload, bytesOf("hi"));
    for (uint8_t session : {0x35, 0x34}) {
        expectNothing();
        payload[3] = session;
        sendFrame(typePppoe, payload);
    }
    Frame answer = receive();
    EXPECT_EQ(answer.ethernet.type, typePppoe);
    EXPECT_EQ(answer.data.substr(0, 9), std::string("\x11\0\x12\x34\0\x1E\0\x21\x45", 9));
}

}
