// The wireless interface. Its settings are kept, but no module answers on the lines that they name: booting one fails,
// and every command is refused.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/dotted_text.h"
#include "simulator/network/network.h"
#include "simulator/ports/buffers.h"

#include <array>
#include <mutex>

namespace {

struct Wireless {
    explicit Wireless(Device&) {}

    uint8_t selectLine = 0, inputLine = 0, outputLine = 0, clockLine = 0;
    uint8_t networkMode = 0;      // 0 any, 1 infrastructure, 2 ad hoc
    uint8_t regulatoryDomain = 0; // 0 to 3
    network::MacAddress mac{};    // zeros: the module's own
    uint32_t ip = 0, netmask = 0, gateway = 0;
};

void addSettings(Device& device, Wireless& wireless) {
    SyscallTable& syscalls = device.syscalls;
    constexpr uint8_t lastLine = IoLines::count - 1;
    constexpr struct {
        uint32_t getter, setter;
        uint8_t Wireless::* setting;
        uint8_t maximum;
    } settings[] = {
        {535, 536, &Wireless::selectLine, lastLine}, {550, 551, &Wireless::inputLine, lastLine},
        {552, 553, &Wireless::outputLine, lastLine}, {554, 555, &Wireless::clockLine, lastLine},
        {582, 583, &Wireless::networkMode, 2},       {480, 481, &Wireless::regulatoryDomain, 3},
    };
    for (auto& [getter, setter, setting, maximum] : settings) {
        syscalls.getter(getter, [&wireless, setting] { return wireless.*setting; });
        syscalls.setter<uint8_t>(setter, maximum, [&wireless, setting](uint8_t value) { wireless.*setting = value; });
    }
}

void addAddresses(Device& device, Wireless& wireless) {
    SyscallTable& syscalls = device.syscalls;
    // An address can't change while a socket uses the interface.
    auto change = [&](uint32_t number, auto set) {
        syscalls.add(number, [&device, set](Syscall& call) {
            std::lock_guard lock(device.mutex);
            if (!device.part<Network>().table.isInUse(interfaceWln)) set(call.ArgString(0));
        });
    };
    syscalls.getter(470, [&] { return DottedText(wireless.mac); });
    change(471, [&](const std::string& text) { DottedParse(text, wireless.mac); });
    auto address = [&](uint32_t getter, uint32_t setter, uint32_t& place) {
        syscalls.getter(getter, [&place] { return network::ipText(place); });
        change(setter, [&place](const std::string& text) { parseDottedIp(text, place); });
    };
    address(472, 473, wireless.ip);
    address(537, 538, wireless.netmask);
    address(539, 540, wireless.gateway);
}

void addModule(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.getter(497, [] { return DottedText(network::MacAddress{}); }); // the peer
    syscalls.getter(498, [] { return ""; });
    syscalls.getter(504, [&] {
        BufferMemory& buffers = device.part<BufferMemory>();
        return buffers.BufferPages(buffers.wireless()) * DataMemory::pageSize;
    });
    // Booted, in test mode, the command in progress, associated, and what the module tells about itself.
    for (uint32_t number : {452, 468, 501, 457, 474, 496, 499, 500})
        syscalls.getter(number, [] { return uint8_t(0); });

    constexpr uint8_t refused = 1;
    constexpr struct {
        uint32_t number, resultPosition;
    } commands[] = {
        {451, 4},  // boot
        {456, 4},  // boot for tests
        {494, 1},  // set the power
        {489, 4},  // scan
        {580, 4},  // scan the channels of the regulatory domain
        {488, 10}, // join a network
        {475, 5},  // start an ad hoc network
        {502, 1},  // set the WEP keys
        {493, 7},  // set a key
        {581, 0},  // ask for the signal's strength
        {492, 0},  // leave the network
        {476, 5},  // stop the ad hoc network, named as for its start
        {469, 4},  // a command for tests
    };
    for (auto& [number, resultPosition] : commands)
        syscalls.add(number, [place = resultPosition](Syscall& call) { call.SetResultByte(place, refused); });
}

}

void registerWirelessServices(Device& device) {
    Wireless& wireless = device.part<Wireless>();
    addSettings(device, wireless);
    addAddresses(device, wireless);
    addModule(device);
}
