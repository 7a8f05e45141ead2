#pragma once
// Builds a program through the interfaces, as a compiler would, and runs it in the machine:
//
//     const Operand x = global("x", int16);
//     define("twice", [&] { assign(x, apply(x, EKvBinOp_Add, x)); });
//     load();
//     write<int16_t>("x", 21);
//     run("twice");
//     EXPECT_EQ(read<int16_t>("x"), 42);

#include "modra/codegen/test/test_constants.h"
#include "testing/machine/program_machine.h"

#include <functional>

// Sets the address widths before any pointer type is made.
struct WithWidths : TestConstants {
    explicit WithWidths(int dataBits);

    const Ref<IKvCodeGenMgr> generator = com::get(*module, &IKvModule::get_CodeGenMgr);
};

// The parameter is the width of a data address: INSTANTIATE_TEST_SUITE_P(, Moves, bothWidths, nameOfWidth);
class TestProgram : public testing::TestWithParam<int>, public WithWidths {
public:
    using Operand = Ref<IKvCodeGenValue>;

    // The machine's system calls are declared.
    TestProgram();

    // Initialised like a global of a compiled program.
    Operand global(const std::string& name, const Type& type);
    Operand constant(const Value& value) const;
    Operand constant(LONG value) const { return constant(number(value)); }
    // Of a system call, a function or a global.
    Operand named(const std::string& name) const;

    // These leave their operands as they are.
    Operand apply(EKvUnOp kind, const Operand& operand) const;
    Operand apply(const Operand& left, EKvBinOp kind, const Operand& right) const;
    Operand apply(const Operand& left, EKvRelOp kind, const Operand& right) const;
    Operand member(const Operand& whole, const char* name) const;
    void assign(const Operand& target, const Operand& source) const;

    // Compiles `void name() { body }`.
    void define(const std::string& name, const std::function<void()>& body);
    // Why such a function can't be built or compiled; empty when it can.
    std::string failureOf(const std::function<void()>& body);

    // Saves and links what is there, and runs its initialisation.
    void load();
    void run(const std::string& name) { EXPECT_EQ(device.call(name), "") << name; }
    std::span<uint8_t> memoryOf(const std::string& name);
    template <class T> T read(const std::string& name) {
        return device.machine->memory.read<T>(device.addressOf(name));
    }
    template <class T> void write(const std::string& name, T value) {
        device.machine->memory.write(device.addressOf(name), value);
    }

    ProgramMachine device;

private:
    void declareSyscall(LONG number, const std::string& name, const std::string& parameters, const std::string& result);
    Type basicType(const std::string& name) const;
    void compile();

    ULONG_PTR platformSize_ = 0, localSize_ = 0;
};

inline const auto bothWidths = testing::Values(16, 32);
inline std::string nameOfWidth(const testing::TestParamInfo<int>& info) { return std::to_string(info.param) + "Bits"; }

inline Ref<IKvType> typeOf(const Ref<IKvCodeGenValue>& value) { return com::get(*value, &IKvCodeGenValue::get_Type); }
