#pragma once
// The files of a project, and the bookmarks in them.

#include "interfaces/plix.h"
#include "plix/results.h"

#include "system/ini.h"

#include <string>
#include <vector>

class CPlixBookmark;
class CPlixFile;

// A text that was never set has no key in the file.
void storeText(ini::File& file, const std::string& section, const char* key, const Bstr& text);
// Of the marks in a file, which may have come from a stranger; nobody sets more.
constexpr size_t mostMarks = 10'000;
// A line or a place in a text. Whoever shows it adds one.
LONG positionIn(const ini::File& file, const std::string& section, const char* key);
// Relative paths have "\" in the project file and in the properties that come from it.
Bstr storedPath(const Bstr& path);

// What every item has, whatever its interface.
class CPlixItem {
public:
    // "basic" gives a source item; types that nothing else is known about give a simple one.
    static Ref<CPlixItem> create(std::string_view type);

    virtual IPlixItem* face() = 0;
    ULONG AddRef() { return face()->AddRef(); }
    ULONG Release() { return face()->Release(); }

    // The item's sections of the project file and of the user's own file.
    virtual void readProject(const ini::File& file, const std::string& section);
    virtual void writeProject(ini::File& file, const std::string& section) const;
    virtual void readUser(const ini::File& file, const std::string& section);
    virtual void writeUser(ini::File& file, const std::string& section) const;

    void setRelativePath(Bstr path); // and the file name
    void resolveFullPath();
    bool isLibraryItem() const;
    // What tells a file from the others of its project: "library:dates.kbs"
    static std::string keyOf(std::string_view location, std::string_view path);
    std::string key() const { return keyOf(location.utf8(), relativePath.utf8()); }
    // An item without a path or a type would end the list when the project is loaded again.
    bool canBeStored() const { return !relativePath.view().empty() && !type.view().empty(); }

    void leaveProject() { project = nullptr, index = -1; }

    CPlixFile* project = nullptr; // null as soon as the item has left it
    LONG index = -1;
    Bstr type, format, relativePath, fileName, fullPath, condition, location;
    PLIX_ITEM_OPEN_STATE openState = PLIX_ITEM_CLOSED;
    bool locked = false;

protected:
    ~CPlixItem() = default;
};

// Items that open in a text editor.
class TextItem : public CPlixItem {
public:
    void readUser(const ini::File& file, const std::string& section) override;
    void writeUser(ini::File& file, const std::string& section) const override;

    virtual IPlixTextItem* textFace() = 0;
    CPlixBookmark* bookmarkAt(LONG line) const;

    LONG firstVisibleLine = 0;
    LONG cursorPosition = 0;
    std::vector<CPlixBookmark*> bookmarks; // in the order in which they were set; the project holds them

protected:
    ~TextItem() = default;
};

class CPlixBookmark : public PlixObject<CPlixBookmark, IPlixBookmark> {
public:
    CPlixBookmark(CPlixFile& project, TextItem& item, LONG line) : project(&project), item(&item), line(line) {}

    HRESULT get_Prev(IPlixBookmark** bookmark) override;
    HRESULT get_Next(IPlixBookmark** bookmark) override;
    HRESULT get_PrevInFile(IPlixBookmark** bookmark) override;
    HRESULT get_NextInFile(IPlixBookmark** bookmark) override;
    HRESULT get_File(IPlixTextItem** file) override { return returnObject(item->textFace(), file); }
    HRESULT get_Line(LONG* value) override { return returnValue(line, value); }

    static std::span<const com::Member<CPlixBookmark>> members();

    CPlixFile* project; // null as soon as the bookmark is deleted
    const Ref<TextItem> item;
    LONG line;

private:
    IPlixBookmark* inProject(ptrdiff_t distance);
};
