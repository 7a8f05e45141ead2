#pragma once
// Runs the application: takes its events, calls its handlers, serves its system calls, and obeys the debugger.

#include "common/pcode/machine.h"
#include "simulator/data_memory.h"
#include "simulator/events.h"

#include <cstdint>
#include <string_view>

class Device;

class Machine {
public:
    explicit Machine(Device& device) : device_(device) {}

    // For system calls; pc is the instruction behind the call.
    pcode::Registers registers;
    std::span<uint8_t, DataMemory::size> memoryBytes() { return std::span<uint8_t, DataMemory::size>(memory_); }

    // The event whose handler runs; its code is 0 while the application's start-up code does.
    const Event& event() const { return event_; }
    bool debugMode() const { return false; }
    // The application may run: no debugger holds it, no upload is under way.
    bool runRequested() const { return false; }

    // Debug images: shows a line of text in the debugger, which stops the machine after the system call.
    void showDebugText(std::string_view text);
    // Calls a service as the application would, with the arguments in data memory; returns its status.
    uint8_t DispatchSyscall(uint32_t number);

private:
    Device& device_;
    Event event_;
    std::vector<uint8_t> memory_ = std::vector<uint8_t>(DataMemory::size);
};
