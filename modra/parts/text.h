#pragma once
// Texts as parts keep them, and names as look-ups take them.

#include "modra/parts/arena.h"

#include <initializer_list>
#include <string_view>

namespace modra {

using TextView = std::u16string_view;

// A text in an arena that never changes: one pointer, with the length before the first unit and a zero behind the last.
class Text {
public:
    Text() = default;
    Text(Arena& memory, TextView text) : Text(memory, {text}) {}
    // Text(memory, {u"?A:", name, u":", Decimal(index)})
    Text(Arena& memory, std::initializer_list<TextView> pieces);

    uint32_t size() const { return units_ ? reinterpret_cast<const uint32_t*>(units_)[-1] : 0; }
    bool empty() const { return !units_; }
    const char16_t* c_str() const { return units_ ? units_ : u""; }
    TextView view() const { return {c_str(), size()}; }
    operator TextView() const { return view(); }

private:
    const char16_t* units_ = nullptr;
};

// A number as a piece of a text.
class Decimal {
public:
    Decimal(int64_t number);
    operator TextView() const { return {digits_ + first_, sizeof digits_ / sizeof *digits_ - first_}; }

private:
    char16_t digits_[20];
    size_t first_;
};

enum class Case : bool { ignored, exact };

// A name to look for, hashed once for all the places that are searched. The hash knows no case.
class Name {
public:
    Name(TextView text, Case letters = Case::exact);

    uint32_t hash() const { return hash_; }
    bool matches(TextView other) const { return text_ == other || (case_ == Case::ignored && matchesInAnyCase(other)); }

private:
    bool matchesInAnyCase(TextView other) const;

    TextView text_;
    uint32_t hash_;
    Case case_;
};

}
