// The application's way to the flash disk and its files.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/flash_disk/flash_files.h"

#include <algorithm>

namespace {

// An operation whose result is its status; the result's place follows the arguments.
template <class Operation>
void addOperation(SyscallTable& syscalls, uint32_t number, uint32_t resultPosition, Operation operation) {
    syscalls.add(number, [resultPosition, operation](Syscall& call) {
        call.SetResultByte(resultPosition, uint8_t(operation(call)));
    });
}

void addDisk(SyscallTable& syscalls, FlashDisk& disk, FlashFiles& files) {
    addOperation(syscalls, 412, 0, [&](Syscall&) {
        files.closeAll();
        return disk.FlashDiskMount();
    });
    addOperation(syscalls, 373, 3, [&](Syscall& call) {
        files.closeAll();
        return disk.FlashDiskFormatWithJournal(call.ArgWord(0), call.ArgByte(2), 0);
    });
    addOperation(syscalls, 315, 4, [&](Syscall& call) {
        files.closeAll();
        return disk.FlashDiskFormatWithJournal(call.ArgWord(0), call.ArgByte(2), call.ArgByte(3));
    });
    addOperation(syscalls, 388, 0, [&](Syscall&) { return disk.FlashDiskFlush(); });
    addOperation(syscalls, 484, 0, [&](Syscall&) { return disk.FlashDiskTransactionStart(); });
    addOperation(syscalls, 316, 0, [&](Syscall&) { return disk.FlashDiskTransactionCommit(); });
    syscalls.getter(479, [&] { return uint8_t(disk.inTransaction()); });
    syscalls.getter(485, [&] { return disk.FlashDiskTransactionFreeSlots(); });

    syscalls.getter(411, [&] { return uint8_t(disk.mounted()); });
    syscalls.getter(414, [&] { return uint8_t(disk.lastStatus()); });
    syscalls.getter(458, [&] { return disk.failedPlace(); });
    syscalls.getter(421, [&] { return disk.FlashDiskTotalSectors(); });
    syscalls.getter(374, [&] { return disk.FlashDiskDataSectors(); });
    syscalls.getter(410, [&] { return disk.FlashDiskServiceSectors(); });
    syscalls.getter(389, [&] { return disk.FlashDiskMaxFiles(); });
    syscalls.getter(375, [&] { return disk.FlashDiskFreeSectors(); });
    syscalls.getter(391, [&] { return uint8_t(disk.relocating); });
    syscalls.setter<uint8_t>(424, 1, [&](uint8_t on) { disk.relocating = on; });
}

void addPages(SyscallTable& syscalls, FlashDisk& disk) {
    syscalls.getter(402, [&] { return disk.selectedBuffer; });
    syscalls.setter<uint8_t>(403, 1, [&](uint8_t buffer) { disk.selectedBuffer = buffer; });
    addOperation(syscalls, 404, 2, [&](Syscall& call) { return disk.FlashDiskReadSector(call.ArgWord(0)); });
    addOperation(syscalls, 405, 2, [&](Syscall& call) { return disk.FlashDiskWriteSector(call.ArgWord(0)); });
    syscalls.add(406, [&](Syscall& call) {
        auto length = uint8_t(std::min<uint16_t>(call.ArgWord(2), call.ArgStringCapacity(4)));
        call.SetResultString(4, disk.FlashDiskGetBufferData(call.ArgWord(0), length));
    });
    syscalls.add(407, [&](Syscall& call) {
        call.SetResultWord(6, disk.FlashDiskSetBufferData(call.ArgWord(4), call.ArgString(0)));
    });
    // Does the page in a buffer agree with its check value? These pages have none, and always do.
    addOperation(syscalls, 408, 5, [](Syscall&) { return 0; });
}

void addFiles(SyscallTable& syscalls, FlashFiles& files) {
    addOperation(syscalls, 379, 4, [&](Syscall& call) { return files.FileOpen(call.ArgString(0)); });
    addOperation(syscalls, 416, 0, [&](Syscall&) { return files.FileClose(); });
    addOperation(syscalls, 396, 4, [&](Syscall& call) { return files.FileCreate(call.ArgString(0)); });
    addOperation(syscalls, 397, 4, [&](Syscall& call) { return files.FileDelete(call.ArgString(0)); });
    addOperation(syscalls, 370, 8,
                 [&](Syscall& call) { return files.FileRename(call.ArgString(0), call.ArgString(4)); });
    syscalls.add(394, [&](Syscall& call) { call.SetResultString(4, files.FileGetAttributes(call.ArgString(0))); });
    addOperation(syscalls, 395, 8,
                 [&](Syscall& call) { return files.FileSetAttributes(call.ArgString(0), call.ArgString(4)); });
    syscalls.getter(390, [&] { return files.FileCount(); });
    syscalls.getter(393, [&] { return files.FileListNext(); });
    syscalls.add(392, [&](Syscall&) { files.restartList(); });

    syscalls.getter(376, [] { return FlashFiles::fileNumbers; });
    syscalls.getter(377, [&] { return files.currentNumber; });
    syscalls.setter<uint8_t>(378, FlashFiles::fileNumbers - 1, [&](uint8_t number) { files.currentNumber = number; });
    syscalls.getter(415, [&] { return uint8_t(files.isOpen()); });
    syscalls.getter(380, [&] { return files.size(); });
    syscalls.getter(381, [&] { return files.pointer(); });
    syscalls.getter(383, [&] { return uint32_t(files.currentSector()); });
}

void addContents(SyscallTable& syscalls, FlashFiles& files) {
    syscalls.add(386, [&](Syscall& call) {
        call.SetResultString(1, files.FileRead(std::min(call.ArgByte(0), call.ArgStringCapacity(1))));
    });
    addOperation(syscalls, 387, 4, [&](Syscall& call) { return files.FileWrite(call.ArgString(0)); });
    addOperation(syscalls, 382, 4, [&](Syscall& call) { return files.FileSetPointer(call.ArgDword(0)); });
    syscalls.add(385, [&](Syscall& call) {
        std::string pattern = call.ArgString(4);
        call.SetResultDword(14, files.FileFind({.start = call.ArgDword(0),
                                                .pattern = pattern,
                                                .occurrence = call.ArgWord(8),
                                                .backward = call.ArgByte(10) != 0,
                                                .step = call.ArgWord(11),
                                                .comparison = FlashFiles::Comparison(call.ArgByte(13))}));
    });
    addOperation(syscalls, 384, 4, [&](Syscall& call) { return files.FileCutFront(call.ArgDword(0)); });
    addOperation(syscalls, 413, 4, [&](Syscall& call) { return files.FileSetSize(call.ArgDword(0)); });
}

}

void registerFlashDiskServices(Device& device) {
    auto& disk = device.part<FlashDisk>();
    auto& files = device.part<FlashFiles>();
    device.syscalls.getter(372, [&] { return device.image.flashDiskSectors; });
    addDisk(device.syscalls, disk, files);
    addPages(device.syscalls, disk);
    addFiles(device.syscalls, files);
    addContents(device.syscalls, files);
}
