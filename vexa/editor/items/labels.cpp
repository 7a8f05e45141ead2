#include "vexa/editor/items/labels.h"

#include "system/text.h"
#include "vexa/core/settings_helper.h"

namespace vexa {

void BrowserDisplayOptions::exchange(CSettingsHelper& preferences) {
    preferences("BrowserViewSortMode", sortMode);
    preferences("BrowserViewSortDescending", sortDescending);
    preferences("BrowserViewFileNames", showFileNames);
    preferences("BrowserViewMemoryUsage", showMemoryUsage);
}

std::string bytesText(size_t count) { return text::format(count > 1 ? "%u Bytes" : "%u Byte", count); }

std::string MakeBrowserLabel(const ItemLabel& label, const BrowserDisplayOptions& options) {
    std::string text = label.name;
    if (options.showFileNames && !label.fileName.empty())
        text = options.sortMode == BrowserDisplayOptions::byFileName ? label.fileName + ": " + text
                                                                     : text + " @ " + label.fileName;
    if (options.showMemoryUsage && label.memory) text += " (" + bytesText(*label.memory) + ")";
    return text;
}

bool comesBefore(const ItemLabel& first, const ItemLabel& second, const BrowserDisplayOptions& options) {
    const ItemLabel& lesser = options.sortDescending ? second : first;
    const ItemLabel& greater = options.sortDescending ? first : second;
    switch (options.sortMode) {
    case BrowserDisplayOptions::byName: return lesser.name < greater.name;
    case BrowserDisplayOptions::byFileName:
        return std::tie(lesser.fileName, lesser.name) < std::tie(greater.fileName, greater.name);
    case BrowserDisplayOptions::byMemoryUsage:
        return first.memory && second.memory ? *lesser.memory < *greater.memory : first.memory.has_value();
    }
    return false;
}

}
