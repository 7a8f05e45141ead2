#include "vexa/project/document/project_file.h"

#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/open_project.h"

namespace vexa {

namespace {

std::string keyOf(IPlixItem& item) {
    return (isLibraryItem(item) ? "library:" : "project:") + text::lower(com::get(item, &IPlixItem::get_RelativePath));
}

void copyBreakpoints(IPlixSourceItem* from, IPlixSourceItem& to) {
    const Ref<IPlixIntSet> lines = com::get(to, &IPlixSourceItem::get_Breakpoints);
    com::check(lines->RemoveAllItems());
    if (!from) return;
    const Ref<IPlixIntSet> old = com::get(*from, &IPlixSourceItem::get_Breakpoints);
    for (LONG index = 0, count = com::get(*old, &IPlixIntSet::get_Count); index < count; ++index)
        com::check(lines->SetItem(com::get(*old, &IPlixIntSet::get_Item, index), VARIANT_TRUE));
}

// A file that has moved to another folder is found by its name; one that was there before is not taken for it.
void copyBookmarks(IPlixFile& from, IPlixFile& to) {
    const auto counterpart = [](IPlixFile& file, IPlixItem& item) {
        return com::get(file, &IPlixFile::FindItem, Bstr(fullPathOf(item)));
    };
    com::check(to.DeleteAllBookmarks());
    for (auto old = com::get(from, &IPlixFile::get_FirstBookmark); old;
         old = com::get(*old, &IPlixBookmark::get_Next)) {
        const auto file = com::get(*old, &IPlixBookmark::get_File);
        const auto item = counterpart(to, *file).as<IPlixTextItem>();
        if (!item || counterpart(from, *item) != file) continue;
        Ref<IPlixBookmark> made;
        com::check(item->SetBookmark(com::get(*old, &IPlixBookmark::get_Line), VARIANT_TRUE, made.put()));
    }
}

}

ProjectSettings settingsOf(IPlixFile& file) {
    ProjectSettings settings{
        .name = com::get(file, &IPlixFile::get_ProjectName),
        .platform = com::get(file, &IPlixFile::get_PlatformName),
        .transport = com::get(file, &IPlixFile::get_TransportName),
        .librarySet = com::get(file, &IPlixFile::get_SrcLibVersion),
        .output = com::get(file, &IPlixFile::get_OutputRelativePathUnresolved),
        .defines = com::get(file, &IPlixFile::get_Defines),
        .isDebug = com::get(file, &IPlixFile::get_DebugMode),
    };
    for (LONG index = 0, count = com::get(file, &IPlixFile::get_DeviceAddressCount); index < count; ++index) {
        Bstr transport, address, platform;
        com::check(file.GetDeviceAddressData(index, transport.put(), address.put(), platform.put()));
        if (!address.view().empty()) settings.addresses.push_back({platform.utf8(), transport.utf8(), address.utf8()});
    }
    return settings;
}

ItemRecord recordOf(IPlixItem& item) {
    return {
        .location = com::get(item, &IPlixItem::get_Location),
        .path = com::get(item, &IPlixItem::get_RelativePath),
        .type = com::get(item, &IPlixItem::get_Type),
        .format = com::get(item, &IPlixItem::get_Format),
        .condition = com::get(item, &IPlixItem::get_Condition),
        .isLocked = com::get(item, &IPlixItem::get_IsLocked),
    };
}

std::string folderOfLocation(IPlixFile& file, std::string_view location) {
    const bool isLibrary = location == "commonlib" || location == "library";
    return com::get(file, isLibrary ? &IPlixFile::get_SrcLibDirectory : &IPlixFile::get_ProjectDirectory);
}

ProjectContent contentOf(IPlixFile& file) {
    ProjectContent content{settingsOf(file), {}};
    content.settings.defines = BuildDefinitions(definitionsIn(content.settings.defines));
    for (const Ref<IPlixItem>& item : itemsIn(file))
        content.items.push_back(recordOf(*item));
    return content;
}

std::string marksIn(IPlixFile& file) {
    std::string marks = com::get(file, &IPlixFile::get_WatchList);
    for (const Ref<IPlixItem>& item : itemsIn(file)) {
        const auto source = item.as<IPlixSourceItem>();
        const auto lines = source ? com::get(*source, &IPlixSourceItem::get_Breakpoints) : nullptr;
        for (LONG index = 0; lines && index < com::get(*lines, &IPlixIntSet::get_Count); ++index)
            marks += text::format("\n%s(%d)", fullPathOf(*item), com::get(*lines, &IPlixIntSet::get_Item, index));
    }
    for (auto mark = com::get(file, &IPlixFile::get_FirstBookmark); mark;
         mark = com::get(*mark, &IPlixBookmark::get_Next))
        marks += text::format("\n%s:%d", fullPathOf(*com::get(*mark, &IPlixBookmark::get_File)),
                              com::get(*mark, &IPlixBookmark::get_Line));
    return marks;
}

void copyItemState(const Ref<IPlixItem>& from, const Ref<IPlixItem>& to) {
    com::check(to->put_OpenState(from ? com::get(*from, &IPlixItem::get_OpenState) : PLIX_ITEM_CLOSED));
    if (const auto text = to.as<IPlixTextItem>()) {
        const auto old = from.as<IPlixTextItem>();
        com::check(text->put_FirstVisibleLine(old ? com::get(*old, &IPlixTextItem::get_FirstVisibleLine) : 0));
        com::check(text->put_CursorPos(old ? com::get(*old, &IPlixTextItem::get_CursorPos) : 0));
    }
    if (const auto source = to.as<IPlixSourceItem>()) copyBreakpoints(from.as<IPlixSourceItem>().get(), *source);
}

void carryUserState(IPlixFile& from, IPlixFile& to) {
    std::map<std::string, Ref<IPlixItem>> oldItems;
    for (const Ref<IPlixItem>& item : itemsIn(from))
        oldItems[keyOf(*item)] = item;
    for (const Ref<IPlixItem>& item : itemsIn(to))
        copyItemState(oldItems[keyOf(*item)], item);
    copyBookmarks(from, to);
    com::check(to.put_WatchList(Bstr(com::get(from, &IPlixFile::get_WatchList))));
}

}
