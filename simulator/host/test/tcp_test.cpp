// This computer's TCP talks to a device over a virtual cable.

#include "simulator/host/raw_transport.h"
#include "testing/network/bad_line.h"
#include "testing/network/cable.h"
#include "testing/network/station.h"

#include <arpa/inet.h>
#include <chrono>
#include <deque>
#include <fcntl.h>

namespace {

using Clock = std::chrono::steady_clock;

// The device's end of the cable, behind a line that can't be relied on.
class BadCable : public Transport {
public:
    explicit BadCable(DeviceHost& log) : adapter_(log, "right") {}
    bool isBad = false;

    bool open() override { return adapter_.open(); }
    bool isUp() override { return adapter_.isUp(); }
    bool isRaw() const override { return true; }
    network::MacAddress macAddress() override { return adapter_.macAddress(); }
    std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address& from) override {
        if (auto size = adapter_.receive(buffer, from))
            for (auto& frame : pass(up_, buffer.first(*size)))
                arriving_.push_back(std::move(frame));
        if (arriving_.empty()) return std::nullopt;
        auto frame = std::move(arriving_.front());
        arriving_.pop_front();
        std::ranges::copy(frame, buffer.begin());
        return frame.size();
    }
    bool send(std::span<const uint8_t> frame, network::Address to) override {
        for (auto& arriving : pass(down_, frame))
            adapter_.send(arriving, to);
        return true;
    }
    void wait(int milliseconds) override { adapter_.wait(milliseconds); }
    void wake() override {}

private:
    std::vector<BadLine::Packet> pass(BadLine& line, std::span<const uint8_t> frame) {
        BadLine::Packet packet(frame.begin(), frame.end());
        return isBad ? line.pass(packet) : std::vector<BadLine::Packet>{packet};
    }

    RawTransport adapter_;
    BadLine up_{5}, down_{20}; // faults in a thousand
    std::deque<BadLine::Packet> arriving_;
};

struct TcpClient {
    TcpClient() {
        sockaddr_in device{
            .sin_family = AF_INET, .sin_port = htons(80), .sin_addr = {inet_addr("10.0.0.1")}, .sin_zero = {}};
        fcntl(descriptor, F_SETFL, O_NONBLOCK);
        connect(descriptor, reinterpret_cast<sockaddr*>(&device), sizeof device);
    }
    ~TcpClient() { close(descriptor); }

    bool work() {
        ssize_t out = send(descriptor, text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
        if (out > 0) sent += size_t(out);
        ssize_t in = recv(descriptor, part.data(), part.size(), 0);
        if (in > 0) received.append(part.data(), size_t(in));
        atEnd = in == 0;
        return in > 0 || out > 0;
    }

    int descriptor = socket(AF_INET, SOCK_STREAM, 0);
    std::string text = randomMegabyte(1), received, part = std::string(65536, '\0');
    size_t sent = 0;
    bool atEnd = false;
};

void exchangeMegabytes() {
    TestHost log;
    BadCable cable(log);
    Station station(1, randomMegabyte(2), &cable);
    TcpClient client;
    // The device's time goes up to ten times as fast.
    auto start = Clock::now(), lastTick = start;
    auto run = [&](auto isDone) {
        while (!isDone() && Clock::now() < start + std::chrono::seconds(60)) {
            station.work();
            if (!client.work()) cable.wait(1);
            if (Clock::now() - lastTick < std::chrono::milliseconds(1)) continue;
            lastTick = Clock::now();
            station.device.tick();
        }
    };
    run([&] { return station.socket.isEstablished(); });
    cable.isBad = true;
    run([&] { return client.received.size() >= station.text.size() && station.received.size() >= client.text.size(); });
    EXPECT_TRUE(client.received == station.text);
    EXPECT_TRUE(station.received == client.text);

    station.device.call(227);
    run([&] { return client.atEnd; });
    EXPECT_TRUE(client.atEnd);
    shutdown(client.descriptor, SHUT_WR);
    run([&] { return !station.socket.inUse(); });
    EXPECT_EQ(station.socket.stateCode, codeClosedByDevice);
}

TEST(ComputersTcp, ExchangesMegabytesWithADeviceOverABadLine) { withCable(exchangeMegabytes); }

}
