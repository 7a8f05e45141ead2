#pragma once
// An open file of the project. It holds no content of its own: that lives in its view.

#include "interfaces/plix.h"
#include "vexa/core/languages.h"
#include "vexa/shell/documents/known_file.h"

#include <QObject>
#include <QPointer>
#include <QWidget>

namespace vexa {

class CVexaDocument : public QObject {
public:
    struct LineOptions {
        bool centre = false;  // when it lies near an edge
        bool mark = false;    // with the jump marker
        bool animate = false; // the line flashes
        bool isStep = false;  // of the program: no jump, unless it leads far away
    };

    ~CVexaDocument() override; // with its view

    IPlixItem& item() const { return *item_; }
    const std::string& path() const { return path_; }
    std::string title() const; // "main.kbs *"
    QWidget* view() const { return view_; }
    int GetCodePage() const;

    bool IsModified() const { return isModified_ || !file_.isAdopted(); } // here, or its file by another program
    bool holdsWhatNoFileHas() const;                                      // it was changed, or its file is gone
    virtual void SetModifiedFlag(bool isModified);                        // every change leads to the state "Edit"

    // Fills the view from the file; false when it can't be read.
    virtual bool Load() = 0;
    // After a change from outside; the user's place is kept.
    virtual bool Reload() { return Load(); }
    bool DoFileSave();             // tells of a failure
    bool SaveModified();           // asks about what would be lost; false when the user cancels or saving fails
    bool hasOutsideChange() const; // of what the file says, since it was last read or written
    bool noticeOutsideChange();    // only once

    virtual void SyncItemState() {} // writes caret and first line into the item
    virtual void SetReadOnly(bool) {}
    virtual void OnCloseDocument() {}

    // Of documents with text; the others give false, or nothing.
    virtual bool showLine(int /*line*/, LineOptions) { return false; }
    virtual void ClearJumpMarker() {}
    virtual std::string selectionOrWord() { return {}; }
    virtual const LanguageDefinition* language() const { return nullptr; } // of a source

    // For Go Back. A document without text is one place.
    virtual bool showPosition(int /*position*/) { return true; }
    virtual void RememberCaret();

protected:
    explicit CVexaDocument(IPlixItem& item);
    void setView(QWidget* view) { view_ = view; } // in the constructor

    // Replaces the file whole and clears the modified flag. False when the user has changed their mind; a failure of
    // the file system is thrown.
    virtual bool OnSaveDocument() = 0;

    virtual uint64_t mostBytes() const { return INT32_MAX; } // that it can show
    bool isTooLarge() const;                                 // for Load; tells of it

private:
    friend class CVexaDocManager;
    void UpdateFileTime();
    void adoptFile(); // as it was last noticed

    const Ref<IPlixItem> item_;
    const std::string path_;
    QPointer<QWidget> view_;
    KnownFile file_;
    bool isModified_ = false;
};

}
