// Two devices talk to each other over a line that neither can rely on.

#include "simulator/network.h"
#include "simulator/test/bad_line.h"
#include "simulator/test/test_device.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Station {
    Station(uint8_t number) {
        device.testHost().network.raw = true;
        device.startWith(TestImage{.code = {pcode::RET}});
        device.macAddress = {2, 0, 0, 0, 0, number};
        network.links.ip = 0x0A000000u + number;
        socket.protocol = tcpSocket;
        socket.incomingMode = 3;
        socket.listeningPorts = "80";
        socket.dataNotices = 0;
        for (uint32_t call : {89, 90})
            device.result<uint16_t>(call, uint16_t(32));
        device.call(82);
    }

    // Sends what is left as far as there is room, and takes what has come.
    void work() {
        BufferHandle transmit = buffers.of(0, SocketBuffer::transmit);
        auto part = std::string_view(text).substr(sent, buffers.room(transmit));
        sent += buffers.BufferWrite(transmit, bytesOf(part));
        buffers.BufferCommitWrite(transmit);
        received += buffers.take(buffers.of(0, SocketBuffer::receive), 99999);
        device.settle();
    }
    bool sendTo(Station& other) {
        auto packets = std::exchange(device.testHost().network.sent, {});
        for (TestPacket& packet : packets)
            for (auto& arriving : line.pass(packet.bytes))
                other.device.testHost().network.arriving.push_back({arriving, {}});
        return !packets.empty();
    }

    TestDevice device;
    Network& network = device.part<Network>();
    BufferMemory& buffers = device.part<BufferMemory>();
    Socket& socket = network.table.sockets[0];
    BadLine line;
    std::string text, received;
    size_t sent = 0;
};

std::string randomText(unsigned seed) {
    std::mt19937 random(seed);
    std::string text(1 << 20, '\0');
    for (char& byte : text)
        byte = char(random());
    return text;
}

TEST(TcpStream, MegabyteEachWaySurvivesABadLine) {
    Station client(1), server(2);
    client.text = randomText(1);
    server.text = randomText(2);
    client.socket.targetIp = server.network.links.ip;
    client.socket.targetPort = 80;
    client.device.call(226);

    constexpr int longest = 300000; // ticks
    int ticks = 0;
    auto run = [&](auto isDone) {
        while (!isDone() && ticks < longest) {
            client.work();
            server.work();
            bool moves = client.sendTo(server) | server.sendTo(client);
            if (moves) continue;
            ++ticks;
            client.device.tick();
            server.device.tick();
        }
    };
    run([&] { return client.received.size() >= server.text.size() && server.received.size() >= client.text.size(); });
    EXPECT_TRUE(client.received == server.text);
    EXPECT_TRUE(server.received == client.text);

    server.device.call(227);
    run([&] { return client.socket.state == SocketState::idle && server.socket.state == SocketState::idle; });
    EXPECT_EQ(server.socket.stateCode, codeClosedByDevice);
    EXPECT_LT(client.socket.stateCode, codeReset); // its last question may be too late for an answer
    EXPECT_LT(ticks, longest);
}

}
