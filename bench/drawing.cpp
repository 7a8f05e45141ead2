// How fast the simulated device draws: each round is one system call and shows its work.

#include "simulator/display/display.h"
#include "testing/devices/flash_disk_device.h"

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

// As large as the display, with 256 colours.
void pictureFromFlashDisk(benchmark::State& state) {
    constexpr uint32_t palettePlace = 54, pixels = palettePlace + 1024;
    std::string file(pixels + width * height, 'x');
    auto put = [&](size_t place, uint32_t value) { std::memcpy(&file[place], &value, sizeof value); };
    std::fill_n(file.begin(), palettePlace, '\0');
    file.replace(0, 2, "BM");
    put(10, pixels);
    put(14, 40); // the size of the header
    put(18, width);
    put(22, height);
    put(28, 8);

    FlashDiskDevice device;
    device.format();
    device.create("picture", file);
    device.files.FileOpen("picture");
    constexpr uint16_t corner = 0;
    for (auto _ : state)
        if (device.result<uint8_t>(19, 0u, corner, corner, corner, corner, width, height))
            state.SkipWithError("not shown");
}
BENCHMARK(pictureFromFlashDisk)->Unit(benchmark::kMicrosecond);

}
