#include "common/pcode/machine.h"

namespace pcode {

Machine::Machine(AddressWidths widths, size_t memorySize) : memory(memorySize), widths_(widths) { load({}); }

void Machine::load(std::span<const uint8_t> code) {
    codeSize_ = code.size();
    code_.assign(code.begin(), code.end());
    code_.resize(codeSize_ + longestInstruction, codeMark);
    opcodes_ = code_;
    forEachMark([&](uint32_t address) { opcodes_[address] = codeMark; });
}

void Machine::setStack(uint32_t start, uint32_t size) {
    uint64_t room = start < memory.size() ? memory.size() - start : 0;
    stackStart_ = start;
    depthLimit_ = uint8_t(std::min<uint64_t>({size / widths_.code, room / widths_.code, 255}));
}

bool Machine::pushCall(uint32_t address) {
    if (registers.callDepth >= depthLimit_) return false;
    putFrame(registers.callDepth++, address);
    return true;
}

uint32_t Machine::popCall() { return registers.callDepth > 0 ? frame(--registers.callDepth) : 0; }

Stop Machine::RunPCode(bool resetRegisters, bool checkFirst) {
    if (resetRegisters) registers.a = registers.b = registers.flags = 0;

    std::optional<Stop> stop;
    while (!stop) {
        if (controlChanged_.load(std::memory_order_relaxed)) obeyControl();
        if (checkFirst && obeyed_.pausesAt(registers.pc, registers.callDepth))
            stop = Stop::Paused;
        else
            stop = interpret();
        checkFirst = true;
    }
    if (obeyed_.debugMode && *stop != Stop::HandlerEnded && *stop != Stop::Syscall) {
        std::lock_guard lock(controlMutex_);
        control_.runFlag = obeyed_.runFlag = false;
    }
    return *stop;
}

DebugControl Machine::control() const {
    std::lock_guard lock(controlMutex_);
    return control_;
}

void Machine::obeyControl() {
    forEachMark([&](uint32_t address) { opcodes_[address] = code_[address]; });
    {
        std::lock_guard lock(controlMutex_);
        controlChanged_.store(false, std::memory_order_relaxed);
        obeyed_ = control_;
    }
    forEachMark([&](uint32_t address) { opcodes_[address] = codeMark; });
}

template <class Visit> void Machine::forEachMark(Visit&& visit) const {
    if (!obeyed_.debugMode) return;
    for (uint32_t address : obeyed_.breakpoints)
        if (address < codeSize_) visit(address);
    if (obeyed_.runTo && *obeyed_.runTo < codeSize_) visit(*obeyed_.runTo);
}

}
