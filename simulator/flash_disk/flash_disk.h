#pragma once
// The flash disk's sectors: mounting and formatting, the directory and allocation table that move through the flash,
// transactions. Files are in flash_files.h. All of it belongs to the machine's thread.
//
// A sector is a page of 256 bytes of data and 8 spare ones. A disk has, from sector 0 on,
//   1 boot record      "BOOT", directory, table and data size, 0, journal size, total size
//   directory          4 entries of 64 bytes in each logical sector
//   allocation table   the next sector of each data sector's file, 128 in each logical sector
//   data
//   journal            the pages of a transaction until it is complete
//   1 copy of the boot record
// with sizes in sectors, big-endian words but for the journal's, a byte:
//   42 4F 4F 54   00 08   00 40   0F B6   00   00   10 00

#include "simulator/device/storage.h"
#include "system/big_endian.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Device;

enum class DiskStatus : uint8_t {
    done = 0,
    pageFailed = 1,
    formatError = 3, // the disk contradicts itself
    invalidParameter = 4,
    fileExists = 5,
    directoryFull = 6,
    diskFull = 7,
    notMounted = 8,
    noFile = 9,
    notOpen = 10,
    alreadyOpen = 11, // under another file number
    transactionActive = 12,
    noTransaction = 13,
    journalFull = 14,
    noJournal = 15,
    noDisk = 16,
};

// Ends an operation. Every place that fails has its own number, which the application can ask for.
struct DiskFailure {
    DiskStatus status;
    uint8_t place;
};

class FlashDisk {
public:
    explicit FlashDisk(Device& device);

    // Runs an operation that may throw a DiskFailure, and keeps how it ended. After a failure that leaves the sectors
    // in doubt the disk has to be mounted again.
    template <class Operation> DiskStatus attempt(Operation&& operation) {
        try {
            operation();
            return finish({DiskStatus::done, 0});
        } catch (const DiskFailure& failure) {
            return finish(failure);
        }
    }
    DiskStatus lastStatus() const { return last_.status; }
    uint8_t failedPlace() const { return last_.place; }

    // Whoever mounts or formats the disk closes the files first.
    DiskStatus FlashDiskMount();
    DiskStatus FlashDiskFormatWithJournal(uint16_t sectors, uint8_t files, uint8_t journal);
    DiskStatus FlashDiskFlush();

    // Until the commit, mounting finds the disk as it was at the start.
    DiskStatus FlashDiskTransactionStart();
    DiskStatus FlashDiskTransactionCommit();
    bool inTransaction() const { return inTransaction_; }
    uint8_t FlashDiskTransactionFreeSlots() const;

    bool mounted() const { return mounted_; }
    uint16_t FlashDiskTotalSectors() const { return mounted_ ? layout_.total() : 0; }
    uint16_t FlashDiskDataSectors() const { return layout_.data; }
    uint8_t FlashDiskServiceSectors() const { return uint8_t(layout_.total() - layout_.data); }
    uint8_t FlashDiskMaxFiles() const { return uint8_t(layout_.directory / 2 * 4); }
    uint16_t FlashDiskFreeSectors(); // 0 after a failure

    // Pages as they are, past files and transactions. They go through one of two buffers, which files use too: 0 for
    // the directory and the table, 1 for data.
    uint8_t selectedBuffer = 0;
    DiskStatus FlashDiskReadSector(uint16_t sector);
    DiskStatus FlashDiskWriteSector(uint16_t sector);
    std::string FlashDiskGetBufferData(uint16_t offset, uint8_t length) const;
    uint16_t FlashDiskSetBufferData(uint16_t offset, std::string_view data); // returns the bytes stored

    // A sector of the directory or the table is written to another place each time, so that no page wears out first.
    bool relocating = true;

    // For files. All of these throw DiskFailure.

    static constexpr uint32_t sectorSize = 256;
    static constexpr uint16_t endOfFile = 0, freeSector = 0xFFFF; // in place of a next sector

    void requireMounted() const;

    uint8_t directorySectors() const { return uint8_t(directory_.places.size()); }
    // The entries of a logical sector of the directory. They can be changed and then written, before anything else is
    // read.
    std::span<uint8_t> readDirectorySector(uint8_t index);
    void WriteDirectorySector() { writeLogicalSector(); }

    uint16_t nextSector(uint16_t sector);
    uint16_t followingSector(uint16_t sector);          // where a file must go on
    void setNextSector(uint16_t sector, uint16_t next); // stays in the buffer until WriteTableSector()
    void WriteTableSector();
    // Takes a free sector as the end of a file, the first one behind `neighbour`, or wherever the last search ended.
    uint16_t takeFreeSector(std::optional<uint16_t> neighbour = std::nullopt);

    std::span<uint8_t> readDataSector(uint16_t sector); // good until the next one is read
    void dataChanged() { dataModified_ = true; }        // in the sector read last
    void FlushDataSector();
    void eraseSector(uint16_t sector);

private:
    enum class Access { read, write };
    struct Layout { // in sectors
        uint16_t directory = 0, table = 0, data = 0;
        uint8_t journal = 0;
        uint32_t tableStart() const { return 1u + directory; }
        uint32_t dataStart() const { return tableStart() + table; }
        uint32_t journalStart() const { return dataStart() + data; }
        uint32_t total() const { return journalStart() + journal + 1; }
    };
    // Logical sectors and the physical ones in which they lie.
    struct LogicalSectors {
        std::vector<uint16_t> places; // by logical index
        std::vector<uint16_t> free;
        size_t nextFree = 0;
    };
    struct JournalEntry {
        uint16_t sector; // where the page belongs
        uint8_t slot;    // where it lies in the journal
    };

    DiskStatus finish(DiskFailure outcome);
    void unmount();
    void closeDisk();
    uint16_t limit() const;

    void transfer(Access access, uint32_t sector, SectorBuffer& page);
    void SectorAccess(Access access, uint16_t sector, SectorBuffer& page);

    static Layout plan(uint16_t sectors, uint8_t files, uint8_t journal);
    struct BootRecord;
    static BootRecord bootRecord(const Layout& layout);
    void readBootRecord();
    LogicalSectors findLogicalSectors(uint32_t first, uint16_t count, size_t mostLogical);
    void formatLogicalSectors(uint32_t first, uint16_t count, uint32_t logical);
    void loadLogicalSector(LogicalSectors& area, uint8_t index);
    void writeLogicalSector();
    Big16& tableEntry(uint16_t sector);
    void requireData(uint16_t sector) const;

    void requireJournal() const;
    static SectorBuffer journalHeader(const std::vector<JournalEntry>& entries);
    std::optional<std::vector<JournalEntry>> readJournalHeader(const SectorBuffer& page) const;
    void finishCommit();
    void copyFromJournal(const std::vector<JournalEntry>& entries);
    void endTransaction();
    void giveBufferAway();

    Device& device_;
    DiskFailure last_{DiskStatus::done, 0};

    bool mounted_ = false;
    Layout layout_;
    LogicalSectors directory_, table_;
    uint16_t nextSearch_ = 0; // data sector at which the next search for a free one begins, counted from 0

    std::array<SectorBuffer, 2> buffers_;
    LogicalSectors* loadedArea_ = nullptr; // buffer 0 holds its logical sector loadedIndex_, or something else
    uint8_t loadedIndex_ = 0;
    bool tableModified_ = false;         // and buffer 0 holds it
    std::optional<uint16_t> loadedData_; // the sector in buffer 1
    bool dataModified_ = false;          // with no sector loaded: data was lost

    bool inTransaction_ = false;
    std::vector<JournalEntry> journal_; // its pages lie in the journal in this order
};
