#pragma once
// How the project's browser and the call tree label and order their items.

#include <optional>
#include <string>

namespace vexa {

class CSettingsHelper;

// There is one: app().one<BrowserDisplayOptions>().
struct BrowserDisplayOptions {
    enum SortMode { byName, byFileName, byMemoryUsage };

    SortMode sortMode = byName;
    bool sortDescending = false;
    bool showFileNames = false;
    bool showMemoryUsage = true;

    void exchange(CSettingsHelper& preferences);
};

struct ItemLabel {
    std::string name;
    std::string fileName = {};         // empty when it is not recorded
    std::optional<size_t> memory = {}; // in bytes; known after a build
};

// "on_sys_init @ main.kbs (12 Bytes)", or sorted by file name "main.kbs: on_sys_init (12 Bytes)"
std::string MakeBrowserLabel(const ItemLabel& label, const BrowserDisplayOptions& options);
std::string bytesText(size_t count); // "1 Byte", "4 Bytes"

// By memory usage, those without a figure come last in both directions.
bool comesBefore(const ItemLabel& first, const ItemLabel& second, const BrowserDisplayOptions& options);

}
