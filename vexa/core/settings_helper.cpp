#include "vexa/core/settings_helper.h"

#include "system/errors.h"

namespace vexa {

settings::Key settingsKey(std::string_view section) {
    const settings::Key root("Kavor/VEXA");
    return section.empty() ? root : root.child(section);
}

std::string storeSettings(const std::function<void()>& changes) {
    try {
        settings::together(changes);
        return {};
    } catch (const errors::SystemError& error) {
        return error.what();
    }
}

void CSettingsHelper::operator()(std::string_view name, std::string& value) {
    if (!isLoading()) return key_.set(name, value);
    if (auto stored = key_.text(name)) value = std::move(*stored);
}

}
