#include "vexa/core/settings_helper.h"

#include "system/errors.h"

#include <map>

namespace vexa {

// What each value was here when it was last loaded or saved.
static std::map<std::string, std::optional<std::string>> known;

settings::Key settingsKey(std::string_view section) {
    const settings::Key root("Kavor/VEXA");
    return section.empty() ? root : root.child(section);
}

std::string storeSettings(const std::function<void()>& changes) {
    try {
        settings::together(changes);
        return {};
    } catch (const errors::SystemError& error) {
        known.clear(); // all is due again
        return error.what();
    }
}

void CSettingsHelper::operator()(std::string_view name, std::string& value) {
    const auto stored = key_.text(name);
    if (isLoading() && stored) value = *stored;
    if (isDue(name, value, stored.has_value())) key_.set(name, value);
}

void CSettingsHelper::orNone(std::string_view name, std::string& value) {
    if (isLoading()) value = key_.text(name).value_or(value);
    if (!isDue(name, value, true)) return;
    if (value.empty())
        key_.removeValue(name);
    else
        key_.set(name, value);
}

bool CSettingsHelper::isDue(std::string_view name, const std::string& value, bool isStored) const {
    const bool hasChanged = std::exchange(known[key_.child(name).path()], value) != value;
    return direction_ == save || (direction_ == saveChanges && (hasChanged || !isStored));
}

}
