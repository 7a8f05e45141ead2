#include "common/orx/sl/horspool_find.h"

#include "system/text.h"

namespace orx::sl {

bool HorspoolFind::SetPattern(const void* pattern, size_t length, bool caseSensitive) {
    caseSensitive_ = caseSensitive;
    const bool copied = pattern_.Copy(static_cast<const char*>(pattern), length) >= 0;
    if (!copied) pattern_.Clear();
    BuildTables();
    return copied;
}

void HorspoolFind::BuildTables() {
    const size_t length = pattern_.GetCount();
    std::fill(std::begin(shifts_), std::end(shifts_), uint32_t(length));
    for (size_t i = 0; i + 1 < length; ++i)
        shifts_[uint8_t(caseSensitive_ ? pattern_[i] : text::lowerLetter(pattern_[i]))] = uint32_t(length - 1 - i);
    if (!caseSensitive_) std::copy_n(shifts_ + 'a', 26, shifts_ + 'A');
}

bool HorspoolFind::Matches(const char* window) const {
    for (size_t i = pattern_.GetCount(); i-- > 0;) {
        if (window[i] == pattern_[i]) continue;
        if (caseSensitive_ || text::lowerLetter(window[i]) != text::lowerLetter(pattern_[i])) return false;
    }
    return true;
}

ptrdiff_t HorspoolFind::Find(const void* buffer, size_t size) const {
    const char* const bytes = static_cast<const char*>(buffer);
    const size_t length = pattern_.GetCount();
    if (length == 0 || size < length) return -1;
    for (size_t at = 0; at <= size - length; at += shifts_[uint8_t(bytes[at + length - 1])])
        if (Matches(bytes + at)) return ptrdiff_t(at);
    return -1;
}

}
