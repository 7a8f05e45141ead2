#pragma once

#include "common/protocol/messages.h"
#include "simulator/device/host.h"
#include "simulator/host/wakeup.h"
#include "system/errors.h"

#include <optional>
#include <set>

// Commands for the device come to the computer's own UDP port 65535. Good for uploads and debugging; the application
// gets no network of its own.
class UdpTransport : public Transport {
public:
    explicit UdpTransport(DeviceHost& log, uint16_t port = protocol::devicePort, uint32_t ip = network::anyAddress)
        : log_(log), local_{ip, port} {}
    void takeOver(int socket); // unless it has another address
    int keepSocket() const { return socket_ ? socket_->keep() : -1; }
    uint16_t port() const { return socket_->local().port; }
    int descriptor() const { return socket_ ? socket_->descriptor() : -1; }

    bool open() override;
    bool isUp() override { return socket_.has_value(); }
    bool isRaw() const override { return false; }
    network::MacAddress macAddress() override;
    std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address& from) override;
    bool send(std::span<const uint8_t> packet, network::Address to) override;
    void wait(int milliseconds) override { wakeup_.wait(descriptor(), milliseconds); }
    void wake() override { wakeup_.wake(); }

private:
    enum Action { binding, receiving, sending };
    bool isNewFailure(Action action, LONG reason) { return failures_.insert({action, reason}).second; }

    DeviceHost& log_;
    network::Address local_;
    std::optional<network::UdpSocket> socket_;
    std::set<std::pair<Action, LONG>> failures_; // that were logged: strangers can repeat them at will
    Wakeup wakeup_;
};
