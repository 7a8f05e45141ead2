#include "simulator/flash_disk/flash_files.h"

#include "simulator/device/device.h"
#include "system/bytes.h"
#include "system/text.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr uint8_t entriesOfSector = 4;
constexpr size_t longestText = 56; // of a name with its attributes

std::string_view prepareText(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return text.substr(0, longestText);
}
std::string_view prepareName(std::string_view text) {
    text = prepareText(text);
    return text.substr(0, text.find(' '));
}

bool satisfies(int order, FlashFiles::Comparison comparison) {
    using enum FlashFiles::Comparison;
    switch (comparison) {
    case equal: return order == 0;
    case notEqual: return order != 0;
    case greater: return order > 0;
    case greaterOrEqual: return order >= 0;
    case less: return order < 0;
    case lessOrEqual: return order <= 0;
    }
    return false;
}

}

// "log.txt hidden", 300 bytes from sector 0x0146 on:
//   5A   00 2C 01   00 46 01   0E 6C 6F 67 2E 74 78 74 20 ...     in use, size, first sector, text
#pragma pack(push, 1)
struct FlashFiles::DirectoryEntry {
    static constexpr uint8_t used = 'Z';

    uint8_t mark = used;
    uint8_t sizeHigh = 0;
    uint16_t sizeLow = 0;
    uint8_t firstSectorHigh = 0;
    uint16_t firstSector = 0;
    uint8_t textLength = 0;
    std::array<char, longestText> characters{};

    bool inUse() const { return mark == used; }
    uint32_t size() const { return uint32_t(sizeHigh << 16 | sizeLow); }
    void setSize(uint32_t size) {
        sizeHigh = uint8_t(size >> 16);
        sizeLow = uint16_t(size);
    }
    std::string_view text() const { return {characters.data(), std::min<size_t>(textLength, longestText)}; }
    void setText(std::string_view text) { textLength = uint8_t(text.copy(characters.data(), longestText)); }
    std::string_view name() const { return text().substr(0, text().find(' ')); }
    std::string_view attributes() const { return text().substr(std::min(name().size() + 1, text().size())); }
};
#pragma pack(pop)

FlashFiles::FlashFiles(Device& device) : disk_(device.part<FlashDisk>()) {}

// The directory.

uint8_t FlashFiles::entries() const { return uint8_t(disk_.directorySectors() * entriesOfSector); }

FlashFiles::DirectoryEntry FlashFiles::readEntry(uint8_t number) {
    static_assert(sizeof(DirectoryEntry) * entriesOfSector == FlashDisk::sectorSize);
    DirectoryEntry entry;
    auto sector = disk_.readDirectorySector(number / entriesOfSector);
    std::memcpy(static_cast<void*>(&entry), &sector[number % entriesOfSector * sizeof entry], sizeof entry);
    return entry;
}

void FlashFiles::writeEntry(uint8_t number, const DirectoryEntry& entry) {
    auto sector = disk_.readDirectorySector(number / entriesOfSector);
    std::memcpy(&sector[number % entriesOfSector * sizeof entry], &entry, sizeof entry);
    disk_.WriteDirectorySector();
}

std::optional<uint8_t> FlashFiles::find(std::string_view name) {
    for (uint8_t number = 0; number < entries(); ++number)
        if (DirectoryEntry entry = readEntry(number); entry.inUse() && text::sameName(entry.name(), name))
            return number;
    return std::nullopt;
}

uint8_t FlashFiles::requireFile(std::string_view name) {
    auto number = find(prepareName(name));
    if (!number) throw DiskFailure{DiskStatus::noFile, 70};
    return *number;
}

uint8_t FlashFiles::requireFreeEntry() {
    for (uint8_t number = 0; number < entries(); ++number)
        if (!readEntry(number).inUse()) return number;
    throw DiskFailure{DiskStatus::directoryFull, 71};
}

void FlashFiles::requireNewName(std::string_view name) {
    if (name.empty()) throw DiskFailure{DiskStatus::invalidParameter, 72};
    if (find(name)) throw DiskFailure{DiskStatus::fileExists, 73};
}

DiskStatus FlashFiles::FileCreate(std::string_view nameAndAttributes) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        requireNewName(prepareName(nameAndAttributes));
        uint8_t number = requireFreeEntry();

        DirectoryEntry entry;
        entry.setText(prepareText(nameAndAttributes));
        entry.firstSector = disk_.takeFreeSector();
        disk_.WriteTableSector();
        disk_.eraseSector(entry.firstSector);
        writeEntry(number, entry);
    });
}

DiskStatus FlashFiles::FileDelete(std::string_view name) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        uint8_t number = requireFile(name);
        for (OpenFile& file : files_)
            if (file.open && file.entry == number) file = {};
        DirectoryEntry entry = readEntry(number);
        entry.mark = 0;
        writeEntry(number, entry);
        freeChain(entry.firstSector, FlashDisk::endOfFile);
    });
}

DiskStatus FlashFiles::FileRename(std::string_view oldName, std::string_view newName) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        newName = prepareName(newName);
        requireNewName(newName);
        uint8_t number = requireFile(oldName);
        DirectoryEntry entry = readEntry(number);
        std::string behindName(entry.text().substr(entry.name().size()));
        entry.setText(std::string(newName) + behindName);
        writeEntry(number, entry);
    });
}

std::string FlashFiles::FileGetAttributes(std::string_view name) {
    std::string attributes;
    disk_.attempt([&] {
        disk_.requireMounted();
        attributes = readEntry(requireFile(name)).attributes();
    });
    return attributes;
}

DiskStatus FlashFiles::FileSetAttributes(std::string_view name, std::string_view attributes) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        uint8_t number = requireFile(name);
        DirectoryEntry entry = readEntry(number);
        if (entry.name().size() >= longestText - 1) return;
        entry.setText(std::string(entry.name()) + ' ' + std::string(attributes));
        writeEntry(number, entry);
    });
}

uint8_t FlashFiles::FileCount() {
    uint8_t count = 0;
    disk_.attempt([&] {
        disk_.requireMounted();
        for (uint8_t number = 0; number < entries(); ++number)
            count += readEntry(number).inUse();
    });
    return count;
}

std::string FlashFiles::FileListNext() {
    std::string name;
    disk_.attempt([&] {
        disk_.requireMounted();
        while (name.empty() && listed_ < entries())
            if (DirectoryEntry entry = readEntry(listed_++); entry.inUse()) name = entry.name();
    });
    return name;
}

// Open files.

void FlashFiles::closeAll() {
    files_ = {};
    currentNumber = 0;
}

DiskStatus FlashFiles::FileOpen(std::string_view name) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        disk_.FlushDataSector();
        uint8_t number = requireFile(name);
        for (OpenFile& file : files_)
            if (file.open && file.entry == number && &file != &current())
                throw DiskFailure{DiskStatus::alreadyOpen, 74};
        DirectoryEntry entry = readEntry(number);
        current() = {.open = true,
                     .entry = number,
                     .firstSector = entry.firstSector,
                     .size = entry.size(),
                     .sector = entry.firstSector};
    });
}

DiskStatus FlashFiles::FileClose() {
    return disk_.attempt([&] {
        current() = {};
        disk_.FlushDataSector();
    });
}

FlashFiles::OpenFile& FlashFiles::requireOpen() {
    disk_.requireMounted();
    if (!current().open) throw DiskFailure{DiskStatus::notOpen, 75};
    return current();
}

void FlashFiles::saveSizeAndStart(const OpenFile& file) {
    DirectoryEntry entry = readEntry(file.entry);
    entry.setSize(file.size);
    entry.firstSector = file.firstSector;
    writeEntry(file.entry, entry);
}

// Reading and writing. An operation works on a copy of the open file, which counts when it has succeeded.

std::string FlashFiles::FileRead(uint8_t most) {
    std::string data;
    disk_.attempt([&] {
        OpenFile file = requireOpen();
        std::vector<uint8_t> bytes(std::min<uint32_t>(most, file.size - file.offset));
        read(file, bytes);
        current() = file;
        data = textOf(bytes);
    });
    return data;
}

size_t FlashFiles::readAt(uint32_t offset, std::span<uint8_t> bytes) {
    size_t count = 0;
    disk_.attempt([&] {
        OpenFile file = requireOpen();
        if (offset >= file.size) return;
        bytes = bytes.first(std::min<size_t>(bytes.size(), file.size - offset));
        seek(file, offset);
        read(file, bytes);
        count = bytes.size();
    });
    return count;
}

DiskStatus FlashFiles::FileWrite(std::string_view data) {
    return disk_.attempt([&] {
        OpenFile file = requireOpen();
        write(file, bytesOf(data));
        if (file.offset > file.size) {
            file.size = file.offset;
            saveSizeAndStart(file);
        }
        current() = file;
    });
}

DiskStatus FlashFiles::FileSetPointer(uint32_t position) {
    return disk_.attempt([&] {
        disk_.requireMounted();
        OpenFile file = current();
        if (!file.size) return;
        seek(file, std::clamp(position, 1u, file.size + 1) - 1);
        current() = file;
    });
}

void FlashFiles::seek(OpenFile& file, uint32_t offset) {
    auto sectorAt = [](uint32_t offset) { return offset ? (offset - 1) / FlashDisk::sectorSize : 0; };
    uint32_t index = sectorAt(file.offset), target = sectorAt(offset);
    if (target < index) {
        file.sector = file.firstSector;
        index = 0;
    }
    for (; index < target; ++index)
        file.sector = disk_.followingSector(file.sector);
    file.offset = offset;
}

void FlashFiles::read(OpenFile& file, std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        if (file.atSectorEnd()) file.sector = disk_.nextSector(file.sector);
        auto piece = takePiece(file, bytes.size());
        std::ranges::copy(piece, bytes.begin());
        bytes = bytes.subspan(piece.size());
    }
}

void FlashFiles::write(OpenFile& file, std::span<const uint8_t> bytes) {
    while (!bytes.empty()) {
        if (file.atSectorEnd()) extend(file);
        auto piece = takePiece(file, bytes.size());
        std::ranges::copy(bytes.first(piece.size()), piece.begin());
        disk_.dataChanged();
        bytes = bytes.subspan(piece.size());
    }
}

// What the current sector holds of the next `count` bytes.
std::span<uint8_t> FlashFiles::takePiece(OpenFile& file, size_t count) {
    auto rest = disk_.readDataSector(file.sector).subspan(file.offset % FlashDisk::sectorSize);
    auto piece = rest.first(std::min(rest.size(), count));
    file.offset += uint32_t(piece.size());
    return piece;
}

// Goes on in the next sector, a new one behind the last.
void FlashFiles::extend(OpenFile& file) {
    uint16_t next = disk_.nextSector(file.sector);
    if (next == FlashDisk::endOfFile) {
        next = disk_.takeFreeSector(file.sector);
        disk_.setNextSector(file.sector, next);
        disk_.WriteTableSector();
    }
    file.sector = next;
}

// Shortening. The directory is changed first: a power cut may cost free sectors, but no file ever owns one that is
// free.

DiskStatus FlashFiles::FileCutFront(uint32_t sectors) {
    return disk_.attempt([&] {
        OpenFile file = requireOpen();
        if (!sectors) return;
        constexpr uint32_t size = FlashDisk::sectorSize;
        uint32_t owned = std::max((file.size + size - 1) / size, 1u);
        bool empties = sectors >= owned; // and leaves the last sector
        uint16_t oldFirst = file.firstSector;
        for (uint32_t i = 0; i < (empties ? owned - 1 : sectors); ++i)
            file.firstSector = disk_.followingSector(file.firstSector);
        file.size = empties ? 0 : file.size - sectors * size;
        file.offset = 0;
        file.sector = file.firstSector;
        saveSizeAndStart(file);
        current() = file;
        freeChain(oldFirst, file.firstSector);
    });
}

DiskStatus FlashFiles::FileSetSize(uint32_t size) {
    return disk_.attempt([&] {
        OpenFile file = requireOpen();
        if (size >= file.size) return;
        uint32_t offset = std::min(file.offset, size);
        file.size = size;
        saveSizeAndStart(file);
        seek(file, size);
        uint16_t rest = disk_.nextSector(file.sector);
        disk_.setNextSector(file.sector, FlashDisk::endOfFile);
        freeChain(rest, FlashDisk::endOfFile);
        seek(file, offset);
        current() = file;
    });
}

void FlashFiles::freeChain(uint16_t sector, uint16_t end) {
    while (sector != end) {
        uint16_t next = disk_.nextSector(sector);
        disk_.setNextSector(sector, FlashDisk::freeSector);
        sector = next;
    }
    disk_.WriteTableSector();
}

// Searching.

uint32_t FlashFiles::FileFind(const Search& search) {
    uint32_t position = 0;
    disk_.attempt([&] {
        OpenFile file = requireOpen();
        if (!search.pattern.empty()) position = findIn(file, search);
    });
    return position;
}

uint32_t FlashFiles::findIn(OpenFile& file, const Search& search) {
    const auto length = int64_t(search.pattern.size()), last = file.size - length;
    const int64_t step = search.step;
    int64_t offset = std::clamp(search.start, 1u, file.size + 1) - 1;
    if (search.backward && offset > last && step) offset -= (offset - last + step - 1) / step * step;

    constexpr int64_t blockSize = 4096;
    std::vector<uint8_t> block;
    int64_t blockStart = 0;
    auto windowAt = [&](int64_t offset) {
        if (offset < blockStart || offset + length > blockStart + int64_t(block.size())) {
            blockStart = search.backward ? std::max<int64_t>(offset + length - blockSize, 0) : offset;
            block.resize(size_t(std::min(blockSize, file.size - blockStart)));
            seek(file, uint32_t(blockStart));
            read(file, block);
        }
        return &block[size_t(offset - blockStart)];
    };

    for (uint32_t left = std::max<uint16_t>(search.occurrence, 1); offset >= 0 && offset <= last;) {
        int order = std::memcmp(windowAt(offset), search.pattern.data(), size_t(length));
        if (satisfies(order, search.comparison) && !--left) return uint32_t(offset + 1);
        if (!step) break;
        offset += search.backward ? -step : step;
    }
    return 0;
}
