#pragma once
// The way to a device: through one of the computer's adapters.

#include "system/errors.h"
#include "system/network.h"

#include <functional>
#include <memory>
#include <string_view>
#include <variant>
#include <vector>

class DevicePort {
public:
    virtual ~DevicePort() = default;
    virtual void send(std::string_view request, const network::MacAddress& device) = 0;
};

// Hears every datagram that arrives at a port. It may destroy the port.
using DatagramHandler = std::function<void(std::string_view datagram)>;

// Opens a port on one adapter; none when that doesn't work.
using DeviceAdapter = std::function<std::unique_ptr<DevicePort>(DatagramHandler arrived)>;

// An adapter on which a Port(arguments..., arrived) is made; a SystemError means that this doesn't work.
template <class Port, class... Arguments> DeviceAdapter adapterWith(const Arguments&... arguments) {
    return [=](DatagramHandler arrived) -> std::unique_ptr<DevicePort> {
        try {
            return std::make_unique<Port>(arguments..., std::move(arrived));
        } catch (const errors::SystemError&) {
            return nullptr;
        }
    };
}

// A kind of way, and the adapters that it could take now.
struct DeviceTransport {
    std::string_view name; // for messages
    std::function<std::vector<DeviceAdapter>()> adapters;
    bool needsAnswer = false; // the only adapter need not be the one: the device's may come later
};

// Hears why a port has gone away. It may destroy the port.
using LossHandler = std::function<void(const errors::SystemError& reason)>;

// A way on which the address is not the device's MAC address but its place: "/dev/ttyUSB0", "10.0.0.7".
struct DeviceLine {
    std::string_view name; // for messages
    bool (*isPlace)(std::string_view text);
    std::unique_ptr<DevicePort> (*open)(std::string_view place, DatagramHandler arrived, LossHandler lost); // throws
    bool needsMac; // the device obeys only requests that name it
};

using DeviceWay = std::variant<DeviceTransport, DeviceLine>;
