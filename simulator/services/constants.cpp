// The constants of the application: strings, numbers, and the jump tables of `switch`. They stay in its image until it
// loads them.

#include "simulator/device/device.h"
#include "simulator/device/services.h"

#include <algorithm>
#include <ranges>

namespace {

// The application's constants from `offset` on. What a call wants of them must be there, or it does nothing.
ByteReader constants(const Image& image, uint32_t offset) {
    ByteReader bytes = image.sectionBytes(MOFA_SECTION_RDATA);
    bytes.seek(offset);
    return bytes;
}

// A string as a variable would hold it: length, capacity, characters.
void LoadStringConstant(Syscall& call, const Image& image) {
    ByteReader bytes = constants(image, call.ArgDword(4));
    auto length = bytes.read<uint8_t>();
    bytes.skip(1);
    auto characters = bytes.readBytes(length);
    if (bytes.failed())
        call.status = statusOutOfRange;
    else
        call.SetResultString(0, textOf(characters));
}

void LoadConstantBlock(Syscall& call, const Image& image, uint32_t offset, uint32_t count) {
    auto bytes = constants(image, offset).readBytes(count);
    auto variable = call.memory.range(call.ArgDword(0), count);
    if (bytes.size() != count || variable.size() != count)
        call.status = statusOutOfRange;
    else
        std::ranges::copy(bytes, variable.begin());
}

// How far a `switch` jumps for a key. The table in the constants has its keys in order:
//   20 00   02 00   01 00 08 00   05 00 14 00      others 0x20, 2 entries, 1: 8, 5: 0x14
std::optional<uint16_t> jumpDistance(ByteReader table, uint16_t key) {
    auto otherwise = table.read<uint16_t>();
    auto count = table.read<uint16_t>();
    ByteReader entries(table.readBytes(count * 4u));
    if (table.failed()) return std::nullopt;
    auto entryAt = [&](uint32_t index) {
        entries.seek(index * 4);
        auto entryKey = entries.read<uint16_t>();
        return std::pair(entryKey, entries.read<uint16_t>());
    };
    auto indices = std::views::iota(0u, uint32_t(count));
    auto found = std::ranges::lower_bound(indices, key, {}, [&](uint32_t index) { return entryAt(index).first; });
    if (found == indices.end() || entryAt(*found).first != key) return otherwise;
    return entryAt(*found).second;
}

}

void registerConstantServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    const Image& image = device.image;
    pcode::Registers& registers = device.machine.registers;
    syscalls.add(511, [&](Syscall& call) { LoadStringConstant(call, image); });
    syscalls.add(505, [&](Syscall& call) { LoadConstantBlock(call, image, call.ArgDword(4), call.ArgWord(8)); });
    syscalls.add(260, [&](Syscall& call) { LoadConstantBlock(call, image, call.ArgWord(4), 4); });
    syscalls.add(259, [](Syscall& call) { call.SetResultDword(0, call.ArgReferenced<uint32_t>(4)); });
    syscalls.add(506, [&](Syscall& call) {
        auto distance = jumpDistance(constants(image, call.ArgDword(2)), call.ArgWord(0));
        if (distance)
            registers.pc = (registers.pc + *distance) & 0xFFFFFF;
        else
            call.status = statusOutOfRange;
    });
}
