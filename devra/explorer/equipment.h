#pragma once
// What this computer has for reaching devices. Tests hand in their own.

#include "system/com.h"

#include <functional>
#include <string>
#include <vector>

struct SerialPort {
    std::string name;         // "/dev/ttyUSB0"
    std::string friendlyName; // "/dev/ttyUSB0 (USB Serial Cable)"

    bool operator==(const SerialPort&) const = default;
};
std::vector<SerialPort> listSerialPorts(const std::string& terminals = "/sys/class/tty/");

// The raw-Ethernet device object is there, and this process has the right to use it.
bool isPacketCaptureAvailable();

struct Equipment {
    // Throws a ComError.
    std::function<Ref<IUnknown>(std::u16string_view progId)> create = [](std::u16string_view progId) {
        return com::create<IUnknown>(progId);
    };
    std::function<std::vector<SerialPort>()> serialPorts = [] { return listSerialPorts(); };
    bool canCapture = isPacketCaptureAvailable();
};
