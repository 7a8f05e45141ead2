#include "vexa/shell/widgets/history_box.h"

#include "common/look/qt_text.h"
#include "vexa/core/settings_helper.h"

namespace vexa {

static constexpr int limit = 20;

CUniqueComboBox::CUniqueComboBox() {
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(30);
}

void CUniqueComboBox::LoadHistory(std::string_view section, const std::string& key) {
    const settings::Key stored = settingsKey(section);
    clear();
    for (int index = 0; index < limit; ++index) {
        const QString entry = toQt(stored.text(text::format("%s_%d", key, index)).value_or(""));
        if (entry.isEmpty()) break;
        if (findText(entry) < 0) addItem(entry);
    }
    setEditText(toQt(stored.text(key).value_or("")));
}

void CUniqueComboBox::SaveHistory(std::string_view section, const std::string& key) const {
    storeSettings([&] {
        settings::Key stored = settingsKey(section);
        for (int index = 0; index < std::min(limit, count()); ++index)
            stored.set(text::format("%s_%d", key, index), fromQt(itemText(index)));
        if (findText(currentText()) >= 0) stored.set(key, fromQt(currentText()));
    });
}

void CUniqueComboBox::AddToHistory(const QString& text) {
    if (text.isEmpty() || findText(text) >= 0) return;
    const QString shown = currentText();
    insertItem(0, text);
    setEditText(shown);
}

}
