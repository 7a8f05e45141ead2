#include "vexa/core/open_project.h"

#include "common/tools/files.h"
#include "system/files.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"

namespace vexa {

std::string OpenProject::path() const { return com::get(file(), &IPlixFile::get_FullPath); }

std::string OpenProject::imagePath() const {
    const std::string output = com::get(file(), &IPlixFile::get_OutputRelativePath);
    return path::full(output.empty() ? "output.kpc" : output, com::get(file(), &IPlixFile::get_ProjectDirectory));
}

// The setting may name any file.
void OpenProject::removeImage() const {
    const std::string image = imagePath();
    if (!isImagePlace(image, com::get(file(), &IPlixFile::get_ProjectDirectory))) return;
    const auto item = FindItem(image);
    if (!files::isSameFile(image, path()) && !(item && files::isSameFile(image, fullPathOf(*item))))
        files::remove(image);
}

std::string OpenProject::GetPlatformsFolder() const {
    const std::string folder = files::find(com::get(file(), &IPlixFile::get_ProjectDirectory) + "Platforms");
    return files::isFolder(folder) ? folder + "/" : "";
}

bool OpenProject::isDebug() const { return com::get(file(), &IPlixFile::get_DebugMode); }

std::string OpenProject::GetTargetAddress() const {
    const std::string name = transport().name;
    Bstr address;
    if (!name.empty())
        com::check(
            file().get_DeviceAddress(Bstr(com::get(file(), &IPlixFile::get_PlatformName)), Bstr(name), address.put()));
    return address.utf8();
}

void OpenProject::setTargetAddress(std::string_view address) {
    com::check(file().put_DeviceAddress(Bstr(com::get(file(), &IPlixFile::get_PlatformName)), Bstr(transport().name),
                                        Bstr(address)));
    SetModifiedFlag();
}

std::vector<Ref<IPlixItem>> itemsIn(IPlixFile& file) {
    std::vector<Ref<IPlixItem>> items;
    for (LONG index = 0, count = com::get(file, &IPlixFile::get_ItemCount); index < count; ++index)
        items.push_back(com::get(file, &IPlixFile::get_Item, index));
    return items;
}

std::vector<Ref<IPlixItem>> OpenProject::items() const { return itemsIn(file()); }

Ref<IPlixItem> OpenProject::FindItem(std::string_view path) const {
    Ref<IPlixItem> item;
    com::check(file().FindItem(Bstr(path), item.put()));
    return item;
}

Ref<IPlixItem> OpenProject::itemOfSource(std::string_view path) const {
    const Ref<IPlixItem> item = FindItem(path);
    const bool isThere = path::isAbsolute(path) && files::exists(path);
    return item && isThere && !files::isSameFile(path, fullPathOf(*item)) ? nullptr : item;
}

std::string fullPathOf(IPlixItem& item) { return com::get(item, &IPlixItem::get_FullPath); }
std::string fileNameOf(IPlixItem& item) { return com::get(item, &IPlixItem::get_FileName); }
std::string typeOf(IPlixItem& item) { return com::get(item, &IPlixItem::get_Type); }
int codePageOf(IPlixItem& item) { return int(text::leadingNumber(com::get(item, &IPlixItem::get_Format))); }
bool isLocked(IPlixItem& item) { return com::get(item, &IPlixItem::get_IsLocked); }
bool isLibraryItem(IPlixItem& item) { return com::get(item, &IPlixItem::get_IsLibraryItem); }
bool isOwnItem(IPlixItem& item, std::string_view type) {
    return text::sameName(typeOf(item), type) && !isLibraryItem(item);
}

Ref<IKvBrowserFile> browserFileOf(IPlixItem& item) {
    const auto source = Ref(&item).as<IPlixSourceItem>();
    return source ? com::get(*source, &IPlixSourceItem::get_BrowserFile).as<IKvBrowserFile>() : nullptr;
}

}
