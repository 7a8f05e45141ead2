#pragma once
// Port objects: what serial ports and connection records have received and are about to send, in host memory.
//
// In datagram mode a port also remembers where each datagram ends, and who sent it.

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class Device;

class PortObject {
public:
    // What the connection layer attaches to a received datagram.
    struct DatagramInfo {
        std::array<uint8_t, 252> sender{};
        uint16_t port = 0;
        uint8_t interface = 0;
    };

    // Requests for pages of 256 bytes come true when all buffers are laid out anew.
    uint16_t receivePages = 0, transmitPages = 0;
    void PortRecreateBuffers();

    void PortSetDatagramMode(bool mode); // a change empties both buffers
    bool datagramMode() const { return datagramMode_; }
    void PortRedirect(PortObject* target) { target_ = target; } // what arrives is sent by the target; null: no more
    bool isRedirected() const { return target_; }
    void PortSetBlocked(uint8_t blocked) { blocked_ = blocked; } // nothing may arrive
    uint8_t PortBlocked() const { return blocked_; }

    // What arrives. False: none of it was taken.
    bool PortDeliver(std::span<const uint8_t> bytes);
    void PortAttachInfo(const DatagramInfo& info); // to the last delivery

    // What has arrived. A datagram must be made the current one before it can be read.
    std::string PortRead(size_t most); // removes it
    std::string PortPeek(size_t most) const;
    bool PortNextDatagram(); // false: none is left
    void PortClearReceive();
    const DatagramInfo* PortCurrentInfo() const { return datagramMode_ ? &current_.info : nullptr; }
    uint32_t currentLength() const { return current_.length; }
    uint32_t receiveSize() const { return target_ ? target_->transmitSize_ : receiveSize_; }
    uint32_t receiveCount() const;
    uint32_t receiveFree() const { return receiveSize() - receiveCount(); }

    // What is to be sent.
    void PortAppend(std::string_view bytes); // as far as they fit
    void PortCommit();
    uint32_t PortNextSendLength() const; // of the next datagram, or of the whole stream
    std::span<const uint8_t> nextToSend() const;
    void PortReleaseSent(uint32_t count);
    void PortClearTransmit();
    uint32_t transmitSize() const { return transmitSize_; }
    uint32_t written() const { return uint32_t(transmit_.size()); }
    uint32_t committed() const { return committed_; }

    // A threshold that has been reached and told is set to 0, which never is.
    void PortSetThreshold(uint16_t threshold) { threshold_ = threshold; }
    bool PortThresholdReached() const { return committed_ < threshold_; }

private:
    struct Datagram {
        uint32_t length = 0;
        DatagramInfo info;
    };

    bool datagramMode_ = false;
    uint8_t blocked_ = 0;
    PortObject* target_ = nullptr;

    std::string receive_;
    uint32_t receiveSize_ = 0;
    Datagram current_;
    std::deque<Datagram> queued_;

    std::string transmit_;
    uint32_t transmitSize_ = 0;
    uint32_t committed_ = 0;
    std::deque<uint32_t> committedDatagrams_; // lengths
    uint32_t threshold_ = 0;
};

// All of the device's port objects.
struct Ports {
    explicit Ports(Device&) {}

    std::array<PortObject, 4> serial;
    std::array<PortObject, 255> connections;

    // 1 to 4: serial ports, 22 to 37: the first connection records. Returns the number, or 0 when there is no such
    // target and the redirection has ended.
    uint8_t redirect(PortObject& port, uint8_t target);
    void recreateBuffers();
};
