#pragma once
// A device whose application may use a flash disk. afterPowerCut() is the same device switched on again.

#include "simulator/flash_disk/flash_files.h"
#include "testing/devices/test_device.h"

#include <memory>
#include <string>

class FlashDiskDevice : public TestDevice {
public:
    FlashDiskDevice() { image.flashDiskSectors = Storage::sectorCount; }

    FlashDisk& disk = part<FlashDisk>();
    FlashFiles& files = part<FlashFiles>();

    void format(uint8_t journal = 0, uint16_t sectors = 400) {
        disk.FlashDiskFormatWithJournal(sectors, 16, journal);
        mount();
    }
    DiskStatus mount() {
        files.closeAll();
        return disk.FlashDiskMount();
    }
    std::unique_ptr<FlashDiskDevice> afterPowerCut() {
        auto next = std::make_unique<FlashDiskDevice>();
        next->testHost().files["fd"] = testHost().files["fd"];
        return next;
    }

    DiskStatus create(const std::string& name, std::string_view content) {
        files.FileCreate(name);
        files.FileOpen(name);
        DiskStatus status = append(content);
        files.FileClose();
        return status;
    }
    DiskStatus append(std::string_view content) { // to the open file
        files.FileSetPointer(0xFFFFFF);
        DiskStatus status = DiskStatus::done;
        for (; !content.empty() && status == DiskStatus::done;
             content.remove_prefix(std::min<size_t>(content.size(), 255)))
            status = files.FileWrite(content.substr(0, 255));
        return status;
    }
    std::string content(const std::string& name) {
        if (files.FileOpen(name) != DiskStatus::done) return "missing";
        std::string content = rest();
        files.FileClose();
        return content;
    }
    std::string rest() { // of the open file
        std::string all;
        for (std::string part; !(part = files.FileRead(255)).empty();)
            all += part;
        return all;
    }

    // Page `sector` of the chip, to look at and to damage.
    uint8_t* page(uint32_t sector) {
        return &testHost().files["fd"][(Storage::sectorCount - 1 - sector) * SectorBuffer::size];
    }
};

// Text in which no two places look alike.
inline std::string longText(size_t size) {
    std::string text;
    for (size_t i = 0; text.size() < size; ++i)
        text += std::to_string(i) + ' ';
    text.resize(size);
    return text;
}
