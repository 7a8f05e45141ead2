#pragma once
// What "Browser - File" shows: the procedures, globals, constants and types that one file declares.

#include "vexa/editor/items/code_items.h"
#include "vexa/editor/items/images.h"

#include <vector>

namespace vexa {

class CSettingsHelper;

struct FileItem {
    std::string displayName; // "put (decl)"
    std::string name;
    SourcePlace place;
    EKvSrcItem kind;
    CodeImage image;
};

// There is one: app().one<FileItemOrder>().
struct FileItemOrder {
    enum Mode { natural, byName };
    Mode mode = natural;
    bool isDescending = false;

    void exchange(CSettingsHelper& preferences);
    bool CompareRecords(const FileItem& first, const FileItem& second) const; // whether it comes before
};

// One for each declaration in the module's own file.
std::vector<FileItem> itemsOfFile(IKvModule& module);

}
