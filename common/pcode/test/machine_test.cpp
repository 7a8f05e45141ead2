#include "common/pcode/machine.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

using namespace pcode;

namespace {

// Widths of code and data addresses, in bytes.
class EveryWidth : public testing::TestWithParam<std::pair<int, int>> {
protected:
    AddressWidths widths{uint8_t(GetParam().first), uint8_t(GetParam().second)};
    Machine machine{widths, 0x1000};
    std::vector<uint8_t> code;

    static constexpr uint32_t stack = 0x800;

    void SetUp() override { machine.setStack(stack, 4 * widths.code); }

    uint32_t add(int opcode, uint32_t operand = 0, uint8_t field = 0) {
        uint32_t at = uint32_t(code.size());
        encode(code, widths, uint8_t(opcode), operand, field);
        return at;
    }
    // Runs the code from its start with the registers as they are.
    Stop run() {
        machine.load(code);
        machine.registers.pc = 0;
        return machine.RunPCode(false, true);
    }
    void debug(DebugControl control = {}) {
        control.debugMode = true;
        machine.change([&](DebugControl& current) { current = control; });
    }
};
INSTANTIATE_TEST_SUITE_P(Machine, EveryWidth,
                         testing::Values(std::pair{2, 2}, std::pair{2, 4}, std::pair{3, 2}, std::pair{3, 4}));

constexpr uint32_t value = 0x20;   // F1 F2 F3 F4
constexpr uint32_t pointer = 0x30; // to it
constexpr uint32_t far = 0x12345678;

struct OperationCase {
    int opcode;
    uint32_t operand;
    uint32_t a, b;
    uint32_t newA, newB;
    uint8_t field = 0;
};

const OperationCase operationCases[] = {
    {LOA8, value, 1, 2, 0xF1, 2},
    {LOA8 | Indirect, pointer, 1, 2, 0xF1, 2},
    {LOA8 | Immediate, 0x81, 1, 2, 0x81, 2},
    {LOA8I, value, 1, 2, 0xFFFFFFF1, 2},
    {LOA8I | Indirect, pointer, 1, 2, 0xFFFFFFF1, 2},
    {LOA8I | Immediate, 0x81, 1, 2, 0xFFFFFF81, 2},
    {LOA16, value, 1, 2, 0xF2F1, 2},
    {LOA16 | Indirect, pointer, 1, 2, 0xF2F1, 2},
    {LOA16 | Immediate, 0x8001, 1, 2, 0x8001, 2},
    {LOA16I, value, 1, 2, 0xFFFFF2F1, 2},
    {LOA16I | Indirect, pointer, 1, 2, 0xFFFFF2F1, 2},
    {LOA16I | Immediate, 0x8001, 1, 2, 0xFFFF8001, 2},
    {LOA32, value, 1, 2, 0xF4F3F2F1, 2},
    {LOA32 | Indirect, pointer, 1, 2, 0xF4F3F2F1, 2},
    {LOA32 | Immediate, far, 1, 2, far, 2},
    {LOB8, value, 1, 2, 1, 0xF1},
    {LOB8 | Indirect, pointer, 1, 2, 1, 0xF1},
    {LOB8 | Immediate, 0x81, 1, 2, 1, 0x81},
    {LOB8I, value, 1, 2, 1, 0xFFFFFFF1},
    {LOB8I | Indirect, pointer, 1, 2, 1, 0xFFFFFFF1},
    {LOB8I | Immediate, 0x81, 1, 2, 1, 0xFFFFFF81},
    {LOB16, value, 1, 2, 1, 0xF2F1},
    {LOB16 | Indirect, pointer, 1, 2, 1, 0xF2F1},
    {LOB16 | Immediate, 0x8001, 1, 2, 1, 0x8001},
    {LOB16I, value, 1, 2, 1, 0xFFFFF2F1},
    {LOB16I | Indirect, pointer, 1, 2, 1, 0xFFFFF2F1},
    {LOB16I | Immediate, 0x8001, 1, 2, 1, 0xFFFF8001},
    {LOB32, value, 1, 2, 1, 0xF4F3F2F1},
    {LOB32 | Indirect, pointer, 1, 2, 1, 0xF4F3F2F1},
    {LOB32 | Immediate, far, 1, 2, 1, far},
    {LEA, 0x8123, 1, 2, 0x8123, 2},

    // The word is F2F1: bits 5 to 8 are 0111, bits 4 to 7 are 1111.
    {LOABF, value, 1, 2, 0x7, 2, bitField(4, 5)},
    {LOABF | Indirect, pointer, 1, 2, 0xF, 2, bitField(4, 4)},
    {LOABFI, value, 1, 2, 0x7, 2, bitField(4, 5)},
    {LOABFI | Indirect, pointer, 1, 2, 0xFFFFFFFF, 2, bitField(4, 4)},
    {LOBBF, value, 1, 2, 1, 0xF2F1, bitField(16, 0)},
    {LOBBF | Indirect, pointer, 1, 2, 1, 1, bitField(1, 15)},
    {LOBBFI, value, 1, 2, 1, 0xFFFFF2F1, bitField(16, 0)},
    {LOBBFI | Indirect, pointer, 1, 2, 1, 0xFFFFFFFF, bitField(1, 15)},
    {MRGBF, 0, 0xFFFFFFF2, 0xFFFF, 0xFE5F, 0xFE1F, bitField(4, 5)},

    {NEG, 0, 5, 2, 0xFFFFFFFB, 2},
    {NOT, 0, 5, 2, 0xFFFFFFFA, 2},
    {AND, 0, 0xC, 0xA, 0x8, 0xA},
    {OR, 0, 0xC, 0xA, 0xE, 0xA},
    {XOR, 0, 0xC, 0xA, 0x6, 0xA},
    {ADD, 0, 0xFFFFFFFF, 2, 1, 2},
    {SUB, 0, 1, 2, 0xFFFFFFFF, 2},
    {MUL, 0, 0x10001, 0x10003, 0x40003, 0x10003},
    {DIV, 0, 0xFFFFFFF9, 2, 0x7FFFFFFC, 2},
    {DIVI, 0, uint32_t(-7), 2, uint32_t(-3), 2},
    {DIVI, 0, 0x80000000, uint32_t(-1), 0x80000000, uint32_t(-1)},
    {MOD, 0, 0xFFFFFFF9, 10, 9, 10},
    {MODI, 0, uint32_t(-7), 4, uint32_t(-3), 4},
    {MODI, 0, 0x80000000, uint32_t(-1), 0, uint32_t(-1)},
    {SHL, 0, 3, 33, 6, 33},
    {SHR, 0, 0x80000000, 31, 1, 31},
    {XCG, 0, 1, 2, 2, 1},
    {HALT, 0, 1, 2, 1, 2},
};

TEST_P(EveryWidth, OperationsLeaveTheirResultInTheRegisters) {
    machine.memory.write<uint32_t>(value, 0xF4F3F2F1);
    machine.memory.write<uint16_t>(pointer, value);
    for (auto& test : operationCases) {
        SCOPED_TRACE(testing::Message() << mnemonic(uint8_t(test.opcode)) << " " << test.opcode);
        code.clear();
        add(test.opcode, test.operand, test.field);
        uint32_t end = add(RET);
        machine.registers = {.a = test.a, .b = test.b, .flags = 5};
        EXPECT_EQ(run(), Stop::HandlerEnded);
        EXPECT_EQ(machine.registers.a, test.newA);
        EXPECT_EQ(machine.registers.b, test.newB);
        EXPECT_EQ(machine.registers.flags, 5);
        EXPECT_EQ(machine.registers.pc, end);
    }
}

TEST_P(EveryWidth, PointersAreAsWideAsDataAddresses) {
    Machine large{widths, 0x10100};
    large.memory.write<uint16_t>(value, 1);
    large.memory.write<uint16_t>(0x10000 + value, 2);
    large.memory.write<uint32_t>(pointer, 0x10000 + value);
    for (int opcode : {LOA16, LOABF, LOABFI, LOBBF, LOBBFI}) {
        code.clear();
        add(opcode | Indirect, pointer, bitField(4, 0));
        add(RET);
        large.load(code);
        large.registers = {};
        large.RunPCode(false, true);
        EXPECT_EQ(large.registers.a | large.registers.b, widths.data == 2 ? 1u : 2u) << mnemonic(uint8_t(opcode));
    }
}

TEST_P(EveryWidth, StoresWriteNoMoreThanTheirBytes) {
    struct {
        int opcode;
        uint32_t operand;
        uint32_t stored;
    } const cases[] = {
        {STO8, value, 0xEEEEEE78},  {STO8 | Indirect, pointer, 0xEEEEEE78},
        {STO16, value, 0xEEEE5678}, {STO16 | Indirect, pointer, 0xEEEE5678},
        {STO32, value, far},        {STO32 | Indirect, pointer, far},
    };
    for (auto& [opcode, operand, stored] : cases) {
        SCOPED_TRACE(opcode);
        machine.memory.write<uint64_t>(value, 0xEEEEEEEEEEEEEEEE);
        machine.memory.write<uint32_t>(pointer, value);
        code.clear();
        add(opcode, operand);
        add(RET);
        machine.registers = {.a = far};
        EXPECT_EQ(run(), Stop::HandlerEnded);
        EXPECT_EQ(machine.memory.read<uint32_t>(value), stored);
        EXPECT_EQ(machine.memory.read<uint32_t>(value + 4), 0xEEEEEEEE);
    }
}

// 32-bit values live in A alone, or in A and B as halves where data addresses have 16 bits.
TEST_P(EveryWidth, RegisterPairExistsOnlyWithNarrowData) {
    machine.memory.write<uint32_t>(value, 0xF4F3F2F1);
    machine.memory.write<uint16_t>(pointer, value);
    struct {
        int opcode;
        uint32_t operand;
        uint32_t a, b, newA, newB;
    } const cases[] = {
        {LOAB32, value, 1, 2, 0xF2F1, 0xF4F3},
        {LOAB32 | Indirect, pointer, 1, 2, 0xF2F1, 0xF4F3},
        {LOAB32 | Immediate, far, 1, 2, 0x5678, 0x1234},
        {EXT32I, 0, 0x8000, 2, 0x8000, 0xFFFF},
        {EXT32I, 0, 0x7FFF, 2, 0x7FFF, 0},
        {STOAB32, 0x40, 0x5678, 0x1234, 0x5678, 0x1234},
        {STOAB32 | Indirect, pointer, 0xFFFF5678, 0x1234, 0xFFFF5678, 0x1234},
    };
    for (auto& [opcode, operand, a, b, newA, newB] : cases) {
        SCOPED_TRACE(opcode);
        code.clear();
        add(opcode, operand);
        add(RET);
        machine.registers = {.a = a, .b = b};
        if (widths.data == 4) {
            EXPECT_EQ(run(), Stop::BadInstruction);
            continue;
        }
        EXPECT_EQ(run(), Stop::HandlerEnded);
        EXPECT_EQ(machine.registers.a, newA);
        EXPECT_EQ(machine.registers.b, newB);
    }
    if (widths.data == 2) {
        EXPECT_EQ(machine.memory.read<uint32_t>(0x40), far);
        EXPECT_EQ(machine.memory.read<uint32_t>(value), far);
    }
}

TEST_P(EveryWidth, ConditionalJumpsFollowTheComparison) {
    struct {
        uint32_t a, b;
        uint8_t flags;
        std::vector<int> taken;
    } const cases[] = {
        {7, 7, flagZ, {JMP, JZ, JGE, JLE, JAE, JBE}},
        {1, 2, flagC | flagO, {JMP, JNZ, JL, JLE, JB, JBE}},
        {2, 1, 0, {JMP, JNZ, JG, JGE, JA, JAE}},
        {1, uint32_t(-1), flagC, {JMP, JNZ, JG, JGE, JB, JBE}},
        {uint32_t(-1), 1, flagO, {JMP, JNZ, JL, JLE, JA, JAE}},
        {0x80000000, 0x7FFFFFFF, flagO, {JMP, JNZ, JL, JLE, JA, JAE}},
    };
    for (auto& [a, b, flags, taken] : cases) {
        for (int jump = JMP; jump <= JBE; ++jump) {
            SCOPED_TRACE(testing::Message() << mnemonic(uint8_t(jump)) << " after " << a << " and " << b);
            code.clear();
            add(CMP);
            add(jump, 1 + instructionSize(uint8_t(jump), widths) + 1);
            uint32_t passed = add(RET);
            add(RET);
            machine.registers = {.a = a, .b = b};
            EXPECT_EQ(run(), Stop::HandlerEnded);
            EXPECT_EQ(machine.registers.flags, flags);
            EXPECT_EQ(machine.registers.pc != passed, std::ranges::count(taken, jump) == 1);
        }
    }
}

// Of the bits that choose between direct, indirect and immediate, other operations take no notice.
TEST_P(EveryWidth, OpcodesOutsideTheTable) {
    auto after = [&](int opcode) {
        code = {uint8_t(opcode), RET, RET, RET, RET, RET, RET};
        machine.registers = {.a = 5, .b = 3};
        return run();
    };
    for (int opcode : {0x06, 0x46, 0x86, 0xC6}) {
        EXPECT_EQ(after(opcode), Stop::HandlerEnded);
        EXPECT_EQ(machine.registers.a, 8u) << opcode;
    }
    EXPECT_EQ(after(SYSCALL | 0xC0), Stop::Syscall);
    for (int opcode : {0x36, 0x3F, 0x90, 0xA9, 0xB5, 0xCA, 0xF5, 0xFF}) {
        EXPECT_EQ(after(opcode), Stop::BadInstruction) << opcode;
        EXPECT_EQ(machine.registers.pc, 1u);
    }
}

TEST_P(EveryWidth, CallsKeepTheirReturnAddressesInDataMemory) {
    uint32_t call = add(CALL, 0x100);
    uint32_t back = add(RET);
    code.resize(0x100);
    add(LOA8 | Immediate, 9);
    add(RET);

    EXPECT_EQ(run(), Stop::HandlerEnded);
    EXPECT_EQ(machine.registers.a, 9u);
    EXPECT_EQ(machine.registers.pc, back);
    EXPECT_EQ(machine.registers.callDepth, 0);
    EXPECT_EQ(machine.memory.read<uint16_t>(stack), back);
    EXPECT_EQ(machine.memory.read<uint8_t>(stack + widths.code), 0);

    machine.registers.callDepth = machine.depthLimit();
    machine.registers.pc = call;
    EXPECT_EQ(machine.RunPCode(false, false), Stop::CallDepth);
    EXPECT_EQ(machine.registers.pc, call + 1);

    machine.registers.callDepth = 0;
    EXPECT_TRUE(machine.pushCall(0x1234));
    EXPECT_EQ(machine.registers.callDepth, 1);
    EXPECT_EQ(machine.popCall(), 0x1234u);
}

TEST_P(EveryWidth, EndlessRecursionStopsAtTheDepthLimit) {
    add(CALL, 0);
    EXPECT_EQ(run(), Stop::CallDepth);
    EXPECT_EQ(machine.registers.callDepth, 4);
    EXPECT_EQ(machine.memory.read<uint32_t>(stack + 4 * widths.code), 0u);
}

TEST_P(EveryWidth, SystemCallsHandOverTheirNumber) {
    add(SYSCALL, 200);
    add(SYSCALL2, 700);
    add(RET);
    machine.load(code);
    std::vector<int> numbers;
    EXPECT_EQ(machine.runHandler(0, [&](int number) { return numbers.push_back(number), true; }), Stop::HandlerEnded);
    EXPECT_EQ(numbers, (std::vector{200, 700}));
    EXPECT_EQ(machine.runHandler(0, [](int) { return false; }), Stop::Syscall);
    EXPECT_EQ(machine.registers.pc, 2u);
}

TEST_P(EveryWidth, AddressesOutsideDataMemory) {
    struct {
        int opcode;
        uint32_t address;
        bool fits;
    } const stores[] = {
        {STO8, 0xFFF, true},  {STO8, 0x1000, false}, {STO16, 0xFFE, true},   {STO16, 0xFFF, false},
        {STO32, 0xFFC, true}, {STO32, 0xFFD, false}, {STO32, 0xFFFF, false},
    };
    for (auto& [opcode, address, fits] : stores) {
        SCOPED_TRACE(testing::Message() << mnemonic(uint8_t(opcode)) << " " << address);
        machine.memory.write<uint32_t>(0xFFC, 0);
        code.clear();
        add(opcode, address);
        uint32_t behind = add(RET);
        machine.registers = {.a = 0xFFFFFFFF};
        EXPECT_EQ(run(), fits ? Stop::HandlerEnded : Stop::BadStore);
        EXPECT_EQ(machine.memory.read<uint32_t>(0xFFC) != 0, fits);
        EXPECT_EQ(machine.registers.pc, behind);
    }

    machine.memory.write<uint32_t>(0xFFC, 0xFFFFFFFF);
    machine.memory.write<uint32_t>(pointer, 0xFFFFFFFF);
    for (auto [opcode, address] : {std::pair<int, uint32_t>{LOA8, 0x1000},
                                   {LOA16, 0xFFF},
                                   {LOA32, 0xFFFF},
                                   {LOA32 | Indirect, pointer},
                                   {LOABF, 0xFFF},
                                   {LOABF | Indirect, pointer}}) {
        code.clear();
        add(opcode, address);
        add(RET);
        machine.registers = {.a = 1};
        EXPECT_EQ(run(), Stop::HandlerEnded);
        EXPECT_EQ(machine.registers.a, 0u) << opcode;
    }
}

TEST_P(EveryWidth, DivisionByZeroStopsOnlyADebuggedMachine) {
    for (bool debugged : {false, true}) {
        if (debugged) debug();
        for (int opcode : {DIV, DIVI, MOD, MODI}) {
            code.clear();
            add(opcode);
            add(RET);
            machine.change([](DebugControl& control) { control.runFlag = true; });
            machine.registers = {.a = 7};
            EXPECT_EQ(run(), debugged ? Stop::DivisionByZero : Stop::HandlerEnded);
            EXPECT_EQ(machine.registers.a, 0u);
            EXPECT_EQ(machine.registers.pc, 1u);
        }
    }
}

TEST_P(EveryWidth, LeavingTheCodeEndsTheHandlerOrStopsTheDebuggedMachine) {
    for (int way : {HALT, JMP, RET}) {
        SCOPED_TRACE(mnemonic(uint8_t(way)));
        machine.change([](DebugControl& control) { control.debugMode = false; });
        code.clear();
        add(way, 0xFFFF);
        auto start = [&] {
            machine.registers = {};
            machine.pushCall(0x5000); // of the handler below
            machine.registers.handlerBase = 1;
            machine.pushCall(0x6000);
            return run();
        };
        EXPECT_EQ(start(), Stop::HandlerEnded);
        EXPECT_EQ(machine.registers.callDepth, 1);

        debug();
        EXPECT_EQ(start(), Stop::BadInstruction);
        EXPECT_EQ(machine.registers.pc, way == HALT ? 1u : way == JMP ? 0xFFFFu : 0x6000u);
        EXPECT_FALSE(machine.control().runFlag);
    }
}

// What the sanitizers would report: an access outside the code or the data.
TEST_P(EveryWidth, RandomCodeStaysInItsMemory) {
    std::mt19937 random(1);
    for (int program = 0; program < 200; ++program) {
        code.resize(1 + random() % 300);
        for (uint8_t& byte : code)
            byte = random() % 4 ? uint8_t(random() % 0x36) : uint8_t(random());
        machine.load(code);
        machine.registers = {};
        for (int step = 0; step < 300; ++step) {
            debug({.runFlag = false});
            Stop stop = machine.RunPCode(false, false);
            ASSERT_LE(machine.registers.callDepth, machine.depthLimit());
            if (stop == Stop::HandlerEnded || machine.registers.pc >= code.size())
                machine.registers.pc = random() % code.size();
        }
    }
}

// A procedure that counts A up in a loop of LOB8 1, ADD, JMP, called from address 0.
class Debugging : public EveryWidth {
protected:
    uint32_t behindCall = 0, loop = 0, addition = 0, jump = 0;

    void SetUp() override {
        EveryWidth::SetUp();
        add(CALL, 0x40);
        behindCall = add(HALT);
        add(RET);
        code.resize(0x40);
        loop = add(LOB8 | Immediate, 1);
        addition = add(ADD);
        jump = add(JMP, loop);
        machine.load(code);
    }
    // Goes on as after a run command; without a first check, as from a stop.
    Stop go(DebugControl control, bool checkFirst = false) {
        debug(control);
        return machine.RunPCode(false, checkFirst);
    }
};
INSTANTIATE_TEST_SUITE_P(Machine, Debugging, testing::Values(std::pair{2, 2}, std::pair{3, 4}));

TEST_P(Debugging, BreakpointsPauseBeforeTheirInstruction) {
    DebugControl control{.breakpoints = {0x3000, addition, 0}};
    EXPECT_EQ(go(control, true), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, 0u);
    EXPECT_FALSE(machine.control().runFlag);

    for (uint32_t count : {0, 1, 2}) {
        EXPECT_EQ(go(control), Stop::Paused);
        EXPECT_EQ(machine.registers.pc, addition);
        EXPECT_EQ(machine.registers.a, count);
    }
    EXPECT_EQ(go({.runTo = jump}), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, jump);
    EXPECT_EQ(machine.registers.a, 3u);
}

TEST_P(Debugging, BreakpointInsideAnOperandIsNoBreakpoint) {
    EXPECT_EQ(go({.breakpoints = {loop + 1, jump}}), Stop::Paused);
    EXPECT_EQ(machine.registers.a, 1u);
}

TEST_P(Debugging, ClearedRunFlagExecutesOneInstruction) {
    for (uint32_t expected : {loop, addition, jump, loop}) {
        EXPECT_EQ(go({.runFlag = false}), Stop::Paused);
        EXPECT_EQ(machine.registers.pc, expected);
    }
    EXPECT_EQ(go({.runFlag = false}, true), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, loop);
}

TEST_P(Debugging, StepsEndOutsideTheirRangeAndDepth) {
    code[loop] = RET; // the procedure returns at once
    machine.load(code);
    EXPECT_EQ(go({.step = DebugControl::Step{.start = 0, .length = behindCall}}), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, loop) << "into the call";

    machine.registers = {};
    EXPECT_EQ(go({.step = DebugControl::Step{.start = 0, .length = behindCall, .depth = 0}}), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, behindCall) << "over the call";

    machine.registers = {};
    EXPECT_EQ(go({.breakpoints = {loop}, .step = DebugControl::Step{.length = behindCall, .depth = 0}}), Stop::Paused);
    EXPECT_EQ(machine.registers.pc, loop) << "a breakpoint ends the step over the call";
}

TEST_P(Debugging, EndlessLoopOfAReleaseProgramCanBeStopped) {
    while (machine.registers.a == 0) { // on a busy computer it may be stopped before it has begun
        machine.change([](DebugControl& current) { current = {}; });
        std::thread debugger([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            debug({.runFlag = false});
        });
        EXPECT_EQ(machine.RunPCode(true, true), Stop::Paused);
        debugger.join();
    }
}

TEST_P(Debugging, UndefinedOpcodesCanHaveBreakpoints) {
    for (uint8_t opcode : {0x3F, 0xFF}) {
        code[behindCall] = opcode;
        machine.load(code);
        machine.registers = {.pc = behindCall};
        EXPECT_EQ(go({.breakpoints = {behindCall}}, true), Stop::Paused);
        EXPECT_EQ(go({.breakpoints = {behindCall}}), Stop::BadInstruction);
        EXPECT_EQ(machine.registers.pc, behindCall + 1);
    }
}

}
