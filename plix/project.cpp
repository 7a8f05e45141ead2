#include "plix/project.h"

#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace {

constexpr const char* userSuffix = "usr"; // demo.kpr, demo.kprusr

std::string numbered(const char* name, size_t number) { return name + std::to_string(number); }

ini::File loadFile(const std::string& path) {
    try {
        return ini::File::load(path);
    } catch (const errors::SystemError& error) {
        throw com::ComError(HRESULT_FROM_WIN32(error.code()), text::formatWide("unable to open file '%s'", path));
    }
}

// A stranger's project could keep the windows busy for minutes by its name alone.
void refuseEndlessTexts(const ini::File& file) {
    const char* key = file.findEndless({"platform", "src_lib_ver", "name", "output", "transport", "address", "path",
                                        "type", "format", "condition", "location"});
    if (key) throw com::ComError(E_INVALIDARG, text::formatWide("the text after '%s=' is too long", key));
}

// A write-protected project is saved as well, and not protected any more then.
void makeWritable(const std::string& path, files::Links links) {
    std::error_code ignored;
    const std::string real = files::resolve(path);
    if (links == files::Links::replace && std::filesystem::is_symlink(real, ignored)) return;
    std::filesystem::permissions(real, std::filesystem::perms::owner_write, std::filesystem::perm_options::add,
                                 ignored);
}

void saveFile(const ini::File& file, const std::string& path, files::Links links) {
    makeWritable(path, links);
    try {
        file.save(path, links);
    } catch (const errors::SystemError& error) {
        throw com::ComError(
            HRESULT_FROM_WIN32(error.code()),
            text::formatWide("unable to create file '%s': %s (%d)", path, errors::message(error.code()), error.code()));
    }
}

std::string keyIn(const ini::File& file, const std::string& section) {
    return CPlixItem::keyOf(file.text(section, "location"), file.text(section, "path"));
}

// Where a user's file has what about the project's files.
class UserSections {
public:
    UserSections(const ini::File& file, const std::vector<CPlixItem*>& items) {
        for (size_t number = 1; file.hasSection(numbered("file", number)); ++number) {
            const std::string section = numbered("file", number), key = keyIn(file, section);
            exact_.emplace(key, section);
            inAnyCase_.emplace(key, section);
        }
        for (const CPlixItem* item : items)
            keys_.insert(item->key());
    }

    std::optional<std::string> find(const std::string& key) const {
        if (const auto exact = exact_.find(key); exact != exact_.end()) return exact->second;
        const auto similar = inAnyCase_.find(key);
        return similar == inAnyCase_.end() ? std::nullopt : std::optional(similar->second);
    }
    bool isOfAnother(const std::string& key) const { return keys_.contains(key); }

private:
    std::map<std::string, std::string> exact_; // by key
    std::map<std::string, std::string, text::NameOrder> inAnyCase_;
    std::set<std::string, text::NameOrder> keys_; // of the items
};

std::string withEndSeparator(std::string folder) {
    if (folder.empty() || !path::isSeparator(folder.back())) folder += '/';
    return folder;
}

}

CPlixFile::~CPlixFile() {
    DeleteAllBookmarks();
    RemoveAllItems();
}

HRESULT CPlixFile::Load(BSTR path) {
    return com::guard([&] {
        const std::string name = bstrUtf8(path), fullPath = path::full(name);
        ini::File file = loadFile(name);
        refuseEndlessTexts(file);
        fullPath_ = fullPath;
        folder_ = path::folderOf(fullPath);
        hasCarriageReturns_ = file.hasCarriageReturns();
        readSettings(file);
        readAddresses(file);
        readItems(file);
        // Without a file of the user's own the project file may say how its items were left.
        if (files::exists(name + userSuffix))
            LoadUserFile(Bstr(name + userSuffix));
        else
            readUser(file);
    });
}

void CPlixFile::readSettings(const ini::File& file) {
    auto text = [&](const char* key) { return Bstr(file.text("project", key)); };
    version_ = text("version");
    platform_ = text("platform");
    libraryVersion_ = text("src_lib_ver");
    deriveLibraryFolder();
    deriveLibraryVersionNumber();
    name_ = text("name");
    output_ = storedPath(text("output"));
    databaseFullPath_ = path::full(databasePath_.utf8(), folder_.utf8());
    temporaryFullPath_ = path::full(temporaryPath_.utf8(), folder_.utf8());
    debug_ = text::sameName(text("debug").view(), u"on");
    transport_ = text("transport");
    defines_ = text("defines");
}

void CPlixFile::readAddresses(const ini::File& file) {
    addresses_.clear();
    for (size_t number = 1;; ++number) {
        std::string section = numbered("address", number);
        std::string transport = file.text(section, "transport");
        if (transport.empty()) return;
        addresses_.push_back(
            {file.text(section, "platform", platform_.utf8()), transport, file.text(section, "address")});
    }
}

void CPlixFile::readItems(const ini::File& file) {
    RemoveAllItems();
    for (size_t number = 1;; ++number) {
        std::string section = numbered("file", number);
        std::string type = file.text(section, "type");
        if (type.empty()) return;
        if (file.text(section, "path").empty())
            throw com::ComError(E_INVALIDARG, text::formatWide("invalid item in section [%s]", section));
        CPlixItem& item = addItem(type);
        item.readProject(file, section);
        enterName(item);
    }
}

HRESULT CPlixFile::LoadUserFile(BSTR path) {
    return com::guard([&] {
        std::string name = bstrUtf8(path);
        readUser(files::exists(name) ? loadFile(name) : ini::File());
    });
}

void CPlixFile::readUser(const ini::File& file) {
    hasUserCarriageReturns_ = file.hasCarriageReturns();
    watches_ = file.text("project", "watch");
    const ItemsByKey known = readItemStates(file);

    DeleteAllBookmarks();
    for (size_t number = 1; number <= mostMarks; ++number) {
        std::string section = numbered("bookmark", number);
        std::string name = file.text(section, "file");
        if (name.empty()) return;
        if (auto* item = dynamic_cast<TextItem*>(findMarked(keyIn(file, section), name, known))) {
            const LONG line = positionIn(file, section, "line");
            if (!item->bookmarkAt(line)) addBookmark(*item, line);
        }
    }
}

// Others may have added, removed or renamed files since. An item has the section with its path, or else the one with
// its number, unless that is of another file. In older files no section has a path.
// Returns the items by the paths of their sections.
CPlixFile::ItemsByKey CPlixFile::readItemStates(const ini::File& file) {
    const std::vector<CPlixItem*> items = storedItems();
    std::optional<UserSections> sections; // most files are where they were
    ItemsByKey known;
    size_t number = 0;
    for (CPlixItem* item : items) {
        std::string section = numbered("file", ++number), keyThere = keyIn(file, section);
        const std::string key = item->key();
        if (key != keyThere && !(keyThere.empty() && file.hasSection(section))) {
            if (!sections) sections.emplace(file, items);
            section = sections->find(key).value_or(sections->isOfAnother(keyThere) ? "" : section);
            keyThere = keyIn(file, section);
        }
        item->readUser(file, section);
        if (!keyThere.empty()) known.emplace(keyThere, item);
    }
    return known;
}

// A bookmark goes where its file's other marks go. Without these its file may have moved to another folder, but is none
// that was there before.
CPlixItem* CPlixFile::findMarked(const std::string& key, const std::string& name, const ItemsByKey& known) const {
    if (const auto item = known.find(key); item != known.end()) return item->second;
    CPlixItem* namesake = findItem(name);
    return namesake && !key.empty() && known.contains(namesake->key()) ? nullptr : namesake;
}

HRESULT CPlixFile::Save(BSTR path) {
    return com::guard([&] {
        const std::string name = path ? bstrUtf8(path) : ownPath();
        saveFile(projectText(), name, files::Links::follow);
        SaveUserFile(Bstr(name + userSuffix));
    });
}

std::string CPlixFile::ownPath() const {
    if (!fullPath_.get()) throw com::ComError(E_INVALIDARG, u"the project has no file name yet");
    return fullPath_.utf8();
}

ini::File CPlixFile::projectText() const {
    ini::File file;
    file.setCarriageReturns(hasCarriageReturns_);
    file.set("project", "version", "1");
    storeText(file, "project", "platform", platform_);
    storeText(file, "project", "src_lib_ver", libraryVersion_);
    storeText(file, "project", "name", name_);
    storeText(file, "project", "output", output_);
    file.set("project", "debug", debug_ ? "on" : "off");
    storeText(file, "project", "defines", defines_);
    storeText(file, "project", "transport", transport_);

    size_t number = 0;
    for (const DeviceAddress& record : addresses_) {
        if (record.transport.view().empty()) continue; // would end the list when it is read
        std::string section = numbered("address", ++number);
        storeText(file, section, "platform", record.platform);
        storeText(file, section, "transport", record.transport);
        storeText(file, section, "address", record.address);
    }

    number = 0;
    for (const CPlixItem* item : storedItems())
        item->writeProject(file, numbered("file", ++number));
    return file;
}

HRESULT CPlixFile::SaveUserFile(BSTR path) {
    return com::guard([&] {
        saveFile(userText(), bstrView(path).empty() ? ownPath() + userSuffix : bstrUtf8(path), files::Links::replace);
    });
}

ini::File CPlixFile::userText() const {
    ini::File file;
    file.setCarriageReturns(hasUserCarriageReturns_);
    storeText(file, "project", "watch", watches_);
    const auto storeKey = [&file](const std::string& section, const CPlixItem& item) {
        storeText(file, section, "path", item.relativePath);
        if (item.isLibraryItem()) storeText(file, section, "location", item.location);
    };
    size_t number = 0;
    for (const CPlixItem* item : storedItems()) {
        const std::string section = numbered("file", ++number);
        storeKey(section, *item);
        item->writeUser(file, section);
    }
    number = 0;
    for (const Ref<CPlixBookmark>& bookmark : bookmarks_) {
        const TextItem& item = *bookmark->item;
        if (item.fileName.view().empty()) continue;
        std::string section = numbered("bookmark", ++number);
        const bool isFoundByName = findItem(item.fileName.utf8()) == &item;
        storeText(file, section, "file", isFoundByName ? item.fileName : item.relativePath);
        storeKey(section, item);
        file.set(section, "line", int64_t(bookmark->line));
    }
    return file;
}

std::vector<CPlixItem*> CPlixFile::storedItems() const {
    std::vector<CPlixItem*> stored;
    for (const Ref<CPlixItem>& item : items_)
        if (item->canBeStored()) stored.push_back(item.get());
    return stored;
}

HRESULT CPlixFile::get_OutputRelativePath(BSTR* path) {
    return com::guard([&] {
        std::string resolved = text::replaceAll(output_.utf8(), "$(Configuration)", debug_ ? "Debug" : "Release");
        return returnText(text::replaceAll(resolved, "$(Platform)", platform_.utf8()), path);
    });
}

HRESULT CPlixFile::put_OutputRelativePath(BSTR path) {
    return com::guard([&] { output_ = storedPath(copyOf(path)); });
}

HRESULT CPlixFile::put_PdbRelativePath(BSTR path) {
    return com::guard([&] {
        databasePath_ = copyOf(path);
        databaseFullPath_ = path::full(databasePath_.utf8(), folder_.utf8());
    });
}

HRESULT CPlixFile::put_TmpRelativePath(BSTR path) {
    return com::guard([&] {
        temporaryPath_ = copyOf(path);
        temporaryFullPath_ = path::full(temporaryPath_.utf8(), folder_.utf8());
    });
}

HRESULT CPlixFile::GetDeviceAddressData(LONG index, BSTR* transport, BSTR* address, BSTR* platform) {
    if (!transport || !address || !platform) return com::fail(E_POINTER);
    if (index < 0 || size_t(index) >= addresses_.size()) return invalidIndex(index);
    return com::guard([&] {
        DeviceAddress copy = addresses_[size_t(index)];
        *transport = copy.transport.detach();
        *address = copy.address.detach();
        *platform = copy.platform.detach();
    });
}

HRESULT CPlixFile::get_DeviceAddress(BSTR platform, BSTR transport, BSTR* address) {
    if (!address) return com::fail(E_POINTER);
    if (DeviceAddress* found = findAddress(bstrView(platform), bstrView(transport)))
        return returnCopy(found->address, address);
    *address = nullptr;
    return S_FALSE;
}

HRESULT CPlixFile::put_DeviceAddress(BSTR platform, BSTR transport, BSTR address) {
    return com::guard([&] {
        DeviceAddress* found = findAddress(bstrView(platform), bstrView(transport));
        if (found)
            found->address = bstrView(address);
        else
            addresses_.push_back({bstrView(platform), bstrView(transport), bstrView(address)});
    });
}

HRESULT CPlixFile::ClearAllDeviceAddresses() {
    addresses_.clear();
    return S_OK;
}

// Of two records for one transport the later one counts.
CPlixFile::DeviceAddress* CPlixFile::findAddress(std::u16string_view platform, std::u16string_view transport) {
    for (auto record = addresses_.rbegin(); record != addresses_.rend(); ++record)
        if (text::sameName(record->platform.view(), platform) && text::sameName(record->transport.view(), transport))
            return &*record;
    return nullptr;
}

HRESULT CPlixFile::get_Item(LONG index, IPlixItem** item) {
    if (!item) return com::fail(E_POINTER);
    if (index < 0 || size_t(index) >= items_.size()) return invalidIndex(index);
    return returnObject(items_[size_t(index)]->face(), item);
}

HRESULT CPlixFile::FindItem(BSTR path, IPlixItem** item) {
    return com::guard([&] {
        CPlixItem* found = findItem(bstrUtf8(path));
        return returnObject(found ? found->face() : nullptr, item);
    });
}

// A path of another folder finds the file all the same, but several folders may have one of that name.
CPlixItem* CPlixFile::findItem(std::string_view path) const {
    const auto found = itemsByName_.find(path::fileNameOf(path));
    if (found == itemsByName_.end()) return nullptr;
    const std::vector<CPlixItem*>& namesakes = found->second;
    if (namesakes.size() == 1) return namesakes.front();
    const std::string fullPath = path::full(path, folder_.utf8());
    const auto exact = std::ranges::find_if(
        namesakes, [&](const CPlixItem* item) { return text::sameName(item->fullPath.utf8(), fullPath); });
    return exact == namesakes.end() ? namesakes.back() : *exact;
}

HRESULT CPlixFile::CreateItem(BSTR type, IPlixItem** item) {
    if (!item) return com::fail(E_POINTER);
    return com::guard([&] {
        CPlixItem& created = addItem(bstrUtf8(type));
        created.type = bstrView(type);
        created.openState = PLIX_ITEM_NEWLY_CREATED;
        return returnObject(created.face(), item);
    });
}

CPlixItem& CPlixFile::addItem(std::string_view type) {
    CPlixItem& item = *items_.emplace_back(CPlixItem::create(type));
    item.project = this;
    item.index = LONG(items_.size() - 1);
    return item;
}

HRESULT CPlixFile::RemoveItem(IPlixItem* item) {
    if (!item) return com::fail(E_POINTER);
    LONG index = -1;
    item->get_Idx(&index);
    if (index < 0 || size_t(index) >= items_.size() || items_[size_t(index)]->face() != item)
        return com::fail(E_INVALIDARG, u"the item is not part of this project");
    Ref<CPlixItem> removed = items_[size_t(index)];
    forgetName(*removed);
    removed->leaveProject();
    items_.erase(items_.begin() + index);
    for (size_t later = size_t(index); later < items_.size(); ++later)
        items_[later]->index = LONG(later);
    return S_OK;
}

HRESULT CPlixFile::RemoveAllItems() {
    for (const Ref<CPlixItem>& item : items_)
        item->leaveProject();
    itemsByName_.clear();
    items_.clear();
    return S_OK;
}

std::string CPlixFile::folderOf(const CPlixItem& item) const {
    return (item.isLibraryItem() ? libraryFolder_ : folder_).utf8();
}

void CPlixFile::enterName(CPlixItem& item) {
    if (!item.fileName.view().empty()) itemsByName_[item.fileName.utf8()].push_back(&item);
}

void CPlixFile::forgetName(CPlixItem& item) {
    auto entry = itemsByName_.find(item.fileName.utf8());
    if (entry == itemsByName_.end()) return;
    std::erase(entry->second, &item);
    if (entry->second.empty()) itemsByName_.erase(entry);
}

HRESULT CPlixFile::put_PlatformDirectory(BSTR folder) {
    return com::guard([&] {
        platformsFolder_ = copyOf(folder);
        deriveLibraryFolder();
    });
}

HRESULT CPlixFile::put_SrcLibVersion(BSTR version) {
    return com::guard([&] {
        libraryVersion_ = copyOf(version);
        deriveLibraryFolder();
        deriveLibraryVersionNumber();
    });
}

void CPlixFile::deriveLibraryFolder() {
    libraryFolder_ = withEndSeparator(withEndSeparator(platformsFolder_.utf8()) + "src/" + libraryVersion_.utf8());
    for (const Ref<CPlixItem>& item : items_)
        if (item->isLibraryItem()) item->resolveFullPath();
}

// "1.2" is 0x10200; each component has 8 bits.
void CPlixFile::deriveLibraryVersionNumber() {
    if (!libraryVersion_.get()) return;
    std::string version = libraryVersion_.utf8();
    libraryVersionNumber_ = 0;
    size_t at = 0;
    for (int shift = 16; shift >= 0; shift -= 8) {
        while (at < version.size() && std::ispunct(static_cast<unsigned char>(version[at])))
            ++at;
        if (at == version.size() || !text::isDigit(version[at])) return;
        unsigned component = 0;
        for (; at < version.size() && text::isDigit(version[at]); ++at)
            component = (component * 10 + unsigned(version[at] - '0')) & 0xFF;
        libraryVersionNumber_ |= LONG(component << shift);
    }
}

HRESULT CPlixFile::get_FirstBookmark(IPlixBookmark** bookmark) {
    return returnObject<IPlixBookmark>(bookmarks_.empty() ? nullptr : bookmarks_.front().get(), bookmark);
}

HRESULT CPlixFile::get_LastBookmark(IPlixBookmark** bookmark) {
    return returnObject<IPlixBookmark>(bookmarks_.empty() ? nullptr : bookmarks_.back().get(), bookmark);
}

CPlixBookmark& CPlixFile::addBookmark(TextItem& item, LONG line) {
    auto bookmark = com::make<CPlixBookmark>(*this, item, line);
    bookmarks_.push_back(bookmark);
    item.bookmarks.push_back(bookmark.get());
    return *bookmark;
}

void CPlixFile::deleteBookmark(CPlixBookmark& bookmark) {
    Ref<CPlixBookmark> alive(&bookmark);
    bookmark.project = nullptr;
    std::erase(bookmark.item->bookmarks, &bookmark);
    std::erase(bookmarks_, alive);
}

HRESULT CPlixFile::DeleteAllBookmarks() {
    for (const Ref<CPlixBookmark>& bookmark : bookmarks_) {
        bookmark->project = nullptr;
        bookmark->item->bookmarks.clear();
    }
    bookmarks_.clear();
    return S_OK;
}

std::span<const com::Member<CPlixFile>> CPlixFile::members() {
    using File = CPlixFile;
    static const com::Member<File> table[] = {
        com::method<File, &IPlixFile::Load>(0x190C),
        com::method<File, &IPlixFile::Save>(0x190D),
        com::getter<File, &IPlixFile::get_Version>(0x190E),
        com::getter<File, &IPlixFile::get_FullPath>(0x190F),
        com::getter<File, &IPlixFile::get_ProjectDirectory>(0x1910),
        com::getter<File, &IPlixFile::get_ProjectName>(0x1911),
        com::setter<File, &IPlixFile::put_ProjectName>(0x1911),
        com::getter<File, &IPlixFile::get_PlatformName>(0x1912),
        com::setter<File, &IPlixFile::put_PlatformName>(0x1912),
        com::getter<File, &IPlixFile::get_OutputRelativePathUnresolved>(0x1913),
        com::getter<File, &IPlixFile::get_OutputRelativePath>(0x1914),
        com::setter<File, &IPlixFile::put_OutputRelativePath>(0x1914),
        com::getter<File, &IPlixFile::get_PdbRelativePath>(0x1915),
        com::setter<File, &IPlixFile::put_PdbRelativePath>(0x1915),
        com::getter<File, &IPlixFile::get_PdbFullPath>(0x1916),
        com::getter<File, &IPlixFile::get_TmpRelativePath>(0x1917),
        com::setter<File, &IPlixFile::put_TmpRelativePath>(0x1917),
        com::getter<File, &IPlixFile::get_TmpFullPath>(0x1918),
        com::getter<File, &IPlixFile::get_DebugMode>(0x1919),
        com::setter<File, &IPlixFile::put_DebugMode>(0x1919),
        com::getter<File, &IPlixFile::get_TransportName>(0x191B),
        com::setter<File, &IPlixFile::put_TransportName>(0x191B),
        com::getter<File, &IPlixFile::get_DeviceAddressCount>(0x191C),
        com::method<File, &IPlixFile::GetDeviceAddressData>(0x191D),
        com::getter<File, &IPlixFile::get_DeviceAddress>(0x191E),
        com::setter<File, &IPlixFile::put_DeviceAddress>(0x191E),
        com::method<File, &IPlixFile::ClearAllDeviceAddresses>(0x191F),
        com::getter<File, &IPlixFile::get_WatchList>(0x1920),
        com::setter<File, &IPlixFile::put_WatchList>(0x1920),
        com::getter<File, &IPlixFile::get_Defines>(0x1927),
        com::setter<File, &IPlixFile::put_Defines>(0x1927),
        com::getter<File, &IPlixFile::get_ItemCount>(0x1921),
        com::getter<File, &IPlixFile::get_Item>(0x1922),
        com::method<File, &IPlixFile::FindItem>(0x1923),
        com::method<File, &IPlixFile::CreateItem>(0x1924),
        com::method<File, &IPlixFile::RemoveItem>(0x1925),
        com::method<File, &IPlixFile::RemoveAllItems>(0x1926),
        com::getter<File, &IPlixFile::get_PlatformDirectory>(0x1928),
        com::setter<File, &IPlixFile::put_PlatformDirectory>(0x1928),
        com::getter<File, &IPlixFile::get_SrcLibVersion>(0x1929),
        com::setter<File, &IPlixFile::put_SrcLibVersion>(0x1929),
        com::getter<File, &IPlixFile::get_SrcLibVersionNumber>(0x192A),
        com::getter<File, &IPlixFile::get_SrcLibDirectory>(0x192B),
        com::getter<File, &IPlixFile::get_BookmarkCount>(0x192C),
        com::getter<File, &IPlixFile::get_FirstBookmark>(0x192D),
        com::getter<File, &IPlixFile::get_LastBookmark>(0x192E),
        com::method<File, &IPlixFile::DeleteAllBookmarks>(0x192F),
        com::method<File, &IPlixFile::LoadUserFile>(0x1930),
        com::method<File, &IPlixFile::SaveUserFile>(0x1931),
    };
    return table;
}

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_PlixFile, "Plix.PlixFile", 1, "PlixFile Class", com::createObject<CPlixFile>},
    };
    return classes;
}
