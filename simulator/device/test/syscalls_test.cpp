#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

// "0 17 33-37"
std::string numbersWithoutService(const SyscallTable& syscalls) {
    std::string text;
    for (uint32_t first = 0; first < SyscallTable::size; ++first) {
        if (syscalls.has(first)) continue;
        uint32_t last = first;
        while (last + 1 < SyscallTable::size && !syscalls.has(last + 1))
            ++last;
        text += (text.empty() ? "" : " ") + std::to_string(first);
        if (last > first) text += "-" + std::to_string(last);
        first = last;
    }
    return text;
}

// 69 and 135, halt and doevents, are the machine's own. The others mean nothing on any device.
TEST(SyscallTable, HasEveryService) {
    TestDevice device;
    std::string numbers = numbersWithoutService(device.syscalls);
    std::cout << "system calls without a service: " << numbers << "\n";
    EXPECT_EQ(numbers,
              "0 17 20 33-37 66-69 72 80 87-88 104-105 126 135 138-166 176 252-254 295 297-302 306-307 349-354 365 "
              "398-401 409 418 422-423 449 453-455 466 576 597-602 607-608 610 612-623 625-627 629-630 646");
}

}
