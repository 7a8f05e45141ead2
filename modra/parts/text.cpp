#include "modra/parts/text.h"

#include "system/text.h"

#include <algorithm>

namespace modra {

Text::Text(Arena& memory, std::initializer_list<TextView> pieces) {
    size_t size = 0;
    for (TextView piece : pieces)
        size += piece.size();
    if (size == 0) return;
    auto* length = new (memory.allocate(sizeof(uint32_t) + (size + 1) * sizeof(char16_t))) uint32_t(uint32_t(size));
    auto* next = reinterpret_cast<char16_t*>(length + 1);
    units_ = next;
    for (TextView piece : pieces)
        next = std::ranges::copy(piece, next).out;
    *next = 0;
}

Decimal::Decimal(int64_t number) : first_(std::size(digits_)) {
    uint64_t rest = number < 0 ? 0 - uint64_t(number) : uint64_t(number);
    do
        digits_[--first_] = char16_t(u'0' + rest % 10);
    while (rest /= 10);
    if (number < 0) digits_[--first_] = u'-';
}

Name::Name(TextView text, Case letters) : text_(text), hash_(2166136261u), case_(letters) {
    for (char16_t unit : text)
        hash_ = (hash_ ^ text::lowerLetter(unit)) * 16777619u; // FNV-1a
}

bool Name::matchesInAnyCase(TextView other) const { return text::sameName(text_, other); }

}
