#include "bevo/code/emission.h"

void Emitter::Emit(uint32_t value, int width) {
    if (suppressed_) return;
    std::vector<uint8_t>& section = sections_[size_t(section_)];
    for (; width > 0; --width, value >>= 8)
        section.push_back(uint8_t(value));
}

void Emitter::EmitText(std::string_view text) {
    if (suppressed_) return;
    std::vector<uint8_t>& section = sections_[size_t(section_)];
    section.insert(section.end(), text.begin(), text.end());
}

void Emitter::EmitAddress(ADDRESS& address) {
    AddReference(address.references);
    Emit(address.value, address.isCode() ? widths.code : widths.data);
}

static uint8_t referenceType(MOFA_SECTIONS section) {
    switch (section) {
    case MOFA_SECTION_INIT: return MOFA_REF_INIT;
    case MOFA_SECTION_FILE_DATA: return MOFA_REF_HTML;
    default: return MOFA_REF_CODE;
    }
}

void Emitter::AddReference(ReferenceList& list) {
    if (suppressed_) return;
    list.append(references_.emplace_back(nullptr, size(section_), referenceType(section_)));
}

ADDRESS& Emitter::SubAddress(ADDRESS& base, uint32_t offset) {
    ADDRESS*& address = subAddresses_[{&base, offset}];
    if (!address) {
        address = &addresses_.emplace_back(AddressTag{AddressTag::element}, uint8_t(0), &base, offset);
        elements_.push_back(address);
    }
    return *address;
}

void Emitter::DefineLabel(ADDRESS& address) {
    address.value = size(section_);
    address.flags |= MOFA_ADDR_DEFINED;
    if (section_ == MOFA_SECTION_INIT) address.flags |= MOFA_ADDR_INIT;
    isCodePending = true;
}
