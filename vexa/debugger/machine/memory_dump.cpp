#include "vexa/debugger/machine/memory_dump.h"

#include "system/text.h"

#include <algorithm>

namespace vexa {

std::string MemoryDump::Render(int charactersPerLine) const {
    const int digits = int(text::format("%04x", uint64_t(address) + std::max(length, 1u) - 1).size());
    uint32_t perLine = 16;
    while (perLine > 1 && charactersPerLine < int(4 * perLine) + digits + 4)
        perLine /= 2;

    std::string lines;
    for (uint32_t start = 0; start < length; start += perLine) {
        std::string field(4 * perLine + 1, ' ');
        for (uint32_t index = 0; index < std::min(perLine, length - start); ++index) {
            const uint8_t byte = bytes.empty() ? '?' : bytes[start + index];
            field[3 * index] = bytes.empty() ? '?' : "0123456789abcdef"[byte >> 4];
            field[3 * index + 1] = bytes.empty() ? '?' : "0123456789abcdef"[byte & 15];
            field[3 * perLine + 1 + index] = byte >= 0x20 && byte <= 0x7E ? char(byte) : '.';
        }
        lines += text::format("@%0*x  %s\n", digits, uint64_t(address) + start, field);
    }
    return lines;
}

}
