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
    // `saveChanges` leaves alone what nobody has changed here since it was loaded or saved: another IDE may have.
    enum Direction { load, save, saveChanges };
    explicit CSettingsHelper(Direction direction, settings::Key key = settingsKey("Preferences"))
        : direction_(direction), key_(std::move(key)) {}

    bool isLoading() const { return direction_ == load; }
    CSettingsHelper subSection(std::string_view name) const { return CSettingsHelper(direction_, key_.child(name)); }
    // One beside "Preferences".
    CSettingsHelper section(std::string_view name) const { return CSettingsHelper(direction_, settingsKey(name)); }

    template <class Number>
        requires std::is_integral_v<Number> || std::is_enum_v<Number>
    void operator()(std::string_view name, Number& value) {
        const auto stored = key_.number(name);
        if (isLoading() && stored) value = Number(*stored);
        if (isDue(name, std::to_string(int32_t(value)), stored.has_value())) key_.set(name, int32_t(value));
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
        const auto stored = key_.binary(name);
        if (isLoading() && stored && stored->size() == sizeof record)
            std::memcpy(&record, stored->data(), sizeof record);
        const std::span bytes(reinterpret_cast<const uint8_t*>(&record), sizeof record);
        if (isDue(name, {bytes.begin(), bytes.end()}, stored.has_value())) key_.set(name, bytes);
    }
    void orNone(std::string_view name, std::string& value); // an empty text isn't stored

private:
    bool isDue(std::string_view name, const std::string& value, bool isStored) const; // has it to be written?

    Direction direction_;
    settings::Key key_;
};

}
