#pragma once
// What "Browser - Project" shows: the global items of all files, in their groups, with what is known of their use and
// of their memory.

#include "interfaces/modra.h"
#include "system/text.h"
#include "vexa/editor/items/images.h"
#include "vexa/editor/items/labels.h"

#include <array>
#include <map>
#include <vector>

namespace vexa {

// In the order of the tree, and of a search.
enum class ItemGroup {
    events,
    procedures,
    globals,
    types,
    constants,
    libraryProcedures,
    libraryGlobals,
    libraryTypes,
    libraryConstants,
    objects,
    syscalls,
    platformTypes,
    platformConstants,
};
constexpr size_t itemGroupCount = 13;
constexpr bool isOfPlatform(ItemGroup group) { return group >= ItemGroup::objects; }

struct ProjectItem;
// By their keys. Of several items with one key there is a definition, if any of them has one.
using ItemsByName = std::map<std::string, ProjectItem, text::NameOrder>;

struct ProjectItem {
    Ref<IKvSrcItem> item; // which keeps all modules of its parse alive
    ItemGroup group;
    ItemLabel label;
    CodeImage image = CodeImage::none;
    bool isUnused = false, hasUnusedLocals = false; // only where that is marked
    bool hasCallTree = false;
    ItemsByName members = {}; // of an object
    std::string key = {};     // its name; with its file's path, if only that file knows it

    bool isMarked() const { return isUnused || hasUnusedLocals; }
    std::string unusedTip() const;
    std::string caption(const BrowserDisplayOptions& options) const;
};

class ProjectItems {
public:
    struct Folders {
        std::string library, platforms; // full paths that end with "/"; the first may be empty
    };

    ProjectItems() = default;
    // The figures for memory come from the program database, if there is one.
    ProjectItems(const std::vector<Ref<IKvSrcItem>>& items, Folders folders, IKvModule* built);

    const ItemsByName& operator[](ItemGroup group) const { return groups_[size_t(group)]; }
    bool isMarked(ItemGroup group) const;

    // "put", "lamp.green" or "lamp->green": the first item whose name begins so, or is so.
    enum class Match { beginning, whole };
    const ProjectItem* FindItemByName(std::string_view text, Match match) const;
    // The one that only the file knows, or else the first of that name.
    const ProjectItem* FindItemOfFile(const std::string& name, const std::string& file) const;

private:
    class Sorter;
    std::array<ItemsByName, itemGroupCount> groups_;
};

// Those of the platform always stand by their names.
std::vector<const ProjectItem*> inOrder(const ItemsByName& items, const BrowserDisplayOptions& options);

}
