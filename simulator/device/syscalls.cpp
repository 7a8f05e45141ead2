#include "simulator/device/syscalls.h"

#include <stdexcept>

std::string Syscall::ArgString(uint32_t position) {
    uint32_t address = ArgDword(position);
    if (!memory.containsString(address)) status = statusOutOfRange;
    return memory.string(address);
}

uint8_t Syscall::ArgStringCapacity(uint32_t position) {
    uint32_t address = ArgDword(position);
    if (!memory.containsString(address)) status = statusOutOfRange;
    return memory.stringCapacity(address);
}

void Syscall::SetResultString(uint32_t position, std::string_view characters) {
    if (!memory.setString(ArgDword(position), characters)) status = statusOutOfRange;
}

void SyscallTable::add(uint32_t number, Handler handler) {
    if (number >= size || handlers_[number])
        throw std::logic_error("system call " + std::to_string(number) + " can't be added");
    handlers_[number] = std::move(handler);
}
