// Numbers that don't fit the machine's registers, or that programs for 16-bit registers compute with: 32-bit integers
// and floats, and their texts. Operands are passed by reference, the result's place follows them.

#include "simulator/services/arithmetic.h"

#include "common/pcode/arithmetic.h"
#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/services/number_text.h"

#include <bit>
#include <cmath>
#include <concepts>
#include <string>

namespace {

constexpr uint32_t first = 0, second = 4; // positions of the operands

// Integers.

template <class Operation> void addUnary(SyscallTable& syscalls, uint32_t number, Operation operation) {
    syscalls.add(number,
                 [operation](Syscall& call) { call.SetResult(4, operation(call.ArgReferenced<uint32_t>(first))); });
}

template <class Operation> void addBinary(SyscallTable& syscalls, uint32_t number, Operation operation) {
    syscalls.add(number, [operation](Syscall& call) {
        auto a = call.ArgReferenced<uint32_t>(first), b = call.ArgReferenced<uint32_t>(second);
        call.SetResultDword(8, operation(a, b));
    });
}

// Division by zero leaves the result as it was.
template <class Operation> void addDivision(SyscallTable& syscalls, uint32_t number, Operation operation) {
    syscalls.add(number, [operation](Syscall& call) {
        auto a = call.ArgReferenced<uint32_t>(first), b = call.ArgReferenced<uint32_t>(second);
        if (b)
            call.SetResultDword(8, operation(a, b));
        else
            call.status = statusDivisionByZero;
    });
}

void addIntegers(SyscallTable& syscalls, pcode::Registers& registers) {
    addBinary(syscalls, 256, [](uint32_t a, uint32_t b) { return a + b; });
    addBinary(syscalls, 262, [](uint32_t a, uint32_t b) { return a - b; });
    addBinary(syscalls, 261, [](uint32_t a, uint32_t b) { return a * b; });
    addDivision(syscalls, 263, [](uint32_t a, uint32_t b) { return a / b; });
    addDivision(syscalls, 264, pcode::divideSigned);
    addDivision(syscalls, 265, [](uint32_t a, uint32_t b) { return a % b; });
    addDivision(syscalls, 266, pcode::moduloSigned);
    addUnary(syscalls, 267, [](uint32_t a) { return 0 - a; });
    addBinary(syscalls, 268, [](uint32_t a, uint32_t b) { return a & b; });
    addBinary(syscalls, 269, [](uint32_t a, uint32_t b) { return a | b; });
    addBinary(syscalls, 270, [](uint32_t a, uint32_t b) { return a ^ b; });
    addUnary(syscalls, 271, [](uint32_t a) { return ~a; });
    syscalls.add(272, [&registers](Syscall& call) {
        registers.flags = pcode::compare(call.ArgReferenced<uint32_t>(first), call.ArgReferenced<uint32_t>(second));
    });
}

// Floats. An application that nobody debugs goes on behind a fault, so each operation gives a result for any operand:
// what is invalid makes invalid what is computed with it.

float floatOperand(Syscall& call, uint32_t position) {
    auto bits = call.ArgReferenced<uint32_t>(position);
    if (FloatBytesInvalid(bits)) call.status = statusFloatError;
    return std::bit_cast<float>(bits);
}

void storeResult(Syscall& call, uint32_t position, float value) {
    const uint32_t bits = std::isnan(value) ? floatNoNumber : std::bit_cast<uint32_t>(value);
    call.SetResultDword(position, bits);
    if (FloatBytesInvalid(bits)) call.status = statusFloatError;
}
template <std::integral T> void storeResult(Syscall& call, uint32_t position, T value) {
    call.SetResult(position, value);
}

template <class Operation> void addFloatBinary(SyscallTable& syscalls, uint32_t number, Operation operation) {
    syscalls.add(number, [operation](Syscall& call) {
        float a = floatOperand(call, first), b = floatOperand(call, second);
        storeResult(call, 8, operation(a, b));
    });
}

template <class Operation> void addFloatUnary(SyscallTable& syscalls, uint32_t number, Operation operation) {
    syscalls.add(number, [operation](Syscall& call) { storeResult(call, 4, operation(floatOperand(call, first))); });
}

// What is no number equals nothing, and is less than every number: `average > limit` is false.
uint8_t compareFloats(float a, float b) {
    if (a == b) return pcode::flagZ;
    return a < b || std::isnan(a) ? pcode::flagC | pcode::flagO : 0;
}

void addFloats(SyscallTable& syscalls, pcode::Registers& registers) {
    addFloatBinary(syscalls, 273, [](float a, float b) { return a + b; });
    addFloatBinary(syscalls, 275, [](float a, float b) { return a - b; });
    addFloatBinary(syscalls, 274, [](float a, float b) { return a * b; });
    addFloatBinary(syscalls, 276, [](float a, float b) { return a / b; });
    addFloatUnary(syscalls, 281, [](float a) { return -a; });
    addFloatUnary(syscalls, 279, [](float a) { return pcode::wholePart(a); });
    addFloatUnary(syscalls, 280, [](float a) { return uint16_t(pcode::wholePart(a)); });
    syscalls.add(282, [&registers](Syscall& call) {
        float a = floatOperand(call, first), b = floatOperand(call, second);
        registers.flags = compareFloats(a, b);
    });
    addUnary(syscalls, 277, [](uint32_t a) { return float(int32_t(a)); });
    addUnary(syscalls, 278, [](uint32_t a) { return float(a); });
    syscalls.add(577, [&registers](Syscall& call) { call.SetResult(0, float(registers.b)); });
    syscalls.add(578, [&registers](Syscall& call) { call.SetResult(0, float(int32_t(registers.b))); });
}

// Texts.

template <class Format> void addText(SyscallTable& syscalls, uint32_t number, Format format) {
    syscalls.add(number,
                 [format](Syscall& call) { call.SetResultString(4, format(call.ArgReferenced<uint32_t>(first))); });
}

void addTexts(SyscallTable& syscalls) {
    addText(syscalls, 283, [](uint32_t value) { return std::to_string(value); });
    addText(syscalls, 284, [](uint32_t value) { return std::to_string(int32_t(value)); });
    addText(syscalls, 285, [](uint32_t value) { return "&h" + integerText(value, 16); });
    addText(syscalls, 286, [](uint32_t value) { return "&b" + integerText(value, 2); });
    syscalls.add(294, [](Syscall& call) { call.SetResultDword(4, parseInteger(call.ArgString(0))); });
}

}

void registerArithmeticServices(Device& device) {
    addIntegers(device.syscalls, device.machine.registers);
    addFloats(device.syscalls, device.machine.registers);
    addTexts(device.syscalls);
}
