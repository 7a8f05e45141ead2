#include "modra/storage/sections.h"

namespace modra {

void refuseFile(std::string_view reason, LONG code) { ThrowError(code, "%s", reason); }

SectionReader::SectionReader(const container::File& file)
    : file_(file), names_(std::make_unique_for_overwrite<char16_t[]>(bytes(MOFA_SECTION_SYMBOLS).size())) {}

std::u16string_view SectionReader::name(DWORD symbol) {
    if (symbol == MOFA_NONE) return u"";
    const std::optional<std::string_view> narrow = file_.symbol(symbol);
    if (!narrow) refuseFile("a name lies outside the symbols", E_INVALIDARG);
    return {&names_[symbol], text::widenTo(&names_[symbol], *narrow)};
}

}
