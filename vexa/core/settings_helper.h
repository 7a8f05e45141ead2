#pragma once
// A block of settings names its values once, for loading and for saving:
//   void exchange(CSettingsHelper& preferences) { preferences("TabWidth", tabWidth); }

#include "system/settings.h"

#include <concepts>
#include <cstring>
#include <utility>

namespace vexa {

// "Kavor/VEXA", or a section of it.
settings::Key settingsKey(std::string_view section = {});

// Writes changes at once. Gives why they could not be stored, or nothing: most callers go on without a word, for
// nothing else depends on them.
std::string storeSettings(const std::function<void()>& changes);

// A value that is absent keeps what it was.
class CSettingsHelper {
public:
    enum Direction { load, save };
    explicit CSettingsHelper(Direction direction, settings::Key key = settingsKey("Preferences"))
        : direction_(direction), key_(std::move(key)) {}

    bool isLoading() const { return direction_ == load; }
    CSettingsHelper subSection(std::string_view name) const { return CSettingsHelper(direction_, key_.child(name)); }
    // One beside "Preferences".
    CSettingsHelper section(std::string_view name) const { return CSettingsHelper(direction_, settingsKey(name)); }

    template <class Number>
        requires std::is_integral_v<Number> || std::is_enum_v<Number>
    void operator()(std::string_view name, Number& value) {
        if (!isLoading()) return key_.set(name, int32_t(value));
        if (const auto stored = key_.number(name)) value = Number(*stored);
    }
    // A stored number beyond the limits is ignored.
    template <std::integral Number> void operator()(std::string_view name, Number& value, int lowest, int highest) {
        Number stored = value;
        (*this)(name, stored);
        if (std::cmp_greater_equal(stored, lowest) && std::cmp_less_equal(stored, highest)) value = stored;
    }
    void operator()(std::string_view name, std::string& value);
    // A stored value of another length is ignored.
    template <class Record> void binary(std::string_view name, Record& record) {
        if (!isLoading()) return key_.set(name, std::span(reinterpret_cast<const uint8_t*>(&record), sizeof record));
        const auto stored = key_.binary(name);
        if (stored && stored->size() == sizeof record) std::memcpy(&record, stored->data(), sizeof record);
    }
    void remove(std::string_view name) { key_.removeValue(name); }

private:
    Direction direction_;
    settings::Key key_;
};

}
