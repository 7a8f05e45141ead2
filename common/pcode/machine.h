#pragma once
// The machine that runs P-code: two 32-bit registers, a data memory, a call stack inside it, and a debugger's control.
// It knows nothing of devices. To run a procedure in a test:
//
//     Machine machine({.code = 3, .data = 4}, 0x1000);
//     machine.load(code);
//     machine.setStack(0x800, 60);
//     Stop stop = machine.runHandler(entry, [&](uint16_t syscall) { return true; });
//     EXPECT_EQ(stop, Stop::HandlerEnded);
//     EXPECT_EQ(machine.memory.read<uint16_t>(0x10), 42);
//
// One thread runs the machine. Everything but control() and change() belongs to that thread, or to anybody while the
// machine stands still.

#include "common/pcode/data_memory.h"
#include "common/pcode/instructions.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

namespace pcode {

// Why the machine stands still; debuggers get these numbers.
enum class Stop : uint8_t {
    HandlerEnded = 0,   // RET at the depth at which the handler started; pc stays on it
    Paused = 1,         // breakpoint, end of a step, or the run flag was cleared; pc is the next instruction
    DivisionByZero = 2, // only in debug mode; A is 0 and pc behind the instruction
    BadInstruction = 3, // pc behind the opcode; or, only in debug mode, pc has left the code
    BadStore = 4,       // nothing was stored; pc behind the instruction
    CallDepth = 6,      // the call stack is full; pc behind the opcode
    Syscall = 8,        // `syscall` has the number; pc behind the instruction
};

constexpr uint8_t flagZ = 1; // A equals B
constexpr uint8_t flagC = 2; // A is below B, both unsigned
constexpr uint8_t flagO = 4; // A is less than B, both signed

struct Registers {
    uint32_t a = 0;
    uint32_t b = 0;
    uint8_t flags = 0;
    uint32_t pc = 0;
    uint8_t callDepth = 0;   // calls that are open
    uint8_t handlerBase = 0; // the call depth at which the running handler started
};

// What a debugger asks of the machine.
struct DebugControl {
    // Without debug mode nothing below counts: the machine runs until its program stops it.
    bool debugMode = false;
    // While clear, the machine pauses after (or, when it checks first, before) the next instruction. Every stop but
    // HandlerEnded and Syscall clears it.
    bool runFlag = true;

    std::vector<uint32_t> breakpoints{};
    std::optional<uint32_t> runTo{};

    // Pauses outside [start, start + length); with `depth`, only when no more than that many calls are open.
    struct Step {
        uint32_t start = 0;
        uint32_t length = 1;
        std::optional<uint8_t> depth{};

        bool endsAt(uint32_t pc, uint8_t callDepth) const {
            return pc - start >= length && (!depth || callDepth <= *depth);
        }
    };
    std::optional<Step> step{};

    // A running machine pauses before the instruction at `pc`.
    bool pausesAt(uint32_t pc, uint8_t callDepth) const {
        if (!debugMode) return false;
        return !runFlag || runTo == pc || std::ranges::count(breakpoints, pc) > 0 ||
               (step && step->endsAt(pc, callDepth));
    }
};

class Machine {
public:
    Machine(AddressWidths widths, size_t memorySize);

    DataMemory memory;
    Registers registers;
    uint16_t syscall = 0; // the number of the last SYSCALL or SYSCALL2

    // Code addresses count from the start of `code`, which is copied.
    void load(std::span<const uint8_t> code);

    // The call stack: `size` bytes from `start` in the data memory hold as many return addresses as fit, at most 255.
    void setStack(uint32_t start, uint32_t size);
    uint8_t depthLimit() const { return depthLimit_; }
    // Opens a call that returns to `address`; false when the stack is full.
    bool pushCall(uint32_t address);
    // Closes the last call and tells where it returns to.
    uint32_t popCall();

    // Runs from registers.pc to the next stop. With `checkFirst` a breakpoint on the first instruction pauses before
    // it, as at a handler's start and after a system call; without, that instruction is executed whatever the debugger
    // asks, which is how a paused machine goes on. Without debug mode a program counter that leaves the code ends the
    // handler and closes its calls.
    Stop RunPCode(bool resetRegisters, bool checkFirst);

    // Runs the procedure at `address` as a handler. `serve(number)` answers each system call and says whether to go on.
    template <class Serve> Stop runHandler(uint32_t address, Serve&& serve) {
        registers.pc = address;
        registers.handlerBase = registers.callDepth;
        Stop stop = RunPCode(true, true);
        while (stop == Stop::Syscall && serve(syscall))
            stop = RunPCode(false, true);
        return stop;
    }

    // From any thread, also while the machine runs; it obeys at its next jump, call or return.
    DebugControl control() const;
    template <class Change> void change(Change&& change) {
        std::lock_guard lock(controlMutex_);
        change(control_);
        controlChanged_.store(true, std::memory_order_relaxed);
    }

private:
    // Executes the instruction at registers.pc and all that follow it; nothing is returned when the control has
    // changed.
    std::optional<Stop> interpret();
    template <unsigned codeWidth, unsigned dataWidth> std::optional<Stop> interpretWith();

    void obeyControl();
    template <class Visit> void forEachMark(Visit&& visit) const;

    // The return address of an open call, counted from 0. A debugger can set a call depth that the stack has no room
    // for.
    uint32_t frame(uint8_t call) const {
        uint32_t at = stackStart_ + uint32_t(call) * widths_.code;
        uint32_t address = memory.read<uint16_t>(at);
        if (widths_.code == 3) address |= uint32_t(memory.read<uint8_t>(at + 2)) << 16;
        return address;
    }
    void putFrame(uint8_t call, uint32_t address) {
        uint32_t at = stackStart_ + uint32_t(call) * widths_.code;
        memory.write<uint16_t>(at, uint16_t(address));
        if (widths_.code == 3) memory.write<uint8_t>(at + 2, uint8_t(address >> 16));
    }

    static constexpr size_t longestInstruction = 6;
    static constexpr uint8_t codeMark = 0xFF; // no instruction

    const AddressWidths widths_;
    uint32_t stackStart_ = 0;
    uint8_t depthLimit_ = 0;

    // Operands are read from code_, opcodes from opcodes_: the same bytes with a mark at each breakpoint. Behind the
    // code both have marks enough for the longest instruction.
    size_t codeSize_ = 0;
    std::vector<uint8_t> code_;
    std::vector<uint8_t> opcodes_;

    DebugControl obeyed_; // the running machine's copy of control_
    DebugControl control_;
    mutable std::mutex controlMutex_;
    std::atomic<bool> controlChanged_ = false;
};

}
