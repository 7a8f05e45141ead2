#pragma once
// An object file, program database or binary image in memory: header values, sections and names.
//
// File layout: MOFA_HEADER, the section descriptors in the order of their numbers, the sections' bytes in an order of
// their own. An image has 9 sections instead of 20, leaves out INIT, and is padded to a multiple of 128 bytes with a
// MOFA_BIN_TERMINATOR at its end.

#include "common/container/symbol_index.h"
#include "interfaces/mofa.h"

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace container {

enum class Kind : DWORD { object = MOFA_SIGNATURE_OBJ, image = MOFA_SIGNATURE_BIN, database = MOFA_SIGNATURE_PDB };

constexpr std::optional<int> sectionCount(DWORD signature) {
    switch (signature) {
    case MOFA_SIGNATURE_OBJ:
    case MOFA_SIGNATURE_PDB: return MOFA_SECTION_COUNT_OBJ;
    case MOFA_SIGNATURE_BIN: return MOFA_SECTION_COUNT_BIN;
    default: return std::nullopt;
    }
}

// The sum of the 16-bit words, an odd last byte counted as it is. A whole file sums to 0.
uint16_t wordSum(std::span<const uint8_t> bytes);

// What names the link that an image and its database are from. None when the file isn't of this kind, or isn't as it
// was saved; what others have put behind its end doesn't count, as on the device.
std::optional<std::string> buildIdOf(std::string_view path, Kind kind);

// The text from an offset of SYMBOLS to the next zero byte, or none outside the section.
std::optional<std::string_view> symbolAt(std::span<const uint8_t> symbols, DWORD offset);

struct Section {
    std::vector<uint8_t> bytes;
    DWORD fileOffset = 0; // where the bytes lay in the file that was loaded last
};

// What is wrong with a file, in the order in which it is examined.
enum class Defect { none, checksum, tooSmall, fileSize, version, signature, section };

struct Diagnosis {
    Defect defect = Defect::none;
    int section = 0; // the one with the defect
};

class File {
public:
    // Replaces header values, sections and names by those of a file; a defective one changes nothing.
    Diagnosis load(std::span<const uint8_t> bytes);
    // Hands out the whole file piece by piece, stamped with the current time. Adds the header's names to SYMBOLS and
    // renews EXTRA.
    using Output = std::function<void(std::span<const uint8_t>)>;
    void save(Kind kind, const Output& write);
    std::vector<uint8_t> save(Kind kind); // the same in one piece
    // The same to the disk. A failure is thrown as a ComError that names the path.
    void saveAs(Kind kind, const std::string& path);
    // Empties sections, names and allocation sizes; flags, source path and configuration stay.
    void clear();

    // The offset of a text in SYMBOLS, where it is stored once; MOFA_NONE for an empty one.
    DWORD addSymbol(std::string_view text);
    std::optional<std::string_view> symbol(DWORD offset) const { return symbolAt(bytes(MOFA_SECTION_SYMBOLS), offset); }
    void clearSymbols();

    std::vector<uint8_t>& bytes(MOFA_SECTIONS section) { return sections[section].bytes; }
    const std::vector<uint8_t>& bytes(MOFA_SECTIONS section) const { return sections[section].bytes; }

    Kind loadedKind = Kind::object; // of the file that was loaded last
    DWORD flags = 0;
    alignas(DWORD) MOFA_ALLOC_INFO allocation{};
    std::optional<std::string> projectName, buildId, firmwareVersion, sourcePath, configuration;
    std::array<Section, MOFA_SECTION_COUNT_OBJ> sections;

private:
    std::optional<std::string> name(DWORD offset) const;
    void indexSymbols();
    MOFA_HEADER makeHeader(Kind kind);

    SymbolIndex symbolIndex_;
    bool areSymbolsIndexed_ = true; // most files that are loaded never get another name
};

}
