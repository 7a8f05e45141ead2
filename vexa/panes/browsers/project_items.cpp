#include "vexa/panes/browsers/project_items.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/path.h"
#include "vexa/editor/items/namesakes.h"

#include <algorithm>
#include <ranges>

namespace vexa {

using enum ItemGroup;

std::string ProjectItem::unusedTip() const {
    std::string tip = isUnused ? "This item is not used anywhere" : "";
    if (isUnused && hasUnusedLocals) tip += "\n\n";
    if (hasUnusedLocals)
        tip += "This function contains unused variables.\nExpand to see the variables for this function.";
    return tip;
}

std::string ProjectItem::caption(const BrowserDisplayOptions& options) const {
    if (!isOfPlatform(group)) return MakeBrowserLabel(label, options);
    return label.memory && options.showMemoryUsage ? label.name + " : " + bytesText(*label.memory) : label.name;
}

static std::optional<size_t> sizeOf(IKvSrcItem* item) {
    const Ref<IKvType> type = item ? com::get(*item, &IKvSrcItem::get_Type) : nullptr;
    return type ? std::optional(com::get(*type, &IKvType::get_Size)) : std::nullopt;
}

static bool hasCallTree(IKvFunction& procedure) {
    const auto isFilled = []<class List>(const Ref<List>& list) { return list && com::get(*list, &List::get_Count); };
    return isFilled(com::get(procedure, &IKvFunction::get_CalleeList)) ||
           isFilled(com::get(procedure, &IKvFunction::get_CallerList)) ||
           isFilled(com::get(procedure, &IKvFunction::get_LocalList));
}

static std::string keyOf(const std::string& name, const std::string& file) { return name + '\n' + file; }

// Puts one item after the other into its group.
class ProjectItems::Sorter {
public:
    Sorter(ProjectItems& items, Folders folders, IKvModule* built)
        : groups_(items.groups_), folders_(std::move(folders)), built_(built) {}

    void add(IKvSrcItem& item) {
        enterFile(primaryPlaceOf(item).value_or(SourcePlace()).path);
        switch (KindOf(item)) {
        case EKvSrcItem_Type: return addType(item);
        case EKvSrcItem_Const: return addConstant(item);
        case EKvSrcItem_Variable: return addVariable(item);
        case EKvSrcItem_Function: return addProcedure(*Ref(&item).as<IKvFunction>());
        case EKvSrcItem_Object: return addObject(*Ref(&item).as<IKvObject>());
        default: return;
        }
    }

private:
    enum class Origin { project, library, platform };

    // Most items lie in the file of the one before.
    void enterFile(const std::string& path) {
        if (path == path_) return;
        path_ = path;
        const std::string full = path.empty() ? "" : path::full(path);
        origin_ = !folders_.library.empty() && full.starts_with(folders_.library) ? Origin::library
                  : full.starts_with(folders_.platforms)                          ? Origin::platform
                                                                                  : Origin::project;
    }

    ItemGroup groupOf(ItemGroup inProject, ItemGroup inLibrary, ItemGroup inPlatform) const {
        return origin_ == Origin::project ? inProject : origin_ == Origin::library ? inLibrary : inPlatform;
    }

    // An unused item is marked in the project, pale in the platform, and like any other in a library.
    ProjectItem entry(IKvSrcItem& item, ItemGroup group, CodeImage image, CodeImage pale = CodeImage::none) const {
        const bool unused = isUnused(item);
        const bool isOfFile = isStatic(item) || KindOf(item) == EKvSrcItem_Const;
        return {.item = &item,
                .group = group,
                .label = {nameOf(item), isOfPlatform(group) ? "" : std::string(path::fileNameOf(path_))},
                .image = isOfPlatform(group) && unused ? pale : image,
                .isUnused = unused && group >= procedures && group <= constants,
                .key = isOfFile ? keyOf(nameOf(item), path_) : nameOf(item)};
    }

    static void AddCodeItem(ItemsByName& items, ProjectItem entry) {
        const auto [place, isNew] = items.try_emplace(entry.key);
        if (isNew || isDefined(*entry.item)) place->second = std::move(entry);
    }
    void AddCodeItem(ProjectItem entry) {
        ItemsByName& items = groups_[size_t(entry.group)];
        AddCodeItem(items, std::move(entry));
    }

    void addType(IKvSrcItem& type) {
        AddCodeItem(entry(type, groupOf(types, libraryTypes, platformTypes), imageOf(type), CodeImage::unusedType));
    }

    void addConstant(IKvSrcItem& constant) {
        ProjectItem added = entry(constant, groupOf(constants, libraryConstants, platformConstants),
                                  CodeImage::constant, CodeImage::unusedConstant);
        if (built_) added.label.memory = sizeOf(&constant);
        AddCodeItem(std::move(added));
    }

    void addVariable(IKvSrcItem& variable) {
        ProjectItem added = entry(variable, groupOf(globals, libraryGlobals, globals), CodeImage::variable);
        if (const Ref<IKvVariable> built = built_ ? builtGlobal(*built_, variable) : nullptr)
            added.label.memory = sizeOf(built.get());
        AddCodeItem(std::move(added));
    }

    void addProcedure(IKvFunction& procedure) {
        if (isSyscall(procedure)) return addSyscall(procedure);
        const bool isEvent = handlesEvent(procedure) || groups_[size_t(events)].contains(nameOf(procedure));
        const ItemGroup group = isEvent ? events : groupOf(procedures, libraryProcedures, procedures);
        ProjectItem added = entry(procedure, group, isEvent ? CodeImage::event : CodeImage::procedure);
        if (isEvent && !isDefined(procedure)) {
            added.image = CodeImage::unhandledEvent;
            added.label.fileName.clear();
        }
        added.hasUnusedLocals = group != libraryProcedures && !unusedLocalsOf(procedure).empty();
        added.hasCallTree = hasCallTree(procedure);
        if (const Ref<IKvFunction> built = built_ ? builtProcedure(*built_, procedure) : nullptr)
            added.label.memory = com::get(*built, &IKvFunction::get_StackFrameSize);
        AddCodeItem(std::move(added));
    }

    void addSyscall(IKvFunction& syscall) {
        AddCodeItem(entry(syscall, syscalls, CodeImage::syscall, CodeImage::unusedSyscall));
    }

    void addObject(IKvObject& object) {
        ProjectItem added = entry(object, objects, CodeImage::object, CodeImage::unusedObject);
        for (const Ref<IKvSrcItem>& member : itemsOf(com::get(object, &IKvObject::get_MemberList))) {
            const EKvType kind = typeKindOf(*member);
            if (kind == EKvType_Function)
                AddCodeItem(added.members, entry(*member, objects, CodeImage::method, CodeImage::unusedMethod));
            else if (kind == EKvType_Property)
                AddCodeItem(added.members, entry(*member, objects, CodeImage::property, CodeImage::unusedProperty));
        }
        AddCodeItem(std::move(added));
    }

    std::array<ItemsByName, itemGroupCount>& groups_;
    const Folders folders_;
    const Ref<IKvModule> built_;
    std::string path_;
    Origin origin_ = Origin::project;
};

ProjectItems::ProjectItems(const std::vector<Ref<IKvSrcItem>>& items, Folders folders, IKvModule* built) {
    Sorter sorter(*this, std::move(folders), built);
    for (const Ref<IKvSrcItem>& item : items)
        if (!isNameless(*item)) sorter.add(*item);
}

bool ProjectItems::isMarked(ItemGroup group) const {
    return std::ranges::any_of((*this)[group] | std::views::values, &ProjectItem::isMarked);
}

// Names are visited without regard to case, but must begin exactly so.
static const ProjectItem* findIn(const ItemsByName& items, std::string_view text, ProjectItems::Match match) {
    for (auto item = items.lower_bound(text); item != items.end(); ++item) {
        const std::string_view name = item->second.label.name;
        if (!text::sameName(name.substr(0, text.size()), text)) break;
        if (match == ProjectItems::Match::whole ? name == text : name.starts_with(text)) return &item->second;
    }
    return nullptr;
}

const ProjectItem* ProjectItems::FindItemByName(std::string_view text, Match match) const {
    if (text.empty()) return nullptr;
    for (const std::string_view separator : {".", "->"}) {
        const size_t at = text.find(separator);
        if (at == text.npos) continue;
        const std::string_view member = text.substr(at + separator.size());
        const ProjectItem* object = at ? findIn((*this)[objects], text.substr(0, at), match) : nullptr;
        return object && !member.empty() ? findIn(object->members, member, match) : object;
    }
    for (const ItemsByName& group : groups_)
        if (const ProjectItem* found = findIn(group, text, match)) return found;
    return nullptr;
}

const ProjectItem* ProjectItems::FindItemOfFile(const std::string& name, const std::string& file) const {
    const std::string key = keyOf(name, file);
    for (const ItemsByName& group : groups_)
        if (const auto own = group.find(key); own != group.end()) return &own->second;
    return FindItemByName(name, Match::whole);
}

std::vector<const ProjectItem*> inOrder(const ItemsByName& items, const BrowserDisplayOptions& options) {
    std::vector<const ProjectItem*> ordered;
    ordered.reserve(items.size());
    for (const ProjectItem& item : items | std::views::values)
        ordered.push_back(&item);
    if (!ordered.empty() && !isOfPlatform(ordered.front()->group))
        std::ranges::stable_sort(ordered, [&](const ProjectItem* first, const ProjectItem* second) {
            return comesBefore(first->label, second->label, options);
        });
    return ordered;
}

}
