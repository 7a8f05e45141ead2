#pragma once
// What travels over a network: the headers of packets in the order of their bytes, and the sum that protects them.

#include "system/big_endian.h"
#include "system/network.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <span>

namespace packets {

using network::MacAddress;

constexpr MacAddress everyone{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};

enum EtherType : uint16_t { typeIp = 0x0800, typeArp = 0x0806, typePppoe = 0x8864 };

struct EthernetHeader {
    MacAddress to, from;
    Big16 type;
};

struct ArpPacket {
    enum Operation : uint16_t { request = 1, reply = 2 };
    Big16 hardware = 1, protocol = typeIp;
    uint8_t hardwareSize = 6, protocolSize = 4;
    Big16 operation{};
    MacAddress senderMac{};
    Big32 senderIp{};
    MacAddress targetMac{};
    Big32 targetIp{};
};

enum IpProtocol : uint8_t { protocolIcmp = 1, protocolTcp = 6, protocolUdp = 17 };

struct IpHeader {
    uint8_t version = 0x45; // and a length of 20 bytes
    uint8_t service = 0;
    Big16 length{}, identification{}, fragment{};
    uint8_t timeToLive = 255;
    uint8_t protocol = 0;
    Big16 checksum{};
    Big32 from{}, to{};
};

struct IcmpHeader {
    enum Type : uint8_t { echoReply = 0, echoRequest = 8 };
    uint8_t type = 0, code = 0;
    Big16 checksum{};
};

struct UdpHeader {
    Big16 from{}, to{}, length{}, checksum{};
};

struct TcpHeader {
    enum Flags : uint8_t { fin = 1, syn = 2, reset = 4, push = 8, acknowledge = 16 };
    Big16 from{}, to{};
    Big32 sequence{}, acknowledgement{};
    uint8_t offset = 0x50; // of the data, in units of 4 bytes, in the high nibble
    uint8_t flags = 0;
    Big16 window{}, checksum{}, urgent{};
};

static_assert(sizeof(EthernetHeader) == 14 && sizeof(ArpPacket) == 28 && sizeof(IpHeader) == 20 &&
              sizeof(UdpHeader) == 8 && sizeof(TcpHeader) == 20);

// The Internet checksum. Each part but the last has an even number of bytes.
class Checksum {
public:
    Checksum& add(std::span<const uint8_t> bytes) {
        for (uint32_t words; bytes.size() >= sizeof words; bytes = bytes.subspan(sizeof words)) {
            std::memcpy(&words, bytes.data(), sizeof words);
            sum_ += words;
        }
        for (size_t at = 0; at < bytes.size(); ++at)
            sum_ += uint32_t(bytes[at]) << 8 * (at % 2);
        return *this;
    }
    // What UDP and TCP protect besides their own bytes: the addresses, the protocol and the length.
    Checksum& addPseudoHeader(const IpHeader& ip, uint16_t length) {
        struct {
            Big32 from, to;
            Big16 protocol, length;
        } header{ip.from, ip.to, ip.protocol, length};
        return add({reinterpret_cast<const uint8_t*>(&header), sizeof header});
    }
    // 0 for a packet whose checksum is right.
    uint16_t value() const {
        uint64_t sum = sum_;
        while (sum >> 16)
            sum = (sum & 0xFFFF) + (sum >> 16);
        auto word = uint16_t(~sum);
        return uint16_t(word << 8 | word >> 8); // the words were added with their low byte first
    }

private:
    uint64_t sum_ = 0;
};

// Is a UDP datagram or TCP segment whole? An adapter that joins segments has checked them and leaves only the sum of
// the pseudo-header in place of the checksum. So does a sender on the same computer, whose packets no wire can damage.
inline bool isIntact(const IpHeader& ip, std::span<const uint8_t> packet, uint16_t checksum) {
    Checksum sum;
    sum.addPseudoHeader(ip, uint16_t(packet.size()));
    return checksum == uint16_t(~sum.value()) || !sum.add(packet).value();
}

}
