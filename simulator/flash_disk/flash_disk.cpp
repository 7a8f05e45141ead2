#include "simulator/flash_disk/flash_disk.h"

#include "simulator/device/device.h"
#include "system/bytes.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr size_t mostDirectorySectors = 16, mostTableSectors = 32; // logical ones
constexpr size_t entriesOfTableSector = 128;
constexpr size_t mostJournalEntries = 16;

// For so many sectors of table and data together: one in 65, and an even number.
uint16_t tableSectorsFor(uint32_t room) {
    auto data = room * 64 / 65;
    return uint16_t((room - data + 1) / 2 * 2);
}

// The spare bytes of a directory or table sector: its logical index, and a number that grows with each new copy from 0
// to 254 and begins again. FF FF: the sector is free.
constexpr size_t indexPlace = 256, sequencePlace = 257;
constexpr uint8_t freeTag = 0xFF, lastSequence = 254;

constexpr size_t signaturePlace = 256;
constexpr std::array<uint8_t, 4> journalSignature{0xE0, 0x71, 0x2D, 0x33};

SectorBuffer blankPage() {
    SectorBuffer page;
    page.bytes.fill(0xFF);
    return page;
}

uint8_t sequenceAfter(uint8_t sequence) { return sequence >= lastSequence ? 0 : uint8_t(sequence + 1); }

bool isNewer(uint8_t sequence, uint8_t other) {
    if (sequence == 0 && other == lastSequence) return true;
    if (sequence == lastSequence && other == 0) return false;
    return sequence > other;
}

}

FlashDisk::FlashDisk(Device& device) : device_(device) {}

// What every operation goes through.

uint16_t FlashDisk::limit() const { return device_.image.flashDiskSectors; }

DiskStatus FlashDisk::finish(DiskFailure outcome) {
    using enum DiskStatus;
    last_ = outcome;
    // A full journal too leaves an operation half done.
    bool isDoubtful = outcome.status == pageFailed || outcome.status == formatError || outcome.status == journalFull;
    if (isDoubtful) unmount();
    return outcome.status;
}

void FlashDisk::unmount() {
    mounted_ = false;
    layout_ = {};
    directory_ = table_ = {};
    loadedArea_ = nullptr;
    loadedData_.reset();
    tableModified_ = false;
    endTransaction();
}

// A transaction that has not been committed is lost, everything else is written.
void FlashDisk::closeDisk() {
    if (mounted_ && !inTransaction_) FlushDataSector();
    unmount();
    dataModified_ = false;
}

void FlashDisk::requireMounted() const {
    if (!mounted_) throw DiskFailure{DiskStatus::notMounted, 1};
}

// Sector 0 is the last page of the chip.
void FlashDisk::transfer(Access access, uint32_t sector, SectorBuffer& page) {
    if (access == Access::read) {
        if (sector >= limit() || !device_.storage.sectorRead(Storage::sectorCount - 1 - sector, page))
            throw DiskFailure{DiskStatus::pageFailed, 2};
    } else {
        if (sector >= limit()) throw DiskFailure{DiskStatus::invalidParameter, 3};
        if (!device_.storage.sectorWrite(Storage::sectorCount - 1 - sector, page))
            throw DiskFailure{DiskStatus::pageFailed, 4};
    }
}

// A transaction writes to the journal, and reads from there what it has written.
void FlashDisk::SectorAccess(Access access, uint16_t sector, SectorBuffer& page) {
    if (!inTransaction_) return transfer(access, sector, page);
    auto entry = std::ranges::find(journal_, sector, &JournalEntry::sector);
    if (entry == journal_.end()) {
        if (access == Access::read) return transfer(access, sector, page);
        if (!FlashDiskTransactionFreeSlots()) throw DiskFailure{DiskStatus::journalFull, 5};
        entry = journal_.insert(entry, {sector, uint8_t(journal_.size())});
    }
    transfer(access, layout_.journalStart() + entry->slot, page);
}

void FlashDisk::eraseSector(uint16_t sector) {
    SectorBuffer page = blankPage();
    SectorAccess(Access::write, sector, page);
}

// Mounting.

DiskStatus FlashDisk::FlashDiskMount() {
    return attempt([&] {
        if (!limit()) throw DiskFailure{DiskStatus::noDisk, 10};
        closeDisk();
        selectedBuffer = 0;

        readBootRecord();
        finishCommit();
        directory_ = findLogicalSectors(1, layout_.directory, mostDirectorySectors);
        if (directory_.places.size() != layout_.directory / 2u) throw DiskFailure{DiskStatus::formatError, 11};
        table_ = findLogicalSectors(layout_.tableStart(), layout_.table, mostTableSectors);
        if (table_.places.size() > layout_.table / 2u) throw DiskFailure{DiskStatus::formatError, 12};
        nextSearch_ = 0;
        mounted_ = true;
    });
}

struct FlashDisk::BootRecord {
    std::array<char, 4> mark{'B', 'O', 'O', 'T'};
    Big16 directory, table, data;
    uint8_t reserved = 0;
    uint8_t journal = 0;
    Big16 total;
    bool operator==(const BootRecord&) const = default;
};

FlashDisk::BootRecord FlashDisk::bootRecord(const Layout& layout) {
    static_assert(sizeof(BootRecord) == 14);
    return {.directory = layout.directory,
            .table = layout.table,
            .data = layout.data,
            .journal = layout.journal,
            .total = uint16_t(layout.total())};
}

void FlashDisk::readBootRecord() {
    auto read = [this](uint32_t sector) {
        SectorBuffer page;
        transfer(Access::read, sector, page);
        return ByteReader(page.bytes).read<BootRecord>();
    };
    BootRecord record = read(0);
    layout_ = {.directory = record.directory, .table = record.table, .data = record.data, .journal = record.journal};
    if (layout_.total() > 0xFFFF || record != bootRecord(layout_)) throw DiskFailure{DiskStatus::formatError, 13};
    if (read(layout_.total() - 1) != record) throw DiskFailure{DiskStatus::formatError, 14};
}

// A power cut may have left the old copy of a sector beside the new one.
FlashDisk::LogicalSectors FlashDisk::findLogicalSectors(uint32_t first, uint16_t count, size_t mostLogical) {
    struct Copy {
        uint16_t sector = 0;
        uint8_t sequence = 0;
    };
    std::vector<Copy> copies;
    LogicalSectors area;
    for (uint32_t sector = first; sector < first + count; ++sector) {
        SectorBuffer page;
        transfer(Access::read, sector, page);
        uint8_t index = page.bytes[indexPlace];
        Copy found{uint16_t(sector), page.bytes[sequencePlace]};
        if (index == freeTag && found.sequence == freeTag) {
            area.free.push_back(found.sector);
            continue;
        }
        if (index >= mostLogical) throw DiskFailure{DiskStatus::formatError, 15};
        if (index >= copies.size()) copies.resize(index + 1u);
        Copy& known = copies[index];
        if (known.sector) {
            if (known.sequence == found.sequence) throw DiskFailure{DiskStatus::formatError, 16};
            if (isNewer(known.sequence, found.sequence)) std::swap(known, found);
            eraseSector(known.sector);
            area.free.push_back(known.sector);
        }
        known = found;
    }
    for (const Copy& copy : copies) {
        if (!copy.sector) throw DiskFailure{DiskStatus::formatError, 17};
        area.places.push_back(copy.sector);
    }
    return area;
}

// Formatting.

DiskStatus FlashDisk::FlashDiskFormatWithJournal(uint16_t sectors, uint8_t files, uint8_t journal) {
    return attempt([&] {
        if (!limit()) throw DiskFailure{DiskStatus::noDisk, 20};
        closeDisk();
        if (sectors > limit()) throw DiskFailure{DiskStatus::invalidParameter, 21};
        Layout layout = plan(sectors, files, journal);

        // The boot record comes last: a disk that is only half formatted can't be mounted.
        eraseSector(0);
        formatLogicalSectors(1, layout.directory, layout.directory / 2);
        formatLogicalSectors(layout.tableStart(), layout.table, tableSectorsFor(layout.table + layout.data) / 2);
        for (uint32_t slot = 0; slot < layout.journal; ++slot)
            eraseSector(uint16_t(layout.journalStart() + slot));
        SectorBuffer page = blankPage();
        BootRecord record = bootRecord(layout);
        std::memcpy(page.bytes.data(), &record, sizeof record);
        transfer(Access::write, layout.total() - 1, page);
        transfer(Access::write, 0, page);
    });
}

FlashDisk::Layout FlashDisk::plan(uint16_t sectors, uint8_t files, uint8_t journal) {
    constexpr int leastRoom = 16, leastDirectory = 8, leastTable = 16;
    int logicalDirectory = std::min<int>((files + 3) / 4, mostDirectorySectors);
    int directory = std::max(2 * logicalDirectory, leastDirectory);
    int room = sectors - journal - directory - 2;
    if (room % 130 == 1 || room % 130 == 2) room -= room % 130; // no table for one or two sectors
    if (room < leastRoom) throw DiskFailure{DiskStatus::invalidParameter, 22};
    int table = std::max<int>(tableSectorsFor(uint32_t(room)), leastTable);
    return {uint16_t(directory), uint16_t(table), uint16_t(room - table), journal};
}

void FlashDisk::formatLogicalSectors(uint32_t first, uint16_t count, uint32_t logical) {
    for (uint16_t i = 0; i < count; ++i) {
        SectorBuffer page = blankPage();
        if (i < logical) {
            page.bytes[indexPlace] = uint8_t(i);
            page.bytes[sequencePlace] = 0;
        }
        transfer(Access::write, first + i, page);
    }
}

// The directory and the table.

void FlashDisk::loadLogicalSector(LogicalSectors& area, uint8_t index) {
    if (loadedArea_ == &area && loadedIndex_ == index) return;
    WriteTableSector();
    if (index >= area.places.size()) throw DiskFailure{DiskStatus::formatError, 30};
    loadedArea_ = nullptr;
    SectorAccess(Access::read, area.places[index], buffers_[0]);
    loadedArea_ = &area;
    loadedIndex_ = index;
}

// The new copy is complete before the old one goes.
void FlashDisk::writeLogicalSector() {
    LogicalSectors& area = *loadedArea_;
    SectorBuffer& page = buffers_[0];
    uint16_t& place = area.places[loadedIndex_];
    if (!relocating) return SectorAccess(Access::write, place, page);
    page.bytes[sequencePlace] = sequenceAfter(page.bytes[sequencePlace]);
    uint16_t& freePlace = area.free[area.nextFree];
    SectorAccess(Access::write, freePlace, page);
    eraseSector(place);
    std::swap(place, freePlace);
    area.nextFree = (area.nextFree + 1) % area.free.size();
}

std::span<uint8_t> FlashDisk::readDirectorySector(uint8_t index) {
    loadLogicalSector(directory_, index);
    return std::span(buffers_[0].bytes).first(sectorSize);
}

void FlashDisk::WriteTableSector() {
    if (std::exchange(tableModified_, false)) writeLogicalSector();
}

// Loads the part of the table that tells what follows a data sector.
Big16& FlashDisk::tableEntry(uint16_t sector) {
    requireData(sector);
    size_t entry = sector - layout_.dataStart();
    loadLogicalSector(table_, uint8_t(entry / entriesOfTableSector));
    return reinterpret_cast<Big16*>(buffers_[0].bytes.data())[entry % entriesOfTableSector];
}

uint16_t FlashDisk::nextSector(uint16_t sector) { return tableEntry(sector); }

uint16_t FlashDisk::followingSector(uint16_t sector) {
    const uint16_t next = nextSector(sector);
    requireData(next);
    return next;
}

void FlashDisk::setNextSector(uint16_t sector, uint16_t next) {
    tableEntry(sector) = next;
    tableModified_ = true;
    if (next == freeSector && loadedData_ == sector) {
        loadedData_.reset();
        dataModified_ = false;
    }
}

uint16_t FlashDisk::takeFreeSector(std::optional<uint16_t> neighbour) {
    uint32_t start = layout_.dataStart();
    uint32_t search = neighbour ? *neighbour - start + 1 : nextSearch_;
    for (uint32_t tried = 0; tried < layout_.data; ++tried, ++search) {
        auto sector = uint16_t(start + search % layout_.data);
        if (nextSector(sector) != freeSector) continue;
        setNextSector(sector, endOfFile);
        nextSearch_ = uint16_t((search + 1) % layout_.data);
        return sector;
    }
    throw DiskFailure{DiskStatus::diskFull, 31};
}

uint16_t FlashDisk::FlashDiskFreeSectors() {
    uint16_t free = 0;
    DiskStatus status = attempt([&] {
        requireMounted();
        for (uint32_t i = 0; i < layout_.data; ++i)
            free += nextSector(uint16_t(layout_.dataStart() + i)) == freeSector;
    });
    return status == DiskStatus::done ? free : 0;
}

// Data.

void FlashDisk::requireData(uint16_t sector) const {
    if (sector < layout_.dataStart() || sector >= layout_.journalStart())
        throw DiskFailure{DiskStatus::formatError, 40};
}

std::span<uint8_t> FlashDisk::readDataSector(uint16_t sector) {
    if (loadedData_ != sector) {
        requireData(sector);
        FlushDataSector();
        loadedData_.reset();
        SectorAccess(Access::read, sector, buffers_[1]);
        loadedData_ = sector;
    }
    return std::span(buffers_[1].bytes).first(sectorSize);
}

void FlashDisk::FlushDataSector() {
    selectedBuffer = 0;
    if (!std::exchange(dataModified_, false)) return;
    if (!loadedData_) throw DiskFailure{DiskStatus::notMounted, 41};
    SectorAccess(Access::write, *loadedData_, buffers_[1]);
}

DiskStatus FlashDisk::FlashDiskFlush() {
    return attempt([&] { FlushDataSector(); });
}

// Transactions. The journal holds the new pages until the last one is there; then a header makes them count. Here two
// sectors, 0x0012 from the journal's page 0 and 0x0134 from page 1:
//   02   12 00 00   34 01 01   ...   at 256: E0 71 2D 33

DiskStatus FlashDisk::FlashDiskTransactionStart() {
    return attempt([&] {
        requireJournal();
        if (inTransaction_) throw DiskFailure{DiskStatus::transactionActive, 50};
        FlushDataSector(); // what was written before doesn't depend on the commit
        inTransaction_ = true;
    });
}

DiskStatus FlashDisk::FlashDiskTransactionCommit() {
    return attempt([&] {
        requireJournal();
        if (!inTransaction_) throw DiskFailure{DiskStatus::noTransaction, 51};
        FlushDataSector();
        auto entries = journal_;
        endTransaction();

        auto headerPlace = uint16_t(layout_.journalStart() + entries.size());
        SectorBuffer header = journalHeader(entries);
        transfer(Access::write, headerPlace, header);
        copyFromJournal(entries);
        eraseSector(headerPlace);
    });
}

// Does what a power cut has kept the last commit from.
void FlashDisk::finishCommit() {
    for (uint32_t slot = 0; slot < layout_.journal; ++slot) {
        SectorBuffer page;
        transfer(Access::read, layout_.journalStart() + slot, page);
        auto entries = readJournalHeader(page);
        if (!entries) continue;
        copyFromJournal(*entries);
        return eraseSector(uint16_t(layout_.journalStart() + slot));
    }
}

void FlashDisk::requireJournal() const {
    requireMounted();
    if (!layout_.journal) throw DiskFailure{DiskStatus::noJournal, 52};
}

void FlashDisk::endTransaction() {
    inTransaction_ = false;
    journal_.clear();
}

uint8_t FlashDisk::FlashDiskTransactionFreeSlots() const {
    if (!layout_.journal) return 0;
    return uint8_t(std::min<size_t>(layout_.journal - 1u, mostJournalEntries) - journal_.size());
}

SectorBuffer FlashDisk::journalHeader(const std::vector<JournalEntry>& entries) {
    SectorBuffer page = blankPage();
    uint8_t* place = page.bytes.data();
    *place++ = uint8_t(entries.size());
    for (const JournalEntry& entry : entries) {
        *place++ = uint8_t(entry.sector);
        *place++ = uint8_t(entry.sector >> 8);
        *place++ = entry.slot;
    }
    std::ranges::copy(journalSignature, &page.bytes[signaturePlace]);
    return page;
}

std::optional<std::vector<FlashDisk::JournalEntry>> FlashDisk::readJournalHeader(const SectorBuffer& page) const {
    size_t count = page.bytes[0];
    bool isHeader = std::ranges::equal(journalSignature, std::span(page.bytes).subspan(signaturePlace, 4));
    if (!isHeader || count >= layout_.journal || count > mostJournalEntries) return std::nullopt;
    std::vector<JournalEntry> entries;
    for (const uint8_t* place = &page.bytes[1]; entries.size() < count; place += 3) {
        JournalEntry entry{uint16_t(place[0] | place[1] << 8), place[2]};
        if (entry.sector >= layout_.journalStart() || entry.slot >= layout_.journal) return std::nullopt;
        entries.push_back(entry);
    }
    return entries;
}

void FlashDisk::copyFromJournal(const std::vector<JournalEntry>& entries) {
    for (const JournalEntry& entry : entries) {
        SectorBuffer page;
        transfer(Access::read, layout_.journalStart() + entry.slot, page);
        transfer(Access::write, entry.sector, page);
    }
}

// Raw pages.

DiskStatus FlashDisk::FlashDiskReadSector(uint16_t sector) {
    if (limit() && sector >= limit()) { // no such page, and so nothing that files could suffer from
        last_ = {DiskStatus::pageFailed, 62};
        return last_.status;
    }
    return attempt([&] {
        if (!limit()) throw DiskFailure{DiskStatus::noDisk, 60};
        giveBufferAway();
        transfer(Access::read, sector, buffers_[selectedBuffer]);
    });
}

DiskStatus FlashDisk::FlashDiskWriteSector(uint16_t sector) {
    return attempt([&] {
        if (!limit()) throw DiskFailure{DiskStatus::noDisk, 61};
        if (mounted_ && sector < layout_.total()) unmount();
        transfer(Access::write, sector, buffers_[selectedBuffer]);
    });
}

std::string FlashDisk::FlashDiskGetBufferData(uint16_t offset, uint8_t length) const {
    if (!limit()) return {};
    std::string data(length, 0);
    auto place = std::span(reinterpret_cast<uint8_t*>(data.data()), data.size());
    data.resize(buffers_[selectedBuffer].get(offset, place));
    return data;
}

uint16_t FlashDisk::FlashDiskSetBufferData(uint16_t offset, std::string_view data) {
    if (!limit()) return 0;
    giveBufferAway();
    return uint16_t(buffers_[selectedBuffer].put(offset, bytesOf(data)));
}

// The application changes the selected buffer: what files kept there has to be read again, and can't be when it was not
// yet on the disk.
void FlashDisk::giveBufferAway() {
    if (selectedBuffer == 0)
        loadedArea_ = nullptr;
    else if (dataModified_)
        unmount();
    else
        loadedData_.reset();
}
