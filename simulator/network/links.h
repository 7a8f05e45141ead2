#pragma once
// The device's links to a network, their addresses, and the packets that it sends over them.
//
// A packet is put together in one place, behind room for the longest link header:
//     links.WriteFrame(0, arpPacket);
//     links.SendFrame(route, packets::typeArp, sizeof arpPacket);

#include "common/protocol/packets.h"
#include "simulator/network/socket.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <vector>

class BufferMemory;
class Device;

// To the next hop.
struct Route {
    uint8_t interface = interfaceNet;
    network::MacAddress mac{};
};

class Links {
public:
    explicit Links(Device& device);

    static constexpr uint32_t firstIp = 0x01000001; // 1.0.0.1, until the application sets another
    static constexpr uint16_t mostAccepted = 1024;  // bytes of data in a packet that arrives

    uint32_t ip = firstIp;
    uint32_t gateway = 0, netmask = 0, pppIp = 0, pppoeIp = 0;
    network::MacAddress pppoeServer{};
    uint16_t pppoeSession = 0;
    uint8_t pppEnabled = 0, pppPort = 0;

    uint32_t ownIp(uint8_t interface) const;
    uint8_t offered() const; // a bit for each interface that the application may choose
    // Bytes of data that a packet may carry, out and in.
    uint16_t mostToSend(uint8_t interface) const;
    uint16_t mostToReceive(uint8_t interface) const;

    template <class Record> void WriteFrame(size_t offset, const Record& record) {
        std::memcpy(packet(offset, sizeof record).data(), &record, sizeof record);
    }
    std::span<uint8_t> packet(size_t offset, size_t size) { return std::span(frame_).subspan(headers + offset, size); }
    void SendFrame(const Route& route, uint16_t type, size_t size);
    // An IP packet whose payload stands behind the header's place; the rest of the header is filled in.
    void sendIp(const Route& route, packets::IpHeader header, size_t payload);

    // Does a frame belong to the PPPoE session? Its payload begins with pppoeHeader bytes of link headers.
    bool isPppoeSession(const network::MacAddress& from, std::span<const uint8_t> payload) const;
    static constexpr size_t pppoeHeader = 8;

    // The next frame from the serial port that PPP uses.
    struct PppFrame {
        uint16_t protocol = 0;
        std::vector<uint8_t> payload;
    };
    std::optional<PppFrame> receivePpp();
    static constexpr uint16_t pppIpProtocol = 0x0021;

private:
    void sendPpp(uint16_t protocol, std::span<const uint8_t> payload);
    int pppSpace(uint32_t portSize) const;

    static constexpr size_t headers = 22, longestPacket = 1500;

    Device& device_;
    const BufferMemory& buffers_;
    std::array<uint8_t, headers + longestPacket> frame_{};
    uint16_t identification_ = 0;
};
