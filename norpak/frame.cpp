#include "norpak/frame.h"

#include "common/protocol/messages.h"
#include "platform/bytes.h"

namespace {

constexpr size_t ipStart = 14, udpStart = ipStart + 20, payloadStart = udpStart + 8;
constexpr uint8_t udpProtocol = 17;

class FrameWriter {
public:
    void mac(const network::MacAddress& address) { bytes_.insert(bytes_.end(), address.begin(), address.end()); }
    void byte(uint8_t value) { bytes_.push_back(value); }
    void word(uint32_t value) {
        byte(uint8_t(value >> 8));
        byte(uint8_t(value));
    }
    void ip(uint32_t address) {
        word(address >> 16);
        word(address);
    }
    void text(std::string_view text) { appendBytes(bytes_, bytesOf(text)); }
    void patchWord(size_t place, uint16_t value) {
        bytes_[place] = uint8_t(value >> 8);
        bytes_[place + 1] = uint8_t(value);
    }

    // The internet checksum of a part of the frame, which may begin with the sum of something else.
    uint16_t checksum(size_t from, size_t to, uint32_t sum = 0) const {
        for (size_t i = from; i < to; ++i)
            sum += (i - from) % 2 ? bytes_[i] : uint32_t(bytes_[i]) << 8;
        while (sum >> 16)
            sum = (sum & 0xFFFF) + (sum >> 16);
        return uint16_t(~sum);
    }
    size_t size() const { return bytes_.size(); }
    std::vector<uint8_t> take() { return std::move(bytes_); }

private:
    std::vector<uint8_t> bytes_;
};

uint32_t wordsOf(uint32_t ip) { return (ip >> 16) + (ip & 0xFFFF); }

}

std::vector<uint8_t> buildFrame(const FrameRoute& route, std::string_view payload) {
    const auto udpLength = uint32_t(payload.size() + payloadStart - udpStart);
    FrameWriter frame;

    frame.mac(route.device);
    frame.mac(route.adapter);
    frame.word(0x0800); // IPv4

    frame.byte(0x45);                             // version 4, a header of 5 words
    frame.byte(0);                                // type of service
    frame.word(udpLength + (udpStart - ipStart)); // total length
    frame.word(0);                                // identification
    frame.word(0);                                // fragment
    frame.byte(128);                              // time to live
    frame.byte(udpProtocol);
    const size_t ipChecksum = frame.size();
    frame.word(0);
    frame.ip(route.sender.ip);
    frame.ip(network::broadcastAddress);

    frame.word(route.sender.port);
    frame.word(protocol::devicePort);
    frame.word(udpLength);
    const size_t udpChecksum = frame.size();
    frame.word(0);
    frame.text(payload);

    frame.patchWord(ipChecksum, frame.checksum(ipStart, udpStart));
    const uint32_t pseudoHeader =
        wordsOf(route.sender.ip) + wordsOf(network::broadcastAddress) + udpProtocol + udpLength;
    frame.patchWord(udpChecksum, frame.checksum(udpStart, frame.size(), pseudoHeader));
    return frame.take();
}
