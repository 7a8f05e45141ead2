// The loop that executes instructions. Each operation ends with a jump of its own to the next one, so that the
// processor can predict what follows which; a switch in a loop runs at half the speed.

#include "common/pcode/arithmetic.h"
#include "common/pcode/machine.h"

#include <cstring>
#include <iterator>
#include <type_traits>
#include <utility>

namespace pcode {

namespace {

template <class T> T get(const uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template <unsigned width> uint32_t getCodeAddress(const uint8_t* from) {
    static_assert(width == 2 || width == 3);
    return width == 2 ? get<uint16_t>(from) : get<uint32_t>(from) & 0xFFFFFF;
}

// The data memory in two registers.
struct Memory {
    uint8_t* bytes;
    size_t size;

    bool holds(size_t address, size_t count) const { return address + count <= size; }
    template <class T> T load(uint32_t address) const {
        return holds(address, sizeof(T)) ? get<T>(bytes + address) : 0;
    }
    template <class T> bool store(uint32_t address, uint32_t value) const {
        if (!holds(address, sizeof(T))) return false;
        std::memcpy(bytes + address, &value, sizeof(T));
        return true;
    }
};

uint32_t fieldMask(uint8_t field) { return (1u << bitFieldCount(field)) - 1; }
uint32_t fieldOf(uint16_t word, uint8_t field) { return word >> bitFieldFirst(field) & fieldMask(field); }
uint32_t signedFieldOf(uint16_t word, uint8_t field) {
    unsigned unused = 32 - bitFieldCount(field);
    return uint32_t(int32_t(fieldOf(word, field) << unused) >> unused);
}

}

// clang-format off

// The operations in the order of their opcodes' low six bits. The two bits above choose a form of those under LOAD
// (direct, indirect, immediate) and STORE (direct, indirect) and mean nothing to those under ANY.
#define OPERATIONS(ANY, LOAD, STORE, NONE) \
    /* 00 */ ANY(CMP)    ANY(NEG)      ANY(NOT)      ANY(AND)     ANY(OR)       ANY(XOR)      ANY(ADD)     ANY(SUB) \
    /* 08 */ ANY(MUL)    ANY(DIV)      LOAD(LOA8)    LOAD(LOA8I)  LOAD(LOA16)   LOAD(LOB8)    LOAD(LOB8I)  LOAD(LOB16) \
    /* 10 */ STORE(STO8) STORE(STO16)  ANY(CALL)     ANY(JMP)     ANY(JZ)       ANY(JNZ)      ANY(JG)      ANY(JGE) \
    /* 18 */ ANY(JA)     ANY(JAE)      ANY(JL)       ANY(JLE)     ANY(JB)       ANY(JBE)      ANY(SYSCALL) ANY(RET) \
    /* 20 */ ANY(HALT)   ANY(LEA)      ANY(DIVI)     ANY(MOD)     ANY(MODI)     ANY(SYSCALL2) ANY(XCG)     ANY(SHL) \
    /* 28 */ ANY(SHR)    STORE(LOABF)  STORE(LOABFI) STORE(LOBBF) STORE(LOBBFI) ANY(MRGBF)    LOAD(LOAB32) STORE(STOAB32) \
    /* 30 */ ANY(EXT32I) LOAD(LOA16I)  LOAD(LOB16I)  LOAD(LOA32)  LOAD(LOB32)   STORE(STO32)  NONE()       NONE() \
    /* 38 */ NONE()      NONE()        NONE()        NONE()       NONE()        NONE()        NONE()

template <unsigned codeWidth, unsigned dataWidth> std::optional<Stop> Machine::interpretWith() {
#define SAME(name) &&name,
#define DIRECT(name) &&name##_direct,
#define INDIRECT(name) &&name##_indirect,
#define IMMEDIATE(name) &&name##_immediate,
#define UNDEFINED(...) &&undefined,
#define CHECK(...) &&check,
    static const void* const operations[] = {
        OPERATIONS(SAME, DIRECT, DIRECT, UNDEFINED) &&undefined,
        OPERATIONS(SAME, INDIRECT, INDIRECT, UNDEFINED) &&undefined,
        OPERATIONS(SAME, IMMEDIATE, UNDEFINED, UNDEFINED) &&undefined,
        OPERATIONS(SAME, UNDEFINED, UNDEFINED, UNDEFINED) &&marked,
    };
    // Leads every instruction past the check for the end of a step.
    static const void* const checks[] = {
        OPERATIONS(CHECK, CHECK, CHECK, CHECK) &&check,
        OPERATIONS(CHECK, CHECK, CHECK, CHECK) &&check,
        OPERATIONS(CHECK, CHECK, CHECK, CHECK) &&check,
        OPERATIONS(CHECK, CHECK, CHECK, CHECK) &&check,
    };
    static_assert(std::size(operations) == 256 && std::size(checks) == 256);

    const bool checksEach = obeyed_.debugMode && (obeyed_.step || !obeyed_.runFlag);
    const void* const* const next = checksEach ? checks : operations;
    const uint8_t* const opcodes = opcodes_.data();
    const uint8_t* const code = code_.data();
    const Memory data{memory.bytes().data(), memory.size()};
    uint32_t a = registers.a, b = registers.b;
    uint8_t flags = registers.flags, callDepth = registers.callDepth;
    size_t pc = registers.pc;
    std::optional<Stop> stop;

#define NEXT(size) do { pc += (size); goto *next[opcodes[pc]]; } while (false)
#define STOP(reason, size) do { stop = (reason); pc += (size); goto leave; } while (false)

    // Whatever the debugger asks, the first instruction is executed.
    if (pc >= codeSize_) goto outside;
    if (code[pc] == codeMark) goto undefined;
    goto *operations[code[pc]];

    using Pointer = std::conditional_t<dataWidth == 2, uint16_t, uint32_t>;
#define OPERAND(Type) get<Type>(code + pc + 1)
#define POINTED data.load<Pointer>(OPERAND(Pointer))

#define LOAD(name, target, Type) \
    name##_direct:    target = uint32_t(data.load<Type>(OPERAND(Pointer))); NEXT(1 + dataWidth); \
    name##_indirect:  target = uint32_t(data.load<Type>(POINTED)); NEXT(1 + dataWidth); \
    name##_immediate: target = uint32_t(OPERAND(Type)); NEXT(1 + sizeof(Type));
    LOAD(LOA8, a, uint8_t)
    LOAD(LOA8I, a, int8_t)
    LOAD(LOA16, a, uint16_t)
    LOAD(LOA16I, a, int16_t)
    LOAD(LOA32, a, uint32_t)
    LOAD(LOB8, b, uint8_t)
    LOAD(LOB8I, b, int8_t)
    LOAD(LOB16, b, uint16_t)
    LOAD(LOB16I, b, int16_t)
    LOAD(LOB32, b, uint32_t)
    LEA: a = OPERAND(Pointer); NEXT(1 + dataWidth);

#define STORE(name, value, Type) \
    name##_direct:   if (!data.store<Type>(OPERAND(Pointer), value)) goto badStore; NEXT(1 + dataWidth); \
    name##_indirect: if (!data.store<Type>(POINTED, value)) goto badStore; NEXT(1 + dataWidth);
    STORE(STO8, a, uint8_t)
    STORE(STO16, a, uint16_t)
    STORE(STO32, a, uint32_t)
    badStore: STOP(Stop::BadStore, 1 + dataWidth);

    // The pair AB, low half in A, is there where data addresses have 16 bits; elsewhere A and B do without it.
#define PAIR(value) do { uint32_t pair = (value); a = pair & 0xFFFF; b = pair >> 16; } while (false)
#define NARROW_ONLY if (dataWidth != 2) goto undefined
    LOAB32_direct:    NARROW_ONLY; PAIR(data.load<uint32_t>(OPERAND(Pointer))); NEXT(1 + dataWidth);
    LOAB32_indirect:  NARROW_ONLY; PAIR(data.load<uint32_t>(POINTED)); NEXT(1 + dataWidth);
    LOAB32_immediate: NARROW_ONLY; PAIR(OPERAND(uint32_t)); NEXT(5);
    STOAB32_direct:   NARROW_ONLY; if (!data.store<uint32_t>(OPERAND(Pointer), (a & 0xFFFF) | b << 16)) goto badStore; NEXT(1 + dataWidth);
    STOAB32_indirect: NARROW_ONLY; if (!data.store<uint32_t>(POINTED, (a & 0xFFFF) | b << 16)) goto badStore; NEXT(1 + dataWidth);
    EXT32I:           NARROW_ONLY; b = int16_t(a) < 0 ? 0xFFFF : 0; NEXT(1);

    // The field's byte stands before the address.
#define FIELD code[pc + 1]
#define FIELD_OPERAND get<Pointer>(code + pc + 2)
#define LOAD_FIELD(name, target, fieldOf) \
    name##_direct:   target = fieldOf(data.load<uint16_t>(FIELD_OPERAND), FIELD); NEXT(2 + dataWidth); \
    name##_indirect: target = fieldOf(data.load<uint16_t>(data.load<Pointer>(FIELD_OPERAND)), FIELD); NEXT(2 + dataWidth);
    LOAD_FIELD(LOABF, a, fieldOf)
    LOAD_FIELD(LOABFI, a, signedFieldOf)
    LOAD_FIELD(LOBBF, b, fieldOf)
    LOAD_FIELD(LOBBFI, b, signedFieldOf)
    MRGBF:
        b &= ~(fieldMask(FIELD) << bitFieldFirst(FIELD));
        a = (a & fieldMask(FIELD)) << bitFieldFirst(FIELD) | b;
        NEXT(2);

    CMP: flags = compare(a, b); NEXT(1);
    NEG: a = -a; NEXT(1);
    NOT: a = ~a; NEXT(1);
    AND: a &= b; NEXT(1);
    OR:  a |= b; NEXT(1);
    XOR: a ^= b; NEXT(1);
    ADD: a += b; NEXT(1);
    SUB: a -= b; NEXT(1);
    MUL: a *= b; NEXT(1);
    SHL: a <<= b & 31; NEXT(1);
    SHR: a >>= b & 31; NEXT(1);
    XCG: std::swap(a, b); NEXT(1);
    HALT: NEXT(1);

    DIV:  if (b == 0) goto divisionByZero; a /= b; NEXT(1);
    MOD:  if (b == 0) goto divisionByZero; a %= b; NEXT(1);
    DIVI: if (b == 0) goto divisionByZero; a = divideSigned(a, b); NEXT(1);
    MODI: if (b == 0) goto divisionByZero; a = moduloSigned(a, b); NEXT(1);
    divisionByZero:
        a = 0;
        if (obeyed_.debugMode) STOP(Stop::DivisionByZero, 1);
        NEXT(1);

    // Every loop of a program passes here: the place to notice that the debugger wants something.
#define JUMP(target) do { \
        pc = (target); \
        if (pc >= codeSize_) goto outside; \
        if (controlChanged_.load(std::memory_order_relaxed)) goto leave; \
        NEXT(0); \
    } while (false)
#define JUMP_IF(name, condition) \
    name: if (condition) JUMP(getCodeAddress<codeWidth>(code + pc + 1)); NEXT(1 + codeWidth);
    JUMP_IF(JMP, true)
    JUMP_IF(JZ, flags & flagZ)
    JUMP_IF(JNZ, !(flags & flagZ))
    JUMP_IF(JG, !(flags & (flagZ | flagO)))
    JUMP_IF(JGE, !(flags & flagO))
    JUMP_IF(JA, !(flags & (flagZ | flagC)))
    JUMP_IF(JAE, !(flags & flagC))
    JUMP_IF(JL, flags & flagO)
    JUMP_IF(JLE, flags & (flagZ | flagO))
    JUMP_IF(JB, flags & flagC)
    JUMP_IF(JBE, flags & (flagZ | flagC))

    CALL:
        if (callDepth >= depthLimit_) STOP(Stop::CallDepth, 1);
        putFrame(callDepth++, uint32_t(pc + 1 + codeWidth));
        JUMP(getCodeAddress<codeWidth>(code + pc + 1));
    RET:
        if (callDepth <= registers.handlerBase) STOP(Stop::HandlerEnded, 0);
        JUMP(frame(--callDepth));
    SYSCALL:  syscall = OPERAND(uint8_t); STOP(Stop::Syscall, 2);
    SYSCALL2: syscall = OPERAND(uint16_t); STOP(Stop::Syscall, 3);

    check:
        if (!obeyed_.runFlag || obeyed_.step->endsAt(uint32_t(pc), callDepth)) STOP(Stop::Paused, 0);
        goto *operations[opcodes[pc]];
    marked:
        if (pc >= codeSize_) goto outside;
        if (obeyed_.pausesAt(uint32_t(pc), callDepth)) STOP(Stop::Paused, 0);
    undefined:
        STOP(Stop::BadInstruction, 1);
    outside:
        if (obeyed_.debugMode) STOP(Stop::BadInstruction, 0);
        callDepth = registers.handlerBase;
        STOP(Stop::HandlerEnded, 0);

leave:
    registers.a = a;
    registers.b = b;
    registers.flags = flags;
    registers.pc = uint32_t(pc);
    registers.callDepth = callDepth;
    return stop;
}

// clang-format on

std::optional<Stop> Machine::interpret() {
    if (widths_.code == 2) return widths_.data == 2 ? interpretWith<2, 2>() : interpretWith<2, 4>();
    return widths_.data == 2 ? interpretWith<3, 2>() : interpretWith<3, 4>();
}

}
