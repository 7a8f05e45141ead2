#pragma once

#include "common/pcode/instructions.h"
#include "testing/devices/test_image.h"

// 40 lines that each add 1 to A and store it at 0x100, then an endless loop.
constexpr uint32_t counter = 0x100, firstLine = 2, lineSize = 6, lines = 40;
constexpr uint32_t line(uint32_t number) { return firstLine + number * lineSize; }
inline TestImage counting(std::string buildId) {
    using namespace pcode;
    TestImage image{.debug = true, .code = {LOB8 | Immediate, 1}, .buildId = std::move(buildId)};
    for (uint32_t i = 0; i < lines; ++i)
        image.add({ADD, STO32, 0, 1, 0, 0});
    image.add({JMP, uint8_t(line(lines)), 0, 0});
    image.constants.assign(1000, 'x');
    return image;
}
