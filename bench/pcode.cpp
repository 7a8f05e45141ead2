// How fast the P-code machine runs: simple instructions a second, and a loop over global variables.

#include "common/pcode/machine.h"

#include <benchmark/benchmark.h>

using namespace pcode;

namespace {

constexpr AddressWidths device{3, 4};
constexpr uint32_t i = 0x10, s = 0x14, rounds = 1'000'000;
constexpr unsigned instructionsPerRound = 16;

//     while i < rounds
//         i = i + 1
//         s = (s + i * 3) mod 65536
std::vector<uint8_t> loopOverGlobals() {
    std::vector<uint8_t> code;
    auto add = [&](int opcode, uint32_t operand = 0) { encode(code, device, uint8_t(opcode), operand); };
    add(LOA32, i);
    add(LOB8 | Immediate, 1);
    add(ADD);
    add(STO32, i);

    add(LOA32, i);
    add(LOB8 | Immediate, 3);
    add(MUL);
    add(LOB32, s);
    add(ADD);
    add(LOB32 | Immediate, 65536);
    add(MOD);
    add(STO32, s);

    add(LOA32, i);
    add(LOB32 | Immediate, rounds);
    add(CMP);
    add(JL, 0);
    add(RET);
    return code;
}

// Argument: 0 runs free, 1 in debug mode with 16 breakpoints that are never reached.
void globals(benchmark::State& state) {
    Machine machine(device, 0x1000);
    std::vector<uint8_t> code = loopOverGlobals();
    uint32_t end = uint32_t(code.size());
    code.resize(end + 16, HALT);
    machine.load(code);
    machine.change([&](DebugControl& control) {
        control.debugMode = state.range(0);
        for (uint32_t n = 0; n < 16; ++n)
            control.breakpoints.push_back(end + n);
    });
    for (auto _ : state) {
        machine.memory.write<uint32_t>(i, 0);
        if (machine.runHandler(0, [](int) { return false; }) != Stop::HandlerEnded)
            state.SkipWithError("stopped early");
    }
    state.counters["round"] =
        benchmark::Counter(rounds, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    state.counters["instructions"] =
        benchmark::Counter(rounds * instructionsPerRound, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(globals)->ArgName("debugged")->Arg(0)->Arg(1);

}
