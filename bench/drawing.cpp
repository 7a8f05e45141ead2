// How fast the simulated device draws: each round is one system call and shows its work.

#include "simulator/display.h"
#include "simulator/test/test_device.h"

#include <benchmark/benchmark.h>

namespace {

constexpr uint16_t width = Panel::width, height = Panel::height;

void fillDisplay(benchmark::State& state) {
    TestDevice device;
    for (auto _ : state)
        device.call(356, uint16_t(0), uint16_t(0), width, height);
}
BENCHMARK(fillDisplay)->Unit(benchmark::kMicrosecond);

void setPixel(benchmark::State& state) {
    TestDevice device;
    uint16_t x = 0;
    for (auto _ : state) {
        x = uint16_t((x + 1) % width);
        device.call(342, x, x, uint16_t(100));
    }
}
BENCHMARK(setPixel)->Unit(benchmark::kMicrosecond);

void wideDiagonal(benchmark::State& state) {
    TestDevice device;
    device.call(363, uint8_t(5));
    for (auto _ : state)
        device.call(357, uint16_t(0), uint16_t(0), width, height);
}
BENCHMARK(wideDiagonal)->Unit(benchmark::kMicrosecond);

}
