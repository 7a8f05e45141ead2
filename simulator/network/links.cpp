#include "simulator/network/links.h"

#include "simulator/device/device.h"
#include "simulator/ports/buffers.h"
#include "simulator/ports/ports.h"

#include <algorithm>
#include <string>

using namespace packets;

namespace {

constexpr int mostInFrame = 1436;
constexpr int pppReserve = 100; // for headers, flags and escapes

// PPP on a serial port: 7E FF 03, the protocol, the payload, a check sum, 7E. A byte that could be taken for something
// else follows 7D, with bit 5 turned over.
constexpr uint8_t pppFlag = 0x7E, pppEscape = 0x7D, pppTurned = 0x20;
constexpr uint8_t pppAddress = 0xFF, pppControl = 0x03;
constexpr size_t shortestPppFrame = 7;

uint16_t frameCheck(std::span<const uint8_t> bytes) {
    uint16_t sum = 0xFFFF;
    for (uint8_t byte : bytes) {
        sum ^= byte;
        for (int bit = 0; bit < 8; ++bit)
            sum = uint16_t(sum & 1 ? sum >> 1 ^ 0x8408 : sum >> 1);
    }
    return sum;
}
constexpr uint16_t goodCheck = 0xF0B8; // over a frame with its check sum

std::string escape(std::span<const uint8_t> frame) {
    std::string line(1, char(pppFlag));
    for (uint8_t byte : frame) {
        bool isSpecial = byte < 0x20 || byte == pppFlag || byte == pppEscape;
        if (isSpecial) line += char(pppEscape);
        line += char(isSpecial ? byte ^ pppTurned : byte);
    }
    return line + char(pppFlag);
}

std::vector<uint8_t> unescape(std::string_view line, size_t most) {
    std::vector<uint8_t> frame;
    for (size_t i = 0; i < line.size() && frame.size() < most; ++i) {
        bool isEscaped = uint8_t(line[i]) == pppEscape && i + 1 < line.size();
        frame.push_back(isEscaped ? uint8_t(line[++i]) ^ pppTurned : uint8_t(line[i]));
    }
    return frame;
}

}

Links::Links(Device& device) : device_(device), buffers_(device.part<BufferMemory>()) {}

uint32_t Links::ownIp(uint8_t interface) const {
    return interface == interfacePpp ? pppIp : interface == interfacePppoe ? pppoeIp : ip;
}

uint8_t Links::offered() const {
    return uint8_t(interfaceBit(interfaceNet) | (pppEnabled ? interfaceBit(interfacePpp) : 0) |
                   (pppoeSession ? interfaceBit(interfacePppoe) : 0));
}

uint16_t Links::mostToSend(uint8_t interface) const {
    if (interface != interfacePpp) return mostInFrame;
    return uint16_t(std::clamp(pppSpace(device_.part<Ports>().serial[pppPort].transmitSize()), 0, mostInFrame));
}

uint16_t Links::mostToReceive(uint8_t interface) const {
    if (interface != interfacePpp) return mostAccepted;
    return uint16_t(std::clamp(pppSpace(device_.part<Ports>().serial[pppPort].receiveSize()), 0, int(mostAccepted)));
}

int Links::pppSpace(uint32_t portSize) const {
    return int(std::min(portSize / 2, buffers_.pppFrameSize())) - pppReserve;
}

void Links::sendIp(const Route& route, IpHeader header, size_t payload) {
    header.length = uint16_t(sizeof header + payload);
    header.identification = ++identification_;
    WriteFrame(0, header);
    header.checksum = Checksum().add(packet(0, sizeof header)).value();
    WriteFrame(0, header);
    SendFrame(route, typeIp, sizeof header + payload);
}

void Links::SendFrame(const Route& route, uint16_t type, size_t size) {
    uint16_t pppProtocol = type == typeIp ? pppIpProtocol : type;
    if (route.interface == interfacePpp) return sendPpp(pppProtocol, packet(0, size));
    if (route.interface != interfaceNet && route.interface != interfacePppoe) return;

    size_t start = headers;
    if (route.interface == interfacePppoe) {
        struct {
            uint8_t version = 0x11, code = 0; // a frame of a session
            Big16 session, length, protocol;
        } header{.session = pppoeSession, .length = uint16_t(size + 2), .protocol = pppProtocol};
        static_assert(sizeof header == pppoeHeader);
        start -= sizeof header;
        std::memcpy(&frame_[start], &header, sizeof header);
        type = typePppoe;
    }
    EthernetHeader header{.to = route.mac, .from = device_.macAddress, .type = type};
    start -= sizeof header;
    std::memcpy(&frame_[start], &header, sizeof header);
    if (device_.host.transport().isRaw())
        device_.host.transport().send(std::span(frame_).subspan(start, headers - start + size), {});
}

bool Links::isPppoeSession(const MacAddress& from, std::span<const uint8_t> payload) const {
    std::lock_guard lock(device_.mutex);
    if (payload.size() < pppoeHeader || from != pppoeServer) return false;
    auto number = [&](size_t at) { return uint16_t(payload[at] << 8 | payload[at + 1]); };
    return pppoeSession && number(2) == pppoeSession && number(6) == pppIpProtocol;
}

// PPP.

void Links::sendPpp(uint16_t protocol, std::span<const uint8_t> payload) {
    std::vector<uint8_t> frame{pppAddress, pppControl, uint8_t(protocol >> 8), uint8_t(protocol)};
    frame.insert(frame.end(), payload.begin(), payload.end());
    auto check = uint16_t(~frameCheck(frame));
    frame.push_back(uint8_t(check));
    frame.push_back(uint8_t(check >> 8));

    PortObject& port = device_.part<Ports>().serial[pppPort];
    std::string line = escape(frame);
    if (line.size() > port.transmitSize() - port.written()) return;
    port.PortAppend(line);
    port.PortCommit();
}

std::optional<Links::PppFrame> Links::receivePpp() {
    PortObject& port = device_.part<Ports>().serial[pppPort];
    while (pppEnabled && port.receiveCount()) {
        std::string line = port.PortPeek(port.receiveCount());
        size_t begin = line.find_first_not_of(char(pppFlag), std::min(line.find(char(pppFlag)), line.size()));
        size_t end = line.find(char(pppFlag), begin);
        bool isWhole = begin != line.npos && end != line.npos;
        if (!isWhole) {
            // One that is longer than the device can hold never becomes whole.
            bool isHopeless = line.find(char(pppFlag)) == line.npos || line.size() >= buffers_.pppFrameSize();
            if (isHopeless) port.PortRead(line.size());
            return std::nullopt;
        }
        port.PortRead(end); // the flag at its end may begin the next one

        auto frame = unescape(std::string_view(line).substr(begin, end - begin), buffers_.pppFrameSize());
        if (frame.size() < shortestPppFrame || frameCheck(frame) != goodCheck) continue;
        if (frame[0] != pppAddress || frame[1] != pppControl) continue;
        return PppFrame{uint16_t(frame[2] << 8 | frame[3]), {frame.begin() + 4, frame.end() - 2}};
    }
    return std::nullopt;
}
