#pragma once

#include <QComboBox>

namespace vexa {

// An editable drop-down list that remembers what was entered, the newest first.
class CUniqueComboBox : public QComboBox {
public:
    CUniqueComboBox();

    // "search_pattern_0", "search_pattern_1", ..., and the last text as "search_pattern".
    void LoadHistory(std::string_view section, const std::string& key);
    void SaveHistory(std::string_view section, const std::string& key) const;

    void AddToHistory(const QString& text); // one that is there keeps its place
    void AddCurrentText() { AddToHistory(currentText()); }
};

}
