// How fast a megabyte goes through the simulated device's TCP, in either direction, with buffers of 32 KB and a host
// that answers at once.

#include "common/protocol/packets.h"
#include "testing/network/station.h"

#include <benchmark/benchmark.h>

using namespace packets;

namespace {

constexpr uint32_t megabyte = 1 << 20;

class ScriptedHost {
public:
    explicit ScriptedHost(Station& station) : station_(station), line_(station.device.testHost().network) {
        send(TcpHeader::syn, std::array<uint8_t, 4>{2, 4, 1460 >> 8, 1460 & 255}); // the longest segment
        readAnswers();
        ++own;
        send(TcpHeader::acknowledge, {});
    }

    void send(uint8_t flags, std::span<const uint8_t> data) {
        auto size = uint16_t(sizeof(TcpHeader) + data.size());
        IpHeader ip{
            .length = uint16_t(sizeof ip + size), .protocol = protocolTcp, .from = 0x0A000002, .to = 0x0A000001};
        ip.checksum = Checksum().add(bytes(ip)).value();
        TcpHeader tcp{.from = 5000,
                      .to = 80,
                      .sequence = own,
                      .acknowledgement = known,
                      .offset = uint8_t(flags & TcpHeader::syn ? size << 2 : sizeof tcp << 2),
                      .flags = flags,
                      .window = 65535};
        tcp.checksum = Checksum().addPseudoHeader(ip, size).add(bytes(tcp)).add(data).value();
        std::vector<uint8_t> frame;
        frame.reserve(1600);
        appendBytes(frame, EthernetHeader{.to = {2, 0, 0, 0, 0, 1}, .from = {2, 0, 0, 0, 0, 2}, .type = typeIp});
        appendBytes(frame, ip);
        appendBytes(frame, tcp);
        appendBytes(frame, data);
        line_.arriving.push_back({std::move(frame), {}});
        station_.device.settle();
    }
    void readAnswers() {
        for (const TestPacket& packet : line_.sent) {
            ByteReader reader(packet.bytes);
            reader.skip(sizeof(EthernetHeader) + sizeof(IpHeader));
            auto tcp = reader.read<TcpHeader>();
            acknowledged = tcp.acknowledgement;
            window = tcp.window;
            bool isSyn = tcp.flags & TcpHeader::syn;
            known = tcp.sequence + (isSyn ? 1 : uint32_t(reader.left()));
        }
        line_.sent.clear();
    }

    uint32_t own = 1, known = 0;
    uint32_t acknowledged = 0, window = 0;

private:
    template <class Record> static std::span<const uint8_t> bytes(const Record& record) {
        return {reinterpret_cast<const uint8_t*>(&record), sizeof record};
    }

    Station& station_;
    TestTransport& line_;
};

void hostToDevice(benchmark::State& state) {
    Station station(1, "");
    ScriptedHost host(station);
    std::vector<uint8_t> segment(1024, 'x');
    for (auto _ : state) {
        station.received.clear();
        while (station.received.size() < megabyte) {
            for (; host.own + segment.size() <= host.acknowledged + host.window; host.own += uint32_t(segment.size()))
                host.send(TcpHeader::acknowledge | TcpHeader::push, segment);
            station.work();
            host.readAnswers();
        }
    }
    state.SetBytesProcessed(state.iterations() * megabyte);
}
BENCHMARK(hostToDevice)->Unit(benchmark::kMillisecond);

void deviceToHost(benchmark::State& state) {
    Station station(1, randomMegabyte(1));
    ScriptedHost host(station);
    for (auto _ : state) {
        station.sent = 0;
        uint32_t end = host.known + megabyte;
        while (host.known != end) {
            station.work();
            host.readAnswers();
            host.send(TcpHeader::acknowledge, {});
        }
    }
    state.SetBytesProcessed(state.iterations() * megabyte);
}
BENCHMARK(deviceToHost)->Unit(benchmark::kMillisecond);

}
