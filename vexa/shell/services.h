#pragma once
// What rooms offer to the shell and to rooms that don't know them. By itself each of these does nothing; a room puts
// its own in place when it is installed.

#include "interfaces/plix.h"

#include <string>
#include <vector>

namespace vexa {

class Projects {
public:
    virtual ~Projects() = default;
    // Asks before it stops an operation or loses changes.
    virtual bool OpenDocumentFile(const std::string& /*path*/) { return false; }
    virtual void CloseProject() {} // asks nothing, and saves nothing
    // Whether the project file has another time than when it was last read, written or asked about. One of the two
    // below follows.
    virtual bool noticeOutsideChange() { return false; }
    virtual bool hasUnsavedSettings() { return false; } // which a reload loses
    virtual bool ReloadProject() { return false; }
    virtual void keepProject() {} // the next save writes it, for make utility and IDE must read the same
    virtual void SetItemLock(IPlixItem&, bool /*lock*/) {}
    virtual void setDebugMode(bool /*isDebug*/) {}
};

// The pane "Files".
class ProjectTree {
public:
    virtual ~ProjectTree() = default;
    virtual void SelectProjectItem(IPlixItem&) {}
    virtual std::vector<Ref<IPlixItem>> selectedItems() { return {}; } // in the tree's order; none while it is hidden
    virtual Ref<IPlixItem> caretItem() { return nullptr; }
    virtual std::string selectedKind() { return {}; } // of the files in the selected group: "header"
    virtual void editCaretLabel() {}
};

class ProjectBrowser {
public:
    virtual ~ProjectBrowser() = default;
    virtual bool hasItem(const std::string& /*qualifiedName*/) { return false; }
    // The one that the file has for itself, or else the first of that name.
    virtual void showItem(const std::string& /*qualifiedName*/, const std::string& /*file*/) {}
};

class WatchList {
public:
    virtual ~WatchList() = default;
    virtual void AddToWatch(const std::string& /*expression*/, bool /*ask*/) {}
    virtual std::string expressions() { return {}; } // as the project stores them: "a, b"
};

class Disassembly {
public:
    virtual ~Disassembly() = default;
    virtual void ShowInDisassembly(uint32_t /*address*/) {}
};

class SearchBar {
public:
    virtual ~SearchBar() = default;
    virtual std::string text() { return {}; }
    virtual void setText(const std::string&) {}
    virtual void focus() {}
    virtual void findNext(bool /*forwards*/) {}
    virtual void cycleSearchMode() {}
};

// A service that is always there to call.
template <class Interface> class Service {
public:
    Interface* operator->() { return offered_ ? offered_ : &idle_; }
    void operator=(Interface* offered) { offered_ = offered; }

private:
    Interface* offered_ = nullptr;
    Interface idle_;
};

}
