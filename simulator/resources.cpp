#include "simulator/resources.h"

#include "platform/bytes.h"
#include "simulator/device.h"
#include "simulator/services.h"

#include <algorithm>
#include <ranges>

namespace {

constexpr size_t largestPage = 65535, cutPage = 65534;

ByteReader sectionBytes(const Image& image, MOFA_SECTIONS number) {
    auto [offset, size] = image.section(number);
    return ByteReader(image.bytes().subspan(offset, size));
}

char upperCase(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

template <class Same>
std::optional<ResourceFile> search(const Image& image, std::string_view name, Same sameCharacter) {
    if (name.empty()) return std::nullopt;
    ByteReader directory = sectionBytes(image, MOFA_SECTION_RES_FILE_DIR);
    while (directory.left() >= sizeof(MOFA_FILE_DIR_ENTRY)) {
        auto entry = directory.read<MOFA_FILE_DIR_ENTRY>();
        ByteReader stored = sectionBytes(image, MOFA_SECTION_SYMBOLS);
        stored.seek(entry.m_dwFileName);
        std::string_view storedName = textOf(stored.readBytes(name.size()));
        if (stored.read<char>() || stored.failed() || !std::ranges::equal(name, storedName, sameCharacter)) continue;

        ByteReader data = sectionBytes(image, MOFA_SECTION_FILE_DATA);
        data.seek(entry.m_dwFileOffset);
        auto bytes = data.readBytes(entry.m_dwFileSize);
        if (data.failed()) return std::nullopt;
        return ResourceFile{image.section(MOFA_SECTION_FILE_DATA).m_dwOffset + entry.m_dwFileOffset, bytes};
    }
    return std::nullopt;
}

}

std::optional<ResourceFile> ResourceFileLookup(const Image& image, std::string_view name) {
    return search(image, name, [](char wanted, char stored) { return upperCase(wanted) == upperCase(stored); });
}

std::optional<ResourceFile> ResourceFileFind(const Image& image, std::string_view name) {
    auto file = search(image, name, [](char wanted, char stored) {
        return wanted == '/' || wanted == '\x1C' || upperCase(wanted) == upperCase(stored);
    });
    if (file && file->bytes.size() > largestPage) file->bytes = file->bytes.first(cutPage);
    return file;
}

OpenResourceFile::OpenResourceFile(Device& device) : image_(device.image) {}

void OpenResourceFile::open(std::string_view name) {
    file_ = ResourceFileLookup(image_, name).value_or(ResourceFile());
    setPointer(1);
}

void OpenResourceFile::setPointer(uint32_t position) { pointer_ = size() ? std::clamp(position, 1u, size() + 1) : 0; }

std::string_view OpenResourceFile::read(uint32_t most) {
    if (!size()) return {};
    auto bytes = file_.bytes.subspan(pointer_ - 1);
    bytes = bytes.first(std::min<size_t>(most, bytes.size()));
    pointer_ += uint32_t(bytes.size());
    return textOf(bytes);
}

uint32_t OpenResourceFile::find(uint32_t start, std::string_view pattern, uint16_t occurrence) const {
    if (pattern.empty()) return 0;
    std::string_view text = textOf(file_.bytes);
    size_t place = text.find(pattern, std::max(start, 1u) - 1);
    for (; occurrence > 1 && place != text.npos; --occurrence)
        place = text.find(pattern, place + 1);
    return uint32_t(place + 1); // npos + 1 is 0
}

namespace {

void addFile(SyscallTable& syscalls, OpenResourceFile& file) {
    syscalls.add(52, [&](Syscall& call) { file.open(call.ArgString(0)); });
    syscalls.getter(61, [&] { return file.file().address; });
    syscalls.getter(54, [&] { return file.size(); });
    syscalls.getter(55, [&] { return uint16_t(std::min(file.pointer(), 65535u)); });
    syscalls.setter<uint16_t>(56, UINT16_MAX, [&](uint16_t position) { file.setPointer(position); });
    syscalls.add(57, [&](Syscall& call) {
        call.SetResultString(1, file.read(std::min(call.ArgByte(0), call.ArgStringCapacity(1))));
    });
    syscalls.getter(507, [&] { return file.pointer(); });
    syscalls.setter<uint32_t>(508, UINT32_MAX, [&](uint32_t position) { file.setPointer(position); });
    auto find = [&](Syscall& call) { return file.find(call.ArgDword(0), call.ArgString(4), call.ArgWord(8)); };
    syscalls.add(53, [=](Syscall& call) { call.SetResultWord(10, uint16_t(std::min(find(call), 65535u))); });
    syscalls.add(509, [=](Syscall& call) { call.SetResultDword(10, find(call)); });
}

// The application's constants from `offset` on. What a call wants of them must be there, or it does nothing.
ByteReader constants(const Image& image, uint32_t offset) {
    ByteReader bytes = sectionBytes(image, MOFA_SECTION_RDATA);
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

void addConstants(SyscallTable& syscalls, const Image& image, pcode::Registers& registers) {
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

}

void registerResourceServices(Device& device) {
    addFile(device.syscalls, device.part<OpenResourceFile>());
    addConstants(device.syscalls, device.image, device.machine.registers);
}
