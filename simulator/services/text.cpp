// Strings, and the texts of 16-bit numbers and floats.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/services/arithmetic.h"
#include "simulator/services/number_text.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>

namespace {

// Positions in strings count from 1, and 0 means 1 too.
size_t indexOf(uint8_t position) { return std::max<size_t>(position, 1) - 1; }

// Parts and places.

void addParts(SyscallTable& syscalls) {
    syscalls.add(520, [](Syscall& call) { call.SetResultString(5, call.ArgString(0).substr(0, call.ArgByte(4))); });
    syscalls.add(521, [](Syscall& call) {
        std::string text = call.ArgString(0);
        call.SetResultString(5, text.substr(text.size() - std::min<size_t>(text.size(), call.ArgByte(4))));
    });
    syscalls.add(522, [](Syscall& call) {
        std::string text = call.ArgString(0);
        size_t start = std::min(indexOf(call.ArgByte(4)), text.size());
        call.SetResultString(6, text.substr(start, call.ArgByte(5)));
    });
    syscalls.add(524, [](Syscall& call) { call.SetResultByte(4, uint8_t(call.ArgString(0).size())); });
}

uint8_t StringFind(const std::string& text, const std::string& pattern, uint8_t start, uint8_t occurrence) {
    if (pattern.empty()) return 0;
    size_t found = text.find(pattern, indexOf(start));
    for (; found != text.npos && occurrence > 1; --occurrence)
        found = text.find(pattern, found + 1);
    return uint8_t(found + 1); // 0 for npos
}

void addSearch(SyscallTable& syscalls, pcode::Registers& registers) {
    syscalls.add(525, [](Syscall& call) {
        call.SetResultByte(10, StringFind(call.ArgString(1), call.ArgString(5), call.ArgByte(0), call.ArgByte(9)));
    });
    syscalls.add(523, [&registers](Syscall& call) {
        int order = call.ArgString(0).compare(call.ArgString(4));
        registers.flags = order < 0 ? pcode::flagC : order > 0 ? 0 : pcode::flagZ;
        call.SetResultByte(8, order < 0 ? 255 : order > 0);
    });
}

// Changes.

std::string StringRepeat(const std::string& pattern, uint8_t count) {
    std::string text;
    while (!pattern.empty() && text.size() < count)
        text += pattern;
    return text.substr(0, count);
}

// From its position on the new text replaces the old one, and may go on behind its end.
void StringOverwrite(Syscall& call) {
    std::string text = call.ArgString(0), source = call.ArgString(5);
    size_t start = std::min(indexOf(call.ArgByte(4)), text.size());
    text.replace(start, source.size(), source);
    call.SetResultString(0, text);
    call.SetResultByte(9, uint8_t(call.ArgString(0).size()));
}

void addChanges(SyscallTable& syscalls) {
    syscalls.add(512, [](Syscall& call) { call.SetResultString(0, call.ArgString(4)); });
    syscalls.add(513, [](Syscall& call) { call.SetResultString(0, call.ArgString(0) + call.ArgString(4)); });
    syscalls.add(549, StringOverwrite);
    syscalls.add(24, [](Syscall& call) { call.SetResultString(5, StringRepeat(call.ArgString(1), call.ArgByte(0))); });
}

// Characters and bytes.

void addBytes(SyscallTable& syscalls) {
    syscalls.add(526, [](Syscall& call) {
        std::string text = call.ArgString(0);
        call.SetResultByte(4, text.empty() ? 0 : uint8_t(text[0]));
    });
    syscalls.add(527, [](Syscall& call) { call.SetResultString(1, std::string(1, char(call.ArgByte(0)))); });
    syscalls.add(22, [](Syscall& call) {
        auto add = [](uint32_t sum, char character) { return sum + uint8_t(character); };
        std::string text = call.ArgString(0);
        call.SetResultWord(4, uint16_t(std::accumulate(text.begin(), text.end(), 0u, add)));
    });
    syscalls.add(586, [](Syscall& call) {
        std::string text = call.ArgString(4);
        text.resize(call.ArgByte(8));
        auto target = call.memory.range(call.ArgDword(0), uint32_t(text.size()));
        if (target.size() == text.size())
            std::ranges::copy(text, target.begin());
        else
            call.status = statusOutOfRange;
    });
    syscalls.add(587, [](Syscall& call) {
        auto bytes = call.memory.range(call.ArgDword(4), std::min(call.ArgByte(8), call.ArgStringCapacity(0)));
        call.SetResultString(0, std::string(bytes.begin(), bytes.end()));
    });
}

// Numbers.

void addIntegerTexts(SyscallTable& syscalls, pcode::Registers& registers) {
    syscalls.add(514, [](Syscall& call) { call.SetResultWord(4, uint16_t(parseInteger(call.ArgString(0)))); });
    syscalls.add(516, [](Syscall& call) { call.SetResultString(2, std::to_string(call.ArgWord(0))); });
    syscalls.add(517, [](Syscall& call) { call.SetResultString(2, std::to_string(int16_t(call.ArgWord(0)))); });
    syscalls.add(518, [](Syscall& call) { call.SetResultString(2, "&h" + integerText(call.ArgWord(0), 16)); });
    syscalls.add(519, [](Syscall& call) { call.SetResultString(2, "&b" + integerText(call.ArgWord(0), 2)); });

    constexpr uint8_t bits = 31;
    syscalls.add(584, [](Syscall& call) {
        call.SetResultDword(5, call.ArgReferenced<uint32_t>(0) >> (call.ArgByte(4) & bits));
    });
    syscalls.add(585, [](Syscall& call) {
        call.SetResultDword(5, call.ArgReferenced<uint32_t>(0) << (call.ArgByte(4) & bits));
    });
    // Loading the register has already extended what was shorter.
    for (uint32_t number : {257, 258})
        syscalls.getter(number, [&registers] { return registers.b; });
}

void FloatToText(Syscall& call, uint8_t mode, uint8_t digits, uint32_t resultPosition) {
    constexpr uint8_t most = 160;
    auto value = call.ArgReferenced<float>(0);
    FloatForm form = mode == 0 ? FloatForm::shorter : mode == 1 ? FloatForm::exponent : FloatForm::plain;
    call.SetResultString(resultPosition, floatText(value, form, std::clamp<uint8_t>(digits, 1, most)));
    if (!std::isfinite(value)) call.status = statusFloatError;
}

void addFloats(SyscallTable& syscalls) {
    syscalls.add(287, [](Syscall& call) { FloatToText(call, call.ArgByte(4), call.ArgByte(5), 6); });
    syscalls.add(296, [](Syscall& call) { FloatToText(call, 0, 255, 4); });
    syscalls.add(288, [](Syscall& call) { call.SetResult(4, parseFloat(call.ArgString(0))); });
    syscalls.add(289, [](Syscall& call) { call.SetResultByte(4, FloatBytesInvalid(call.ArgReferenced<uint32_t>(0))); });
}

}

void registerTextServices(Device& device) {
    addParts(device.syscalls);
    addSearch(device.syscalls, device.machine.registers);
    addChanges(device.syscalls);
    addBytes(device.syscalls);
    addIntegerTexts(device.syscalls, device.machine.registers);
    addFloats(device.syscalls);
}
