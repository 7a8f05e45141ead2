#pragma once
// What a project file says, as plain values.

#include "interfaces/plix.h"
#include "vexa/project/platforms/definitions.h"

namespace vexa {

struct ProjectSettings {
    struct Address {
        std::string platform, transport, address;
        bool operator==(const Address&) const = default;
    };

    std::string name, platform, transport;
    std::string librarySet; // its folder's name
    std::string output;     // with its macros
    std::string defines;
    bool isDebug = false;
    std::vector<Address> addresses = {};

    bool operator==(const ProjectSettings&) const = default;
};
ProjectSettings settingsOf(IPlixFile& file);

struct ItemRecord {
    std::string location, path, type, format = {}, condition = {};
    bool isLocked = false;

    bool operator==(const ItemRecord&) const = default;
};
ItemRecord recordOf(IPlixItem& item);

// What the paths of the items at "project", "library" or "commonlib" count from.
std::string folderOfLocation(IPlixFile& file, std::string_view location);

// Two files with equal contents mean the same, however they are written.
struct ProjectContent {
    ProjectSettings settings; // its definitions in one form and order
    std::vector<ItemRecord> items;

    bool operator==(const ProjectContent&) const = default;
};
ProjectContent contentOf(IPlixFile& file);

// Watches, breakpoints and bookmarks: what of the per-user file the user has made.
std::string marksIn(IPlixFile& file);

// Whether it is open, its caret and its breakpoints. From null, the item starts afresh.
void copyItemState(const Ref<IPlixItem>& from, const Ref<IPlixItem>& to);

// Open editors, carets, breakpoints, bookmarks and watches, also those that the per-user file couldn't take. Items are
// matched by their paths.
void carryUserState(IPlixFile& from, IPlixFile& to);

}
