#pragma once
// Files on the flash disk. Applications open them under the file numbers 0 to 7; everything but what takes a name works
// on the current number. Like the disk, they belong to the machine's thread.

#include "simulator/flash_disk/flash_disk.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class FlashFiles {
public:
    static constexpr uint8_t fileNumbers = 8;

    explicit FlashFiles(Device& device);

    uint8_t currentNumber = 0;
    bool isOpen() const { return current().open; }
    uint32_t size() const { return current().size; }
    uint32_t pointer() const { return current().pointer(); } // from 1 to size + 1; 0 in an empty file
    uint16_t currentSector() const { return current().sector; }

    // A file is created under its name and, behind a blank, its attributes: "log.txt hidden".
    DiskStatus FileOpen(std::string_view name);
    DiskStatus FileClose();
    void closeAll(); // without writing anything
    DiskStatus FileCreate(std::string_view nameAndAttributes);
    DiskStatus FileDelete(std::string_view name);
    DiskStatus FileRename(std::string_view oldName, std::string_view newName);
    std::string FileGetAttributes(std::string_view name);
    DiskStatus FileSetAttributes(std::string_view name, std::string_view attributes);

    std::string FileRead(uint8_t most); // empty after a failure
    DiskStatus FileWrite(std::string_view data);
    DiskStatus FileSetPointer(uint32_t position);
    // Bytes from `offset` on, counted from 0, that leave the pointer where it is; returns how many there were.
    size_t readAt(uint32_t offset, std::span<uint8_t> bytes);

    enum class Comparison : uint8_t { equal, notEqual, greater, greaterOrEqual, less, lessOrEqual };
    struct Search {
        uint32_t start = 1;
        std::string_view pattern;
        uint16_t occurrence = 1;
        bool backward = false;
        uint16_t step = 1; // 0: only at the start
        Comparison comparison = Comparison::equal;
    };
    uint32_t FileFind(const Search& search); // its position, 0 when there is none

    DiskStatus FileCutFront(uint32_t sectors);
    DiskStatus FileSetSize(uint32_t size); // only ever shorter

    uint8_t FileCount();
    std::string FileListNext(); // the next name, empty behind the last
    void restartList() { listed_ = 0; }

private:
    struct DirectoryEntry;
    struct OpenFile {
        bool open = false;
        uint8_t entry = 0; // in the directory
        uint16_t firstSector = 0;
        uint32_t size = 0;
        uint32_t offset = 0; // of the next byte to read or write
        uint16_t sector = 0; // with the byte before that one; the first at the file's start

        uint32_t pointer() const { return size ? offset + 1 : 0; }
        bool atSectorEnd() const { return offset && offset % FlashDisk::sectorSize == 0; }
    };
    OpenFile& current() { return files_[currentNumber]; }
    const OpenFile& current() const { return files_[currentNumber]; }
    OpenFile& requireOpen();

    uint8_t entries() const;
    DirectoryEntry readEntry(uint8_t number);
    void writeEntry(uint8_t number, const DirectoryEntry& entry);
    std::optional<uint8_t> find(std::string_view name);
    uint8_t requireFile(std::string_view name);
    uint8_t requireFreeEntry();
    void requireNewName(std::string_view name);
    void saveSizeAndStart(const OpenFile& file);

    void extend(OpenFile& file);
    void seek(OpenFile& file, uint32_t offset);
    void read(OpenFile& file, std::span<uint8_t> bytes);
    void write(OpenFile& file, std::span<const uint8_t> bytes);
    std::span<uint8_t> takePiece(OpenFile& file, size_t count);
    void freeChain(uint16_t sector, uint16_t end);
    uint32_t findIn(OpenFile& file, const Search& search);

    FlashDisk& disk_;
    std::array<OpenFile, fileNumbers> files_;
    uint8_t listed_ = 0; // directory entries that FileListNext() has passed
};
