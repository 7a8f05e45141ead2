#pragma once
// A project: its settings and the files that belong to it, kept in demo.kpr, and how one user left them, in
// demo.kprusr.

#include "interfaces/plix.h"
#include "plix/item.h"

#include "system/ini.h"

#include <map>
#include <string>
#include <vector>

class CPlixFile : public PlixObject<CPlixFile, IPlixFile> {
public:
    ~CPlixFile();

    HRESULT Load(BSTR path) override;
    HRESULT Save(BSTR path) override;
    HRESULT LoadUserFile(BSTR path) override;
    HRESULT SaveUserFile(BSTR path) override;

    HRESULT get_Version(BSTR* version) override { return returnCopy(version_, version); }
    HRESULT get_FullPath(BSTR* path) override { return returnCopy(fullPath_, path); }
    HRESULT get_ProjectDirectory(BSTR* folder) override { return returnCopy(folder_, folder); }
    HRESULT get_ProjectName(BSTR* name) override { return returnCopy(name_, name); }
    HRESULT put_ProjectName(BSTR name) override { return takeText(name, name_); }
    HRESULT get_PlatformName(BSTR* name) override { return returnCopy(platform_, name); }
    HRESULT put_PlatformName(BSTR name) override { return takeText(name, platform_); }
    HRESULT get_OutputRelativePathUnresolved(BSTR* path) override { return returnCopy(output_, path); }
    HRESULT get_OutputRelativePath(BSTR* path) override;
    HRESULT put_OutputRelativePath(BSTR path) override;
    HRESULT get_PdbRelativePath(BSTR* path) override { return returnCopy(databasePath_, path); }
    HRESULT put_PdbRelativePath(BSTR path) override;
    HRESULT get_PdbFullPath(BSTR* path) override { return returnCopy(databaseFullPath_, path); }
    HRESULT get_TmpRelativePath(BSTR* path) override { return returnCopy(temporaryPath_, path); }
    HRESULT put_TmpRelativePath(BSTR path) override;
    HRESULT get_TmpFullPath(BSTR* path) override { return returnCopy(temporaryFullPath_, path); }
    HRESULT get_DebugMode(VARIANT_BOOL* debug) override { return returnValue(variantBool(debug_), debug); }
    HRESULT put_DebugMode(VARIANT_BOOL debug) override { return storeValue(debug != VARIANT_FALSE, debug_); }
    HRESULT get_TransportName(BSTR* name) override { return returnCopy(transport_, name); }
    HRESULT put_TransportName(BSTR name) override { return takeText(name, transport_); }
    HRESULT get_WatchList(BSTR* watches) override { return returnCopy(watches_, watches); }
    HRESULT put_WatchList(BSTR watches) override { return takeText(watches, watches_); }
    HRESULT get_Defines(BSTR* defines) override { return returnCopy(defines_, defines); }
    HRESULT put_Defines(BSTR defines) override { return takeText(defines, defines_); }

    HRESULT get_DeviceAddressCount(LONG* count) override { return returnValue(LONG(addresses_.size()), count); }
    HRESULT GetDeviceAddressData(LONG index, BSTR* transport, BSTR* address, BSTR* platform) override;
    HRESULT get_DeviceAddress(BSTR platform, BSTR transport, BSTR* address) override;
    HRESULT put_DeviceAddress(BSTR platform, BSTR transport, BSTR address) override;
    HRESULT ClearAllDeviceAddresses() override;

    HRESULT get_ItemCount(LONG* count) override { return returnValue(LONG(items_.size()), count); }
    HRESULT get_Item(LONG index, IPlixItem** item) override;
    HRESULT FindItem(BSTR path, IPlixItem** item) override;
    HRESULT CreateItem(BSTR type, IPlixItem** item) override;
    HRESULT RemoveItem(IPlixItem* item) override;
    HRESULT RemoveAllItems() override;

    HRESULT get_PlatformDirectory(BSTR* folder) override { return returnCopy(platformsFolder_, folder); }
    HRESULT put_PlatformDirectory(BSTR folder) override;
    HRESULT get_SrcLibVersion(BSTR* version) override { return returnCopy(libraryVersion_, version); }
    HRESULT put_SrcLibVersion(BSTR version) override;
    HRESULT get_SrcLibVersionNumber(LONG* version) override { return returnValue(libraryVersionNumber_, version); }
    HRESULT get_SrcLibDirectory(BSTR* folder) override { return returnCopy(libraryFolder_, folder); }

    HRESULT get_BookmarkCount(LONG* count) override { return returnValue(LONG(bookmarks_.size()), count); }
    HRESULT get_FirstBookmark(IPlixBookmark** bookmark) override;
    HRESULT get_LastBookmark(IPlixBookmark** bookmark) override;
    HRESULT DeleteAllBookmarks() override;

    static std::span<const com::Member<CPlixFile>> members();

    // For the items: the folder that an item's path starts from, and its entry under its file name.
    std::string folderOf(const CPlixItem& item) const;
    void enterName(CPlixItem& item);
    void forgetName(CPlixItem& item);

    // The project holds the bookmarks of all its items, also of those that have left it.
    CPlixBookmark& addBookmark(TextItem& item, LONG line);
    void deleteBookmark(CPlixBookmark& bookmark);
    const std::vector<Ref<CPlixBookmark>>& bookmarks() const { return bookmarks_; }

private:
    struct DeviceAddress {
        Bstr platform, transport, address;
    };

    void readSettings(const ini::File& file);
    void readAddresses(const ini::File& file);
    void readItems(const ini::File& file);
    void readUser(const ini::File& file);
    using ItemsByKey = std::map<std::string, CPlixItem*>;
    ItemsByKey readItemStates(const ini::File& file);
    CPlixItem* findMarked(const std::string& key, const std::string& name, const ItemsByKey& known) const;
    std::string ownPath() const;
    ini::File projectText() const;
    ini::File userText() const;
    std::vector<CPlixItem*> storedItems() const;

    void deriveLibraryFolder();
    void deriveLibraryVersionNumber();
    DeviceAddress* findAddress(std::u16string_view platform, std::u16string_view transport);
    CPlixItem* findItem(std::string_view path) const;
    CPlixItem& addItem(std::string_view type);

    Bstr version_, fullPath_, folder_, name_, platform_, transport_, defines_, watches_;
    Bstr output_ = u"output.kpc";
    Bstr databasePath_ = u"tmp/database.pdb", databaseFullPath_;
    Bstr temporaryPath_ = u"tmp", temporaryFullPath_;
    Bstr platformsFolder_, libraryFolder_;
    Bstr libraryVersion_ = u"0-00-00";
    LONG libraryVersionNumber_ = 0;
    bool debug_ = false;
    bool hasCarriageReturns_ = false, hasUserCarriageReturns_ = false; // as the two files had them

    std::vector<DeviceAddress> addresses_;
    std::vector<Ref<CPlixItem>> items_;
    std::map<std::string, std::vector<CPlixItem*>, text::NameOrder> itemsByName_; // the last one entered is found
    std::vector<Ref<CPlixBookmark>> bookmarks_;
};
