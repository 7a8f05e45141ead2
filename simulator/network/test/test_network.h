#pragma once
// A device on an Ethernet with one host, which the test plays:
//
//     host.sendTcp({.from = 5000, .to = 80, .sequence = 1000, .flags = syn});
//     auto answer = host.receive();
//     EXPECT_EQ(answer.tcp.flags, syn | ack);

#include "simulator/network/network.h"
#include "simulator/ports/buffers.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>
#include <optional>
#include <string>
#include <string_view>

struct NetworkTest : testing::Test {
    static constexpr uint8_t fin = 1, syn = 2, rst = 4, psh = 8, ack = 16;
    static constexpr uint32_t deviceIp = 0x0A000001, hostIp = 0x0A000002, otherIp = 0x0A000003;
    static constexpr network::MacAddress deviceMac{0, 1, 2, 3, 4, 5}, hostMac{2, 0, 0, 0, 0, 9};

    struct Frame {
        packets::EthernetHeader ethernet{};
        packets::ArpPacket arp{};
        packets::IpHeader ip{};
        packets::UdpHeader udp{};
        packets::TcpHeader tcp{};
        std::string options{}, data{};
    };

    NetworkTest() {
        device.testHost().network.raw = true;
        TestImage image{.code = {pcode::RET}};
        image.memory.m_dwGlobalAllocSize = 0x2000;
        device.startWith(image);
        device.settle();
        for (uint8_t code : {eventSocketCommand, eventSocketData, eventSocketState, eventSocketOverflow,
                             eventSocketRoom, eventSocketMessage})
            device.eventRules[code].begin = [this, begin = device.eventRules[code].begin](const Event& event) {
                Turn turn = begin(event);
                if (turn.action == Turn::runHandler && handlers[event.code]) handlers[event.code](event);
                return turn;
            };
        handlers[eventSocketState] = [this](const Event& event) { told_.push_back(event.parameters[1]); };
        setText(196, "10.0.0.1");
        setText(198, "255.255.255.0");
    }

    // The device.

    void select(uint8_t socket) { device.call(204, socket); }
    void set(uint32_t call, auto value) { device.call(call, value); }
    void setText(uint32_t call, std::string_view text) {
        device.memory.setString(text_, text);
        device.call(call, text_);
    }
    void givePages(uint8_t socket, std::initializer_list<uint16_t> pages) {
        select(socket);
        uint32_t number = 89;
        for (uint16_t count : pages)
            device.result<uint16_t>(number++, count);
        device.call(82);
    }
    // A socket that accepts everyone, with receive and transmit buffers.
    Socket& listen(uint8_t socket, SocketProtocol protocol, std::string_view ports, uint16_t pages = 8) {
        givePages(socket, {pages, pages});
        set(208, uint8_t(protocol));
        set(193, uint8_t(3));
        setText(211, ports);
        return sockets[socket];
    }
    std::string read(uint8_t socket, uint16_t most = 255) {
        select(socket);
        device.call(238, most, text_);
        return device.memory.string(text_);
    }
    void write(uint8_t socket, std::string_view text) {
        select(socket);
        for (size_t at = 0; at < text.size(); at += 100)
            setText(239, text.substr(at, 100));
        device.call(240);
    }
    void command(uint8_t socket, uint32_t call) {
        select(socket);
        device.call(call);
        device.settle();
    }
    void pass(int ticks) { device.settle(ticks); }

    // The host.

    void sendFrame(uint16_t type, std::span<const uint8_t> payload, network::MacAddress to = deviceMac) {
        std::vector<uint8_t> frame;
        appendBytes(frame, packets::EthernetHeader{.to = to, .from = hostMac, .type = type});
        appendBytes(frame, payload);
        lastFrame = frame;
        device.testHost().network.arriving.push_back({frame, {}});
        device.settle();
    }
    void sendIp(packets::IpHeader header, std::span<const uint8_t> payload, network::MacAddress to = deviceMac) {
        if (!header.from) header.from = hostIp;
        if (!header.to) header.to = deviceIp;
        if (!header.length) header.length = uint16_t(sizeof header + payload.size());
        header.checksum = packets::Checksum().add(bytes(header)).value();
        std::vector<uint8_t> packet;
        appendBytes(packet, header);
        appendBytes(packet, payload);
        sendFrame(packets::typeIp, packet, to);
    }
    void sendUdp(uint16_t from, uint16_t to, std::string_view data, packets::IpHeader ip = {}) {
        ip.protocol = packets::protocolUdp;
        std::vector<uint8_t> datagram;
        packets::UdpHeader header{.from = from, .to = to, .length = uint16_t(8 + data.size())};
        if (adapterChecks)
            header.checksum = pseudoSum({.protocol = ip.protocol, .from = hostIp, .to = deviceIp}, header.length);
        appendBytes(datagram, header);
        appendBytes(datagram, bytesOf(data));
        sendIp(ip, datagram, ip.to == network::broadcastAddress ? packets::everyone : deviceMac);
    }
    void sendTcp(packets::TcpHeader header, std::string_view data = {}, std::string_view options = {},
                 uint32_t from = hostIp) {
        header.offset = uint8_t((sizeof header + options.size()) / 4 << 4);
        std::vector<uint8_t> segment;
        appendBytes(segment, header);
        appendBytes(segment, bytesOf(options));
        appendBytes(segment, bytesOf(data));
        packets::IpHeader ip{.protocol = packets::protocolTcp, .from = from, .to = deviceIp};
        auto size = uint16_t(segment.size());
        header.checksum =
            adapterChecks ? pseudoSum(ip, size) : packets::Checksum().addPseudoHeader(ip, size).add(segment).value();
        std::memcpy(segment.data(), &header, sizeof header);
        sendIp(ip, segment);
    }

    // The device's adapter has checked what arrives, and says so in place of the checksum.
    bool adapterChecks = false;
    static uint16_t pseudoSum(const packets::IpHeader& ip, uint16_t size) {
        return uint16_t(~packets::Checksum().addPseudoHeader(ip, size).value());
    }

    // The oldest frame that the device has sent; everything in it must be sound.
    std::optional<Frame> next() {
        auto& sent = device.testHost().network.sent;
        if (sent.empty()) return std::nullopt;
        std::vector<uint8_t> bytes = std::move(sent.front().bytes);
        sent.erase(sent.begin());
        ByteReader reader(bytes);
        Frame frame{.ethernet = reader.read<packets::EthernetHeader>()};
        EXPECT_EQ(frame.ethernet.from, deviceMac);
        if (frame.ethernet.type == packets::typeArp) frame.arp = reader.read<packets::ArpPacket>();
        if (frame.ethernet.type == packets::typeIp) readIp(frame, reader);
        auto data = reader.readBytes(reader.left());
        frame.data.assign(data.begin(), data.end());
        EXPECT_FALSE(reader.failed());
        return frame;
    }
    Frame receive() {
        auto frame = next();
        EXPECT_TRUE(frame) << "the device has sent nothing";
        return frame.value_or(Frame{});
    }
    void expectNothing() { EXPECT_TRUE(device.testHost().network.sent.empty()); }
    // What the application has been told about the state of sockets.
    std::vector<int> codes() { return std::exchange(told_, {}); }

    template <class Record> static std::span<const uint8_t> bytes(const Record& record) {
        return {reinterpret_cast<const uint8_t*>(&record), sizeof record};
    }

    TestDevice device;
    std::vector<uint8_t> lastFrame;                                // from the host
    std::map<uint8_t, std::function<void(const Event&)>> handlers; // the application's, by event code
    Network& network = device.part<Network>();
    Sockets& sockets = network.table.sockets;
    BufferMemory& buffers = device.part<BufferMemory>();

private:
    uint32_t text_ = device.stringVariable("", 255);
    std::vector<int> told_;

    static void readIp(Frame& frame, ByteReader& reader) {
        frame.ip = reader.read<packets::IpHeader>();
        EXPECT_EQ(packets::Checksum().add(bytes(frame.ip)).value(), 0);
        EXPECT_EQ(frame.ip.length, 20 + reader.left());
        size_t start = reader.position();
        auto segment = reader.readBytes(reader.left());
        auto sum = packets::Checksum().addPseudoHeader(frame.ip, uint16_t(segment.size())).add(segment).value();
        reader.seek(start);
        if (frame.ip.protocol == packets::protocolUdp) {
            frame.udp = reader.read<packets::UdpHeader>();
            EXPECT_EQ(frame.udp.length, segment.size());
            EXPECT_EQ(sum, 0);
        } else if (frame.ip.protocol == packets::protocolTcp) {
            frame.tcp = reader.read<packets::TcpHeader>();
            auto options = reader.readBytes(frame.tcp.offset / 16 * 4 - 20);
            frame.options.assign(options.begin(), options.end());
            EXPECT_EQ(sum, 0);
        }
    }
};
