#pragma once
// The application in the device's flash: a binary image as the linker writes it. What an upload brought is checked
// before anything of it is believed.

#include "interfaces/mofa.h"
#include "simulator/device/storage.h"
#include "system/bytes.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>

enum class ImageState : uint8_t {
    loaded = 0,
    invalid = 1,            // no application, or a damaged one
    needsTooMuchMemory = 2, // more data memory than the device has
};

struct EventHandler {
    bool present = false;
    uint32_t entry = 0;    // code address
    uint32_t argument = 0; // data address of the handler's argument variable
};

class Image {
public:
    explicit Image(const Storage& storage) : storage_(storage) {}

    // Everything below changes only when the image is found good.
    ImageState load();

    // Bytes by their offset from the image's start; false, and nothing is read, beyond the application's area.
    bool ImageRead(uint64_t offset, std::span<uint8_t> bytes) const;
    std::span<const uint8_t> bytes() const { return storage_.application(); }
    // Offset and size of a section; they lie inside the image.
    MOFA_SECTION_DESCRIPTOR section(MOFA_SECTIONS number) const { return sections_[size_t(number)]; }
    ByteReader sectionBytes(MOFA_SECTIONS number) const;

    bool debug = false;
    std::array<EventHandler, 32> handlers;  // by event code
    uint16_t buildDay = 0, buildMinute = 0; // days since 1 January 2000, minutes since midnight
    std::string buildId, projectName;       // at most 36 and 32 characters
    std::string buildTime;                  // "Sat, 26-Dec-26 10:00:00 261226100000"
    uint16_t flashDiskSectors = 0;

    // Data memory: variables, call stack, local variables, in debug images the property mailbox, buffers.
    uint32_t stackStart = 0, stackSize = 0;
    uint32_t mailbox = 0;                      // data address, or 0
    uint16_t firstFreePage = 0, freePages = 0; // of 256 bytes

private:
    void loadDescription(const MOFA_HEADER& facts);
    void loadHandlers();
    std::string text(uint32_t symbol, size_t limit) const; // its printable characters

    const Storage& storage_;
    std::array<MOFA_SECTION_DESCRIPTOR, MOFA_SECTION_COUNT_BIN> sections_{};
};
