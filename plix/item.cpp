#include "plix/item.h"

#include "plix/int_set.h"
#include "plix/project.h"

#include "system/path.h"
#include "system/text.h"

#include <algorithm>
#include <limits>

void storeText(ini::File& file, const std::string& section, const char* key, const Bstr& text) {
    if (text.get()) file.set(section, key, text.utf8());
}

LONG positionIn(const ini::File& file, const std::string& section, const char* key) {
    constexpr int64_t farthest = std::numeric_limits<LONG>::max() - 1;
    return LONG(std::clamp(file.number(section, key), -farthest, farthest));
}

Bstr storedPath(const Bstr& path) {
    std::string text = path.utf8();
    return path.get() && !path::isAbsolute(text) ? Bstr(path::backslashes(text)) : path;
}

void CPlixItem::readProject(const ini::File& file, const std::string& section) {
    setRelativePath(file.text(section, "path"));
    type = file.text(section, "type");
    format = file.text(section, "format");
    condition = file.text(section, "condition");
    locked = text::sameName(file.text(section, "locked"), "yes");
    location = file.text(section, "location");
    resolveFullPath();
}

void CPlixItem::writeProject(ini::File& file, const std::string& section) const {
    storeText(file, section, "path", relativePath);
    storeText(file, section, "type", type);
    storeText(file, section, "format", format);
    storeText(file, section, "condition", condition);
    file.set(section, "locked", locked ? "yes" : "no");
    storeText(file, section, "location", location);
}

void CPlixItem::readUser(const ini::File& file, const std::string& section) {
    std::string state = file.text(section, "opened");
    openState = text::sameName(state, "active") ? PLIX_ITEM_ACTIVE
                : text::sameName(state, "yes")  ? PLIX_ITEM_OPENED
                                                : PLIX_ITEM_CLOSED;
}

void CPlixItem::writeUser(ini::File& file, const std::string& section) const {
    file.set(section, "opened",
             openState == PLIX_ITEM_ACTIVE   ? "active"
             : openState == PLIX_ITEM_OPENED ? "yes"
                                             : "no");
}

void CPlixItem::setRelativePath(Bstr path) {
    relativePath = storedPath(path);
    std::string name(path::fileNameOf(path.utf8()));
    if (name.ends_with('.')) name.pop_back();
    fileName = name;
}

void CPlixItem::resolveFullPath() {
    std::string folder = project ? project->folderOf(*this) : std::string();
    fullPath = path::full(relativePath.utf8(), folder);
}

static bool isLibrary(std::string_view location) {
    return text::sameName(location, "library") || text::sameName(location, "commonlib");
}

bool CPlixItem::isLibraryItem() const { return isLibrary(location.utf8()); }

std::string CPlixItem::keyOf(std::string_view location, std::string_view path) {
    return (isLibrary(location) ? "library:" : "") + path::backslashes(path);
}

void TextItem::readUser(const ini::File& file, const std::string& section) {
    firstVisibleLine = positionIn(file, section, "line");
    cursorPosition = positionIn(file, section, "cursor");
    CPlixItem::readUser(file, section);
}

void TextItem::writeUser(ini::File& file, const std::string& section) const {
    file.set(section, "line", int64_t(firstVisibleLine));
    file.set(section, "cursor", int64_t(cursorPosition));
    CPlixItem::writeUser(file, section);
}

// Shifting can bring two bookmarks to one line; the later one counts.
CPlixBookmark* TextItem::bookmarkAt(LONG line) const {
    for (auto bookmark = bookmarks.rbegin(); bookmark != bookmarks.rend(); ++bookmark)
        if ((*bookmark)->line == line) return *bookmark;
    return nullptr;
}

namespace {

// The interface of an item over its state.
template <class Self, class Face, class State> class ItemObject : public PlixObject<Self, Face>, public State {
public:
    IPlixItem* face() override { return this; }

    HRESULT get_Project(IPlixFile** project) override { return returnObject<IPlixFile>(this->project, project); }
    HRESULT get_Idx(LONG* index) override { return returnValue(this->index, index); }
    HRESULT get_Type(BSTR* type) override { return returnCopy(this->type, type); }
    HRESULT put_Type(BSTR type) override { return takeText(type, this->type); }
    HRESULT get_Format(BSTR* format) override { return returnCopy(this->format, format); }
    HRESULT put_Format(BSTR format) override { return takeText(format, this->format); }
    HRESULT get_RelativePath(BSTR* path) override { return returnCopy(this->relativePath, path); }
    HRESULT put_RelativePath(BSTR path) override {
        return com::guard([&] {
            Bstr taken = copyOf(path);
            if (this->project) this->project->forgetName(*this);
            this->setRelativePath(taken);
            this->resolveFullPath();
            if (this->project) this->project->enterName(*this);
        });
    }
    HRESULT get_FullPath(BSTR* path) override { return returnCopy(this->fullPath, path); }
    HRESULT get_OpenState(PLIX_ITEM_OPEN_STATE* state) override { return returnValue(this->openState, state); }
    HRESULT put_OpenState(PLIX_ITEM_OPEN_STATE state) override { return storeValue(state, this->openState); }
    HRESULT get_IsLocked(VARIANT_BOOL* locked) override { return returnValue(variantBool(this->locked), locked); }
    HRESULT put_IsLocked(VARIANT_BOOL locked) override { return storeValue(locked != VARIANT_FALSE, this->locked); }
    HRESULT get_Condition(BSTR* condition) override { return returnCopy(this->condition, condition); }
    HRESULT put_Condition(BSTR condition) override { return takeText(condition, this->condition); }
    HRESULT get_Location(BSTR* location) override { return returnCopy(this->location, location); }
    HRESULT put_Location(BSTR location) override { return takeText(location, this->location); }
    HRESULT get_FileName(BSTR* name) override { return returnCopy(this->fileName, name); }
    HRESULT get_IsLibraryItem(VARIANT_BOOL* library) override {
        return returnValue(variantBool(this->isLibraryItem()), library);
    }

protected:
    static std::vector<com::Member<Self>> itemMembers() {
        return {
            com::getter<Self, &IPlixItem::get_Project>(0x18EF),
            com::getter<Self, &IPlixItem::get_Idx>(0x18F0),
            com::getter<Self, &IPlixItem::get_Type>(0x18F1),
            com::setter<Self, &IPlixItem::put_Type>(0x18F1),
            com::getter<Self, &IPlixItem::get_Format>(0x18F2),
            com::setter<Self, &IPlixItem::put_Format>(0x18F2),
            com::getter<Self, &IPlixItem::get_RelativePath>(0x18F3),
            com::setter<Self, &IPlixItem::put_RelativePath>(0x18F3),
            com::getter<Self, &IPlixItem::get_FullPath>(0x18F4),
            com::getter<Self, &IPlixItem::get_OpenState>(0x18F5),
            com::setter<Self, &IPlixItem::put_OpenState>(0x18F5),
            com::getter<Self, &IPlixItem::get_IsLocked>(0x18F6),
            com::setter<Self, &IPlixItem::put_IsLocked>(0x18F6),
            com::getter<Self, &IPlixItem::get_Condition>(0x18F7),
            com::setter<Self, &IPlixItem::put_Condition>(0x18F7),
            com::getter<Self, &IPlixItem::get_Location>(0x18F8),
            com::setter<Self, &IPlixItem::put_Location>(0x18F8),
            com::getter<Self, &IPlixItem::get_FileName>(0x18F9),
            com::getter<Self, &IPlixItem::get_IsLibraryItem>(0x18FA),
        };
    }
};

class CPlixSimpleItem : public ItemObject<CPlixSimpleItem, IPlixItem, CPlixItem> {
public:
    static std::span<const com::Member<CPlixSimpleItem>> members() {
        static const auto table = itemMembers();
        return table;
    }
};

template <class Self, class Face> class TextItemObject : public ItemObject<Self, Face, TextItem> {
public:
    IPlixTextItem* textFace() override { return this; }

    HRESULT get_FirstVisibleLine(LONG* line) override { return returnValue(this->firstVisibleLine, line); }
    HRESULT put_FirstVisibleLine(LONG line) override { return storeValue(line, this->firstVisibleLine); }
    HRESULT get_CursorPos(LONG* position) override { return returnValue(this->cursorPosition, position); }
    HRESULT put_CursorPos(LONG position) override { return storeValue(position, this->cursorPosition); }
    HRESULT get_BookmarkCount(LONG* count) override { return returnValue(LONG(this->bookmarks.size()), count); }
    HRESULT get_FirstBookmark(IPlixBookmark** bookmark) override {
        return returnObject<IPlixBookmark>(this->bookmarks.empty() ? nullptr : this->bookmarks.front(), bookmark);
    }
    HRESULT get_LastBookmark(IPlixBookmark** bookmark) override {
        return returnObject<IPlixBookmark>(this->bookmarks.empty() ? nullptr : this->bookmarks.back(), bookmark);
    }
    HRESULT get_BookmarkAt(LONG line, IPlixBookmark** bookmark) override {
        return returnObject<IPlixBookmark>(this->bookmarkAt(line), bookmark);
    }
    HRESULT get_IsBookmarkSet(LONG line, VARIANT_BOOL* set) override {
        return returnValue(variantBool(this->bookmarkAt(line) != nullptr), set);
    }
    HRESULT SetBookmark(LONG line, VARIANT_BOOL set, IPlixBookmark** bookmark) override {
        return com::guard([&]() -> HRESULT {
            if (bookmark) *bookmark = nullptr;
            CPlixBookmark* found = this->bookmarkAt(line);
            HRESULT result = (found != nullptr) == (set != VARIANT_FALSE) ? S_FALSE : S_OK;
            if (!set) {
                if (found) found->project->deleteBookmark(*found);
                return result;
            }
            if (!found) {
                if (!this->project) return com::fail(E_UNEXPECTED, u"the item is not part of a project");
                found = &this->project->addBookmark(*this, line);
            }
            if (bookmark) returnObject<IPlixBookmark>(found, bookmark);
            return result;
        });
    }
    HRESULT ShiftBookmarks(LONG line, LONG delta) override {
        for (CPlixBookmark* bookmark : this->bookmarks)
            if (bookmark->line >= line) bookmark->line = LONG(ULONG(bookmark->line) + ULONG(delta));
        return S_OK;
    }
    HRESULT DeleteAllBookmarks() override {
        return com::guard([&] {
            while (!this->bookmarks.empty()) {
                CPlixBookmark& last = *this->bookmarks.back();
                last.project->deleteBookmark(last);
            }
        });
    }

protected:
    static std::vector<com::Member<Self>> textMembers() {
        std::vector<com::Member<Self>> members = TextItemObject::itemMembers();
        members.reserve(2 * members.size()); // GCC for ARM takes the room that it grows by for too small
        members.insert(members.end(), {
                                          com::getter<Self, &IPlixTextItem::get_FirstVisibleLine>(0x18FB),
                                          com::setter<Self, &IPlixTextItem::put_FirstVisibleLine>(0x18FB),
                                          com::getter<Self, &IPlixTextItem::get_CursorPos>(0x18FC),
                                          com::setter<Self, &IPlixTextItem::put_CursorPos>(0x18FC),
                                          com::getter<Self, &IPlixTextItem::get_BookmarkCount>(0x18FD),
                                          com::getter<Self, &IPlixTextItem::get_FirstBookmark>(0x18FE),
                                          com::getter<Self, &IPlixTextItem::get_LastBookmark>(0x18FF),
                                          com::getter<Self, &IPlixTextItem::get_BookmarkAt>(0x1900),
                                          com::getter<Self, &IPlixTextItem::get_IsBookmarkSet>(0x1901),
                                          com::method<Self, &IPlixTextItem::SetBookmark>(0x1902),
                                          com::method<Self, &IPlixTextItem::ShiftBookmarks>(0x1903),
                                          com::method<Self, &IPlixTextItem::DeleteAllBookmarks>(0x1905),
                                      });
        return members;
    }
};

class CPlixTextItem : public TextItemObject<CPlixTextItem, IPlixTextItem> {
public:
    static std::span<const com::Member<CPlixTextItem>> members() {
        static const auto table = textMembers();
        return table;
    }
};

class CPlixSourceItem : public TextItemObject<CPlixSourceItem, IPlixSourceItem> {
public:
    void readUser(const ini::File& file, const std::string& section) override {
        TextItem::readUser(file, section);
        breakpoints_->fromText(file.text(section, "breakpoints"));
    }
    void writeUser(ini::File& file, const std::string& section) const override {
        TextItem::writeUser(file, section);
        file.set(section, "breakpoints", breakpoints_->toText());
    }

    HRESULT get_Breakpoints(IPlixIntSet** lines) override {
        return returnObject<IPlixIntSet>(breakpoints_.get(), lines);
    }
    HRESULT get_BrowserFile(IUnknown** file) override { return returnObject(browserFile_.get(), file); }
    HRESULT put_BrowserFile(IUnknown* file) override { return storeValue(file, browserFile_); }

    static std::span<const com::Member<CPlixSourceItem>> members() {
        static const auto table = [] {
            auto members = textMembers();
            members.insert(members.end(), {
                                              com::getter<CPlixSourceItem, &IPlixSourceItem::get_Breakpoints>(0x1906),
                                              com::getter<CPlixSourceItem, &IPlixSourceItem::get_BrowserFile>(0x1907),
                                              com::setter<CPlixSourceItem, &IPlixSourceItem::put_BrowserFile>(0x1907),
                                          });
            return members;
        }();
        return table;
    }

private:
    const Ref<CPlixIntSet> breakpoints_ = com::make<CPlixIntSet>();
    Ref<IUnknown> browserFile_;
};

class CPlixGraphicsItem : public ItemObject<CPlixGraphicsItem, IPlixGraphicsItem, CPlixItem> {
public:
    void readProject(const ini::File& file, const std::string& section) override {
        CPlixItem::readProject(file, section);
        quality_ = LONG(file.number(section, "quality"));
        options_ = LONG(file.number(section, "options"));
    }
    void writeProject(ini::File& file, const std::string& section) const override {
        CPlixItem::writeProject(file, section);
        file.set(section, "quality", int64_t(quality_));
        file.set(section, "options", int64_t(options_));
        writeGuideLines(file, section);
    }
    void readUser(const ini::File& file, const std::string& section) override {
        CPlixItem::readUser(file, section);
        horizontal_->fromText(file.text(section, "hguidelines"));
        vertical_->fromText(file.text(section, "vguidelines"));
    }
    void writeUser(ini::File& file, const std::string& section) const override {
        CPlixItem::writeUser(file, section);
        writeGuideLines(file, section);
    }

    HRESULT get_CodecQuality(LONG* quality) override { return returnValue(quality_, quality); }
    HRESULT put_CodecQuality(LONG quality) override { return storeValue(quality, quality_); }
    HRESULT get_CodecOptions(LONG* options) override { return returnValue(options_, options); }
    HRESULT put_CodecOptions(LONG options) override { return storeValue(options, options_); }
    HRESULT get_HGuideLines(IPlixIntSet** positions) override {
        return returnObject<IPlixIntSet>(horizontal_.get(), positions);
    }
    HRESULT get_VGuideLines(IPlixIntSet** positions) override {
        return returnObject<IPlixIntSet>(vertical_.get(), positions);
    }

    static std::span<const com::Member<CPlixGraphicsItem>> members() {
        static const auto table = [] {
            auto members = itemMembers();
            members.reserve(2 * members.size()); // as above
            members.insert(members.end(),
                           {
                               com::getter<CPlixGraphicsItem, &IPlixGraphicsItem::get_CodecQuality>(0x1908),
                               com::setter<CPlixGraphicsItem, &IPlixGraphicsItem::put_CodecQuality>(0x1908),
                               com::getter<CPlixGraphicsItem, &IPlixGraphicsItem::get_CodecOptions>(0x1909),
                               com::setter<CPlixGraphicsItem, &IPlixGraphicsItem::put_CodecOptions>(0x1909),
                               com::getter<CPlixGraphicsItem, &IPlixGraphicsItem::get_HGuideLines>(0x190A),
                               com::getter<CPlixGraphicsItem, &IPlixGraphicsItem::get_VGuideLines>(0x190B),
                           });
            return members;
        }();
        return table;
    }

private:
    void writeGuideLines(ini::File& file, const std::string& section) const {
        file.set(section, "hguidelines", horizontal_->toText());
        file.set(section, "vguidelines", vertical_->toText());
    }

    LONG quality_ = 0;
    LONG options_ = 0;
    const Ref<CPlixIntSet> horizontal_ = com::make<CPlixIntSet>();
    const Ref<CPlixIntSet> vertical_ = com::make<CPlixIntSet>();
};

}

Ref<CPlixItem> CPlixItem::create(std::string_view type) {
    for (const char* source : {"basic", "header", "c", "cheader", "html", "htmlc"})
        if (text::sameName(type, source)) return Ref<CPlixItem>::adopt(new CPlixSourceItem);
    if (text::sameName(type, "text")) return Ref<CPlixItem>::adopt(new CPlixTextItem);
    if (text::sameName(type, "graphics")) return Ref<CPlixItem>::adopt(new CPlixGraphicsItem);
    return Ref<CPlixItem>::adopt(new CPlixSimpleItem);
}
