#include "simulator/services/resources.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/http.h"
#include "system/bytes.h"
#include "system/text.h"

#include <algorithm>

namespace {

constexpr size_t largestPage = 65535, cutPage = 65534;

template <class Same>
std::optional<ResourceFile> search(const Image& image, std::string_view name, Same sameCharacter) {
    if (name.empty()) return std::nullopt;
    ByteReader directory = image.sectionBytes(MOFA_SECTION_RES_FILE_DIR);
    while (directory.left() >= sizeof(MOFA_FILE_DIR_ENTRY)) {
        auto entry = directory.read<MOFA_FILE_DIR_ENTRY>();
        ByteReader stored = image.sectionBytes(MOFA_SECTION_SYMBOLS);
        stored.seek(entry.m_dwFileName);
        std::string_view storedName = textOf(stored.readBytes(name.size()));
        if (stored.read<char>() || stored.failed() || !std::ranges::equal(name, storedName, sameCharacter)) continue;

        ByteReader data = image.sectionBytes(MOFA_SECTION_FILE_DATA);
        data.seek(entry.m_dwFileOffset);
        auto bytes = data.readBytes(entry.m_dwFileSize);
        if (data.failed()) return std::nullopt;
        return ResourceFile{image.section(MOFA_SECTION_FILE_DATA).m_dwOffset + entry.m_dwFileOffset, bytes};
    }
    return std::nullopt;
}

}

std::optional<ResourceFile> ResourceFileLookup(const Image& image, std::string_view name) {
    return search(image, name,
                  [](char wanted, char stored) { return text::lowerLetter(wanted) == text::lowerLetter(stored); });
}

std::optional<ResourceFile> ResourceFileFind(const Image& image, std::string_view name) {
    auto file = search(image, name, isSameInRequest);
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

void registerResourceServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    auto& file = device.part<OpenResourceFile>();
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
