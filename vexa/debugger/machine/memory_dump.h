#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vexa {

// A range of the device's memory as lines like "@0100  41 42 00 ff  AB..".
struct MemoryDump {
    uint32_t address = 0, length = 0;
    std::vector<uint8_t> bytes = {}; // none until they are read

    // With as many bytes on a line as fit.
    std::string Render(int charactersPerLine) const;
};

}
