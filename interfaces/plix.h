#pragma once
// The project-file library: the project with its items, bookmarks and sets of line numbers.

#include "system/automation.h"

enum PLIX_ITEM_OPEN_STATE : LONG {
    PLIX_ITEM_CLOSED = 0,
    PLIX_ITEM_OPENED = 1,
    PLIX_ITEM_ACTIVE = 2,
    PLIX_ITEM_NEWLY_CREATED = 3,
};

// Getters return S_FALSE and null when there is nothing to return, E_POINTER for a null result pointer, and
// E_INVALIDARG for an index outside the collection.

struct IPlixFile;
struct IPlixTextItem;

// Named values; offered by no object.
struct IPlixParameterMap : Interface<IDispatch, "{98B9239C-71CC-4070-A10F-1D472104E16F}"> {
    virtual HRESULT get_Parameter(BSTR name, BSTR* value) = 0;
    virtual HRESULT put_Parameter(BSTR name, BSTR value) = 0;
    virtual HRESULT Remove(BSTR name) = 0;
    virtual HRESULT RemoveAll() = 0;
};

// Numbers in the order in which they were added, each once.
struct IPlixIntSet : Interface<IDispatch, "{6E0D5CA3-738F-412A-98C2-AA799E87ACA4}"> {
    virtual HRESULT get_Count(LONG* count) = 0;
    virtual HRESULT get_Item(LONG index, LONG* value) = 0;
    virtual HRESULT SetItem(LONG value, VARIANT_BOOL set) = 0; // E_INVALIDARG when there is nothing to remove
    virtual HRESULT get_IsItemSet(LONG value, VARIANT_BOOL* set) = 0;
    virtual HRESULT RemoveAllItems() = 0;
    virtual HRESULT get_Items(SAFEARRAY** values) = 0;
    virtual HRESULT put_Items(SAFEARRAY* values) = 0;
};

struct IPlixBookmark : Interface<IDispatch, "{6ECCBE9C-8CB2-458C-951F-E74197DAC4C0}"> {
    virtual HRESULT get_Prev(IPlixBookmark** bookmark) = 0; // in the project
    virtual HRESULT get_Next(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_PrevInFile(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_NextInFile(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_File(IPlixTextItem** item) = 0;
    virtual HRESULT get_Line(LONG* line) = 0;
};

struct IPlixItem : Interface<IDispatch, "{27C00DD2-691B-4563-B8B4-F9172C244EC4}"> {
    virtual HRESULT get_Project(IPlixFile** project) = 0;
    virtual HRESULT get_Idx(LONG* index) = 0;
    virtual HRESULT get_Type(BSTR* type) = 0;
    virtual HRESULT put_Type(BSTR type) = 0;
    virtual HRESULT get_Format(BSTR* format) = 0;
    virtual HRESULT put_Format(BSTR format) = 0;
    virtual HRESULT get_RelativePath(BSTR* path) = 0;
    virtual HRESULT put_RelativePath(BSTR path) = 0;
    virtual HRESULT get_FullPath(BSTR* path) = 0;
    virtual HRESULT get_OpenState(PLIX_ITEM_OPEN_STATE* state) = 0;
    virtual HRESULT put_OpenState(PLIX_ITEM_OPEN_STATE state) = 0;
    virtual HRESULT get_IsLocked(VARIANT_BOOL* locked) = 0;
    virtual HRESULT put_IsLocked(VARIANT_BOOL locked) = 0;
    virtual HRESULT get_Condition(BSTR* condition) = 0;
    virtual HRESULT put_Condition(BSTR condition) = 0;
    virtual HRESULT get_Location(BSTR* location) = 0; // "project", "library", "commonlib" or nothing
    virtual HRESULT put_Location(BSTR location) = 0;  // the full path follows with the next change of a path
    virtual HRESULT get_FileName(BSTR* name) = 0;
    virtual HRESULT get_IsLibraryItem(VARIANT_BOOL* library) = 0;
};

struct IPlixTextItem : Interface<IPlixItem, "{FACC0824-6226-4D90-8B69-B3890216E99F}"> {
    virtual HRESULT get_FirstVisibleLine(LONG* line) = 0;
    virtual HRESULT put_FirstVisibleLine(LONG line) = 0;
    virtual HRESULT get_CursorPos(LONG* position) = 0;
    virtual HRESULT put_CursorPos(LONG position) = 0;
    virtual HRESULT get_BookmarkCount(LONG* count) = 0;
    virtual HRESULT get_FirstBookmark(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_LastBookmark(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_BookmarkAt(LONG line, IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_IsBookmarkSet(LONG line, VARIANT_BOOL* set) = 0;
    virtual HRESULT SetBookmark(LONG line, VARIANT_BOOL set, IPlixBookmark** bookmark) = 0; // S_FALSE: it was so
    virtual HRESULT ShiftBookmarks(LONG line, LONG delta) = 0; // those on this line and below it
    virtual HRESULT DeleteAllBookmarks() = 0;
};

struct IPlixSourceItem : Interface<IPlixTextItem, "{524FEB89-5955-467B-9292-AF823F98B616}"> {
    virtual HRESULT get_Breakpoints(IPlixIntSet** lines) = 0;
    virtual HRESULT get_BrowserFile(IUnknown** file) = 0; // the code browser's object for this source
    virtual HRESULT put_BrowserFile(IUnknown* file) = 0;
};

struct IPlixGraphicsItem : Interface<IPlixItem, "{4D496791-DB69-4569-BC80-E48DAA56C053}"> {
    virtual HRESULT get_CodecQuality(LONG* quality) = 0;
    virtual HRESULT put_CodecQuality(LONG quality) = 0;
    virtual HRESULT get_CodecOptions(LONG* options) = 0;
    virtual HRESULT put_CodecOptions(LONG options) = 0;
    virtual HRESULT get_HGuideLines(IPlixIntSet** positions) = 0;
    virtual HRESULT get_VGuideLines(IPlixIntSet** positions) = 0;
};

struct IPlixFile : Interface<IDispatch, "{115BD5FE-F596-4B27-A3FF-98EB74B4F776}"> {
    virtual HRESULT Load(BSTR path) = 0;
    virtual HRESULT Save(BSTR path) = 0; // null: where it was loaded from
    virtual HRESULT get_Version(BSTR* version) = 0;
    virtual HRESULT get_FullPath(BSTR* path) = 0;
    virtual HRESULT get_ProjectDirectory(BSTR* folder) = 0; // ends with a separator
    virtual HRESULT get_ProjectName(BSTR* name) = 0;
    virtual HRESULT put_ProjectName(BSTR name) = 0;
    virtual HRESULT get_PlatformName(BSTR* name) = 0;
    virtual HRESULT put_PlatformName(BSTR name) = 0;
    virtual HRESULT get_OutputRelativePathUnresolved(BSTR* path) = 0; // "bin\$(Platform)-$(Configuration).kpc"
    virtual HRESULT get_OutputRelativePath(BSTR* path) = 0;           // "bin\P1-Debug.kpc"
    virtual HRESULT put_OutputRelativePath(BSTR path) = 0;
    virtual HRESULT get_PdbRelativePath(BSTR* path) = 0;
    virtual HRESULT put_PdbRelativePath(BSTR path) = 0;
    virtual HRESULT get_PdbFullPath(BSTR* path) = 0;
    virtual HRESULT get_TmpRelativePath(BSTR* path) = 0;
    virtual HRESULT put_TmpRelativePath(BSTR path) = 0;
    virtual HRESULT get_TmpFullPath(BSTR* path) = 0;
    virtual HRESULT get_DebugMode(VARIANT_BOOL* debug) = 0;
    virtual HRESULT put_DebugMode(VARIANT_BOOL debug) = 0;
    virtual HRESULT get_TransportName(BSTR* name) = 0;
    virtual HRESULT put_TransportName(BSTR name) = 0;
    virtual HRESULT get_DeviceAddressCount(LONG* count) = 0;
    virtual HRESULT GetDeviceAddressData(LONG index, BSTR* transport, BSTR* address, BSTR* platform) = 0;
    virtual HRESULT get_DeviceAddress(BSTR platform, BSTR transport, BSTR* address) = 0;
    virtual HRESULT put_DeviceAddress(BSTR platform, BSTR transport, BSTR address) = 0;
    virtual HRESULT ClearAllDeviceAddresses() = 0;
    virtual HRESULT get_WatchList(BSTR* watches) = 0;
    virtual HRESULT put_WatchList(BSTR watches) = 0;
    virtual HRESULT get_Defines(BSTR* defines) = 0;
    virtual HRESULT put_Defines(BSTR defines) = 0;
    virtual HRESULT get_ItemCount(LONG* count) = 0;
    virtual HRESULT get_Item(LONG index, IPlixItem** item) = 0;
    virtual HRESULT FindItem(BSTR path, IPlixItem** item) = 0; // by its file name, in any folder
    virtual HRESULT CreateItem(BSTR type, IPlixItem** item) = 0;
    virtual HRESULT RemoveItem(IPlixItem* item) = 0;
    virtual HRESULT RemoveAllItems() = 0;
    virtual HRESULT get_PlatformDirectory(BSTR* folder) = 0;
    virtual HRESULT put_PlatformDirectory(BSTR folder) = 0;
    virtual HRESULT get_SrcLibVersion(BSTR* version) = 0;
    virtual HRESULT put_SrcLibVersion(BSTR version) = 0;
    virtual HRESULT get_SrcLibVersionNumber(LONG* version) = 0; // 1.2 is 0x10200
    virtual HRESULT get_SrcLibDirectory(BSTR* folder) = 0;      // ends with a separator
    virtual HRESULT get_BookmarkCount(LONG* count) = 0;
    virtual HRESULT get_FirstBookmark(IPlixBookmark** bookmark) = 0;
    virtual HRESULT get_LastBookmark(IPlixBookmark** bookmark) = 0;
    virtual HRESULT DeleteAllBookmarks() = 0;
    virtual HRESULT LoadUserFile(BSTR path) = 0;
    virtual HRESULT SaveUserFile(BSTR path) = 0; // null: beside the project file
};

constexpr CLSID CLSID_PlixFile{"{3D494CCD-7F9F-41B8-B4EA-54D3D9604278}"}; // ProgID "Plix.PlixFile"
