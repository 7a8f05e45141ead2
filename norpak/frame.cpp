#include "norpak/frame.h"

#include "common/protocol/messages.h"
#include "common/protocol/packets.h"
#include "system/bytes.h"

using namespace packets;

namespace {

template <class Header> std::span<const uint8_t> bytesIn(const Header& header) {
    return {reinterpret_cast<const uint8_t*>(&header), sizeof header};
}

}

std::vector<uint8_t> buildFrame(const FrameRoute& route, std::string_view payload) {
    EthernetHeader ethernet{route.device, route.adapter, typeIp};
    UdpHeader udp{.from = route.sender.port, .to = protocol::devicePort};
    udp.length = uint16_t(sizeof udp + payload.size());
    IpHeader ip{.timeToLive = 128, .protocol = protocolUdp, .from = route.sender.ip, .to = network::broadcastAddress};
    ip.length = uint16_t(sizeof ip + udp.length);

    ip.checksum = Checksum().add(bytesIn(ip)).value();
    udp.checksum = Checksum().addPseudoHeader(ip, udp.length).add(bytesIn(udp)).add(bytesOf(payload)).value();

    std::vector<uint8_t> frame;
    for (auto part : {bytesIn(ethernet), bytesIn(ip), bytesIn(udp), bytesOf(payload)})
        appendBytes(frame, part);
    return frame;
}

std::string_view payloadOf(std::span<const uint8_t> frame) {
    ByteReader reader(frame);
    reader.skip(sizeof(EthernetHeader));
    auto ip = reader.read<IpHeader>();
    // Lengths that are too small wrap around, and nothing is that long.
    reader.skip((ip.version & 15u) * 4 - sizeof ip); // options
    auto udp = reader.read<UdpHeader>();
    return textOf(reader.readBytes(udp.length - sizeof udp));
}
