#pragma once
// System calls: how an application asks the device for its services. platforms/simulator/simulator.kph lists them by
// their numbers, each with its arguments and what it does.
//
// The application stores the arguments one after the other from data address 0 on, without gaps, and behind them the
// data addresses where results go. Strings, arrays and structures are passed by their data address. For
// left$("hello", 2) the memory begins with
//   34 12 00 00   02   78 56 00 00      string at 0x1234, count, result string at 0x5678
// and the handler reads ArgString(0), ArgByte(4) and calls SetResultString(5, ...).

#include "simulator/device/data_memory.h"

#include <array>
#include <concepts>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>

// A status other than 0 and 1 stops a machine that is being debugged.
enum SyscallStatus : uint8_t {
    statusDone = 0,
    statusDivisionByZero = 2,
    statusHalted = 5,
    statusOutOfRange = 10,
    statusFloatError = 11,
};

// One system call in progress. Positions count from the start of the arguments. A data address that leads outside the
// memory reads as nothing, is never written, and leaves statusOutOfRange.
class Syscall {
public:
    explicit Syscall(DataMemory& memory) : memory(memory) {}

    DataMemory& memory;
    uint8_t status = statusDone;

    uint8_t ArgByte(uint32_t position) const { return memory.read<uint8_t>(position); }
    uint16_t ArgWord(uint32_t position) const { return memory.read<uint16_t>(position); }
    uint32_t ArgDword(uint32_t position) const { return memory.read<uint32_t>(position); }
    uint8_t ArgByteMax(uint32_t position, uint8_t maximum) const { return std::min(ArgByte(position), maximum); }
    std::string ArgString(uint32_t position);
    uint8_t ArgStringCapacity(uint32_t position);
    // The value whose data address is at `position`.
    template <class T> T ArgReferenced(uint32_t position) {
        uint32_t address = ArgDword(position);
        if (!memory.contains(address, sizeof(T))) status = statusOutOfRange;
        return memory.read<T>(address);
    }

    void SetResultByte(uint32_t position, uint8_t value) { SetResult(position, value); }
    void SetResultWord(uint32_t position, uint16_t value) { SetResult(position, value); }
    void SetResultDword(uint32_t position, uint32_t value) { SetResult(position, value); }
    void SetResultString(uint32_t position, std::string_view characters); // cut to the variable's capacity
    template <class T> void SetResult(uint32_t position, T value) {
        if (!memory.write(ArgDword(position), value)) status = statusOutOfRange;
    }
};

class SyscallTable {
public:
    static constexpr uint32_t size = 722;
    using Handler = std::function<void(Syscall&)>;

    void add(uint32_t number, Handler handler); // each number once

    // A property without arguments. The result is as wide as what `get` returns: uint8_t, uint16_t, uint32_t or text.
    // getter(703, [&] { return card.unit; });
    template <class Get> void getter(uint32_t number, Get get) {
        add(number, [get = std::move(get)](Syscall& call) {
            if constexpr (std::convertible_to<decltype(get()), std::string_view>)
                call.SetResultString(0, get());
            else
                call.SetResult(0, get());
        });
    }
    // setter<uint8_t>(704, 255, [&](uint8_t unit) { card.unit = unit; }); larger values become the maximum.
    template <std::unsigned_integral Value, class Set> void setter(uint32_t number, Value maximum, Set set) {
        add(number,
            [maximum, set = std::move(set)](Syscall& call) { set(std::min(call.memory.read<Value>(0), maximum)); });
    }

    bool has(uint32_t number) const { return number < size && handlers_[number]; }
    void run(uint32_t number, Syscall& call) const { // an empty slot does nothing
        if (has(number)) handlers_[number](call);
    }

private:
    std::array<Handler, size> handlers_;
};
