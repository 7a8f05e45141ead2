#include "modra/storage/sections.h"

namespace modra {

void refuseFile(std::string_view reason, LONG code) { ThrowError(code, "%s", reason); }

Text SectionReader::name(DWORD symbol) {
    if (symbol == MOFA_NONE) return {};
    Symbol& recent = recent_[symbol % std::size(recent_)];
    if (recent.offset == symbol) return recent.name;

    const std::optional<std::string_view> narrow = file_.symbol(symbol);
    if (!narrow) refuseFile("a name lies outside the symbols", E_INVALIDARG);
    widened_.resize(std::max(widened_.size(), narrow->size()));
    recent = {symbol, Text(memory_, TextView(widened_.data(), text::widenTo(widened_.data(), *narrow)))};
    return recent.name;
}

}
