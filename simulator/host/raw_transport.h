#pragma once

#include "simulator/host/udp_transport.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

struct pcap;

// The device's own Ethernet frames on one of the computer's adapters: the application has a network of its own. Needs
// the right to capture packets.
class RawTransport : public Transport {
public:
    // Without an adapter of that name the first one is taken.
    RawTransport(DeviceHost& log, std::string adapter) : log_(log), adapter_(std::move(adapter)) {}

    struct Adapter {
        std::string name, description;
    };
    static std::vector<Adapter> adapters(std::string& error);
    // Opens the adapter. What it gives is why the device would reach nobody; else nothing.
    std::string obstacle();
    void addPort(UdpTransport& port) { port_ = &port; } // an open one, where commands come too

    bool open() override;
    bool isUp() override;
    bool isRaw() const override { return true; }
    network::MacAddress macAddress() override;
    std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address& from) override;
    bool send(std::span<const uint8_t> frame, network::Address to) override;
    void wait(int milliseconds) override;
    void wake() override { wakeup_.wake(); }

private:
    bool fail(const std::string& message);
    bool failToOpen(const std::string& adapter, std::string_view reason);
    bool openAdapter(const Adapter& adapter);
    std::optional<network::Adapter> ownAdapter() const;

    struct Close {
        void operator()(pcap* capture) const;
    };

    DeviceHost& log_;
    std::string adapter_;
    std::unique_ptr<pcap, Close> capture_;
    UdpTransport* port_ = nullptr;
    std::string lastFailure_;
    std::set<std::string> failures_; // that were logged since the adapter was opened
    bool hasObstacle_ = false, wasOpen_ = false;
    Wakeup wakeup_;
};
