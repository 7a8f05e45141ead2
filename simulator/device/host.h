#pragma once
// What the device asks of the computer that it runs on. The program and the tests implement it; clocks and random
// numbers come from system/host.h.

#include "system/network.h"
#include "system/text.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// The device's way to the network. All of it is called by the main loop, wake() by every thread.
class Transport {
public:
    virtual ~Transport() = default;
    virtual bool open() = 0; // tried again every half second; what fails is logged once
    virtual bool isUp() = 0; // something is connected
    // Raw: whole Ethernet frames for the TCP/IP stack. Otherwise, and where `from` or `to` is set: datagrams for the
    // monitor.
    virtual bool isRaw() const = 0;
    virtual network::MacAddress macAddress() = 0;
    // The packet's size, cut to the buffer; none when nothing waits. `from` stays empty for frames.
    virtual std::optional<size_t> receive(std::span<uint8_t> buffer, network::Address& from) = 0;
    virtual bool send(std::span<const uint8_t> packet, network::Address to) = 0;
    // Returns at a packet, at wake() or after the time.
    virtual void wait(int milliseconds) = 0;
    virtual void wake() = 0;
};

enum class RestartCause : uint8_t { user, application };

class DeviceHost {
public:
    virtual ~DeviceHost() = default;

    // The device's storage chips: "eeprom" (2048 bytes), "flash" (1 MB) and "fd" (4096 sectors of 264 bytes). Both
    // return the bytes done.
    virtual size_t ReadBackingFile(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) = 0;
    virtual size_t WriteBackingFile(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) = 0;

    virtual void LogMessage(std::string_view message) = 0; // every thread
    template <class... Values> void log(std::string_view format, const Values&... values) {
        LogMessage(text::format(format, values...));
    }

    virtual Transport& transport() = 0;
    virtual std::string serialNumber() = 0;
    virtual void sound(bool on) = 0;              // a beep of 800 Hz
    virtual void restart(RestartCause cause) = 0; // ends this power cycle and starts the next
};
