// Two devices talk to each other over a line that neither can rely on.

#include "testing/network/bad_line.h"
#include "testing/network/station.h"

#include <gtest/gtest.h>

namespace {

bool carry(Station& from, Station& to, BadLine& line) {
    auto packets = std::exchange(from.device.testHost().network.sent, {});
    for (TestPacket& packet : packets)
        for (auto& arriving : line.pass(packet.bytes))
            to.device.testHost().network.arriving.push_back({arriving, {}});
    return !packets.empty();
}

TEST(TcpStream, MegabyteEachWaySurvivesABadLine) {
    Station client(1, randomMegabyte(1)), server(2, randomMegabyte(2));
    client.socket.targetIp = server.network.links.ip;
    client.socket.targetPort = 80;
    client.device.call(226);

    constexpr int longest = 300'000; // ticks
    int ticks = 0;
    BadLine up(20), down(20);
    auto run = [&](auto isDone) {
        while (!isDone() && ticks < longest) {
            client.work();
            server.work();
            if (carry(client, server, up) | carry(server, client, down)) continue;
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
