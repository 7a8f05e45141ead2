#include "simulator/machine.h"

#include "simulator/device.h"

uint8_t Machine::DispatchSyscall(uint32_t number) {
    Syscall call(device_.memory);
    device_.syscalls.run(number, call);
    return call.status;
}

void Machine::showDebugText(std::string_view text) {
    if (device_.image.mailbox) device_.memory.setString(device_.image.mailbox, text);
}
