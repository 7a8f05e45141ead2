#pragma once
// Where code and data go while a file is compiled: the bytes of each section, the addresses that they refer to, and the
// read-only data. Nothing here knows BASIC.

#include "bevo/object/addresses.h"
#include "bevo/object/read_only_data.h"
#include "bevo/pool.h"
#include "common/pcode/instructions.h"
#include "interfaces/mofa.h"

#include <array>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

class Emitter {
public:
    explicit Emitter(pcode::AddressWidths widths) : widths(widths) {}

    void SelectSection(MOFA_SECTIONS section) { section_ = section; } // CODE, INIT or FILE_DATA receives what follows
    uint32_t size(MOFA_SECTIONS section) const { return uint32_t(sections_[size_t(section)].size()); }
    const std::vector<uint8_t>& bytes(MOFA_SECTIONS section) const { return sections_[size_t(section)]; }

    void EmitByte(uint8_t byte) { Emit(byte, 1); }
    void Emit(uint32_t value, int width); // little-endian
    void EmitText(std::string_view text);
    void EmitAddress(ADDRESS& address);
    // An instruction with an address, which the linker moves.
    void Emit(uint8_t opcode, ADDRESS& address) {
        EmitByte(opcode);
        EmitAddress(address);
    }
    // The place where the next byte goes will receive what the list is about.
    void AddReference(ReferenceList& list);

    ADDRESS& NewCodeAddress(const AddressTag& tag) { return addresses_.emplace_back(tag, uint8_t(MOFA_ADDR_CODE)); }
    ADDRESS& NewDataAddress(const AddressTag& tag) { return addresses_.emplace_back(tag, uint8_t(0)); }
    // An element or member at a fixed offset; always the same object for the same place.
    ADDRESS& SubAddress(ADDRESS& base, uint32_t offset);
    void DefineLabel(ADDRESS& address);
    Pool<ADDRESS>& addresses() { return addresses_; }
    const std::vector<ADDRESS*>& elements() const { return elements_; } // those of them that have a base

    const pcode::AddressWidths widths;
    ReadOnlyData readOnly;
    bool isCodePending = false; // a code address has been defined; pages read and clear it

    // While one of these lives, code is parsed for its type alone and leaves no bytes behind.
    class Suppression {
    public:
        explicit Suppression(Emitter& emitter) : emitter_(emitter) { ++emitter_.suppressed_; }
        ~Suppression() { --emitter_.suppressed_; }
        Suppression(const Suppression&) = delete;

    private:
        Emitter& emitter_;
    };
    bool isSuppressed() const { return suppressed_; }

private:
    int suppressed_ = 0;
    MOFA_SECTIONS section_ = MOFA_SECTION_CODE;
    std::array<std::vector<uint8_t>, MOFA_SECTION_FILE_DATA + 1> sections_;
    Pool<Reference> references_;
    Pool<ADDRESS> addresses_;
    std::vector<ADDRESS*> elements_;
    std::map<std::pair<const ADDRESS*, uint32_t>, ADDRESS*> subAddresses_; // by base and offset
};
