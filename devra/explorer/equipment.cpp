#include "devra/explorer/equipment.h"

#include "system/files.h"
#include "system/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <sys/socket.h>
#include <unistd.h>

namespace {

std::string attribute(const std::string& path) {
    std::string line;
    std::getline(std::ifstream(path), line);
    return std::string(text::trim(line));
}

std::string driverOf(const std::string& device) {
    std::error_code hasNone;
    return std::filesystem::read_symlink(device + "driver", hasNone).filename();
}

// A port is a USB device's interface, or lies directly below one.
std::string productOrDriver(const std::string& device) {
    for (const char* product : {"../product", "../../product"})
        if (std::string name = attribute(device + product); !name.empty()) return name;
    // Newer kernels put two devices of their own between a built-in port and its hardware.
    std::string driver = driverOf(device);
    return driver == "port" ? driverOf(device + "../../") : driver;
}

bool mayCapture() {
    int socket = ::socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0);
    return socket >= 0 && close(socket) == 0;
}

bool canCreate(std::u16string_view progId) {
    return SUCCEEDED(com::guard([&] { com::create<IUnknown>(progId); }));
}

}

std::vector<SerialPort> listSerialPorts(const std::string& terminals) {
    std::vector<SerialPort> ports;
    for (std::string name : files::list(terminals)) {
        if (name.ends_with('/')) name.pop_back();
        const std::string folder = terminals + name + "/";
        bool isEmptySocket = name.starts_with("ttyS") && attribute(folder + "type") == "0";
        if (isEmptySocket || !files::exists(folder + "device")) continue;
        const std::string path = "/dev/" + name, maker = productOrDriver(folder + "device/");
        ports.push_back({path, maker.empty() ? path : text::format("%s (%s)", path, maker)});
    }
    // "ttyUSB2" before "ttyUSB10"
    std::ranges::sort(ports, [](auto& a, auto& b) { return strverscmp(a.name.c_str(), b.name.c_str()) < 0; });
    return ports;
}

bool isPacketCaptureAvailable() {
    static const bool isAvailable = mayCapture() && canCreate(u"norik.winpcapdevice");
    return isAvailable;
}
