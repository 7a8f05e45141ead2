// Services that fit no larger family, and an example of how every family joins the device: its state is a class made
// with the device, its system calls are lambdas that hold a reference to that state.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "system/host.h"

#include <chrono>

namespace {

// Memory cards. No card is ever in the simulated device's slot, so every operation fails with the status that a missing
// card gives there.
class MemoryCard {
public:
    explicit MemoryCard(Device&) {}

    enum Status : uint8_t { queryEmpty = 0, notMounted = 1, noFile = 3, notOpen = 4 };
    uint8_t fail(Status status) { return lastStatus = status; }

    uint8_t lastStatus = 0;
    uint8_t unit = 0;
};

void addClock(SyscallTable& syscalls) {
    syscalls.getter(177, [] { return uint8_t(1); }); // it runs
    syscalls.add(175, [](Syscall& call) {
        Host& host = Host::current();
        std::tm now = host.localTime(host.time());
        using namespace std::chrono;
        sys_days today = year(now.tm_year + 1900) / (now.tm_mon + 1) / now.tm_mday;
        call.SetResultWord(0, uint16_t((today - sys_days(2000y / 1 / 1)).count()));
        call.SetResultWord(4, uint16_t(now.tm_hour * 60 + now.tm_min));
        call.SetResultByte(8, uint8_t(now.tm_sec));
    });
}

void addMemoryCard(SyscallTable& syscalls, MemoryCard& card) {
    // Each call's result follows its arguments.
    auto operation = [&](uint32_t number, uint32_t resultPosition, MemoryCard::Status status) {
        syscalls.add(number, [&card, resultPosition, status](Syscall& call) {
            call.SetResultByte(resultPosition, card.fail(status));
        });
    };
    syscalls.getter(697, [&] { return card.lastStatus; });
    syscalls.getter(698, [] { return ""; });   // the current path
    operation(699, 0, MemoryCard::notMounted); // mount
    operation(700, 4, MemoryCard::notMounted); // change the path
    operation(701, 4, MemoryCard::notMounted); // create a file
    operation(702, 4, MemoryCard::noFile);     // delete one
    syscalls.getter(703, [&] { return card.unit; });
    syscalls.setter<uint8_t>(704, 255, [&](uint8_t unit) { card.unit = unit; });
    operation(705, 8, MemoryCard::noFile); // rename one, from, to
    syscalls.add(706, [](Syscall&) {});    // use the unit from now on
    operation(707, 4, MemoryCard::noFile); // open one
    syscalls.add(708, [&](Syscall& call) { // read up to so many characters
        card.fail(MemoryCard::notOpen);
        call.SetResultString(1, "");
    });
    operation(709, 4, MemoryCard::notOpen); // write a string
    operation(710, 0, MemoryCard::notOpen); // close
    for (uint32_t query = 711; query <= 715; ++query)
        operation(query, 0, MemoryCard::queryEmpty); // size, room, ...
}

}

void registerSmallServices(Device& device) {
    addClock(device.syscalls);
    addMemoryCard(device.syscalls, device.part<MemoryCard>());
    device.syscalls.getter(255, [&] { return device.host.serialNumber(); });
    device.syscalls.add(696, [&](Syscall& call) { device.panel.SetKeypadLabel(call.ArgByte(0), call.ArgString(1)); });
}
