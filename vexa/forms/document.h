#pragma once
// A file that is edited in the form of its handler, which its item's format names. Only the handler's script knows
// what the file says: `Decode` makes data of it, the page changes the data, `Encode` makes the text again.

#include "vexa/core/notification.h"
#include "vexa/forms/script.h"
#include "vexa/forms/view.h"
#include "vexa/shell/documents/document.h"

namespace vexa {

class CXTextDoc : public CVexaDocument {
public:
    static std::unique_ptr<CVexaDocument> create(IPlixItem& item); // null after telling the user why
    explicit CXTextDoc(IPlixItem& item);

    bool Load() override { return LoadFromItem(); }
    bool Reload() override;
    bool showLine(int, LineOptions) override { return RememberCaret(), true; } // it is somewhere in the form
    void SyncItemState() override; // takes what the user has entered and the page has not yet told
    void OnCloseDocument() override;

    CXTextView& form() const { return *static_cast<CXTextView*>(view()); }
    Variant currentData(); // with what the page has changed
    // For the form's own changes: those who watch its file hear of them.
    void setModifiedByScript(bool isModified);
    void fire(DISPID event, std::initializer_list<Variant> arguments);

private:
    bool OnSaveDocument() override { return SaveWithEncode(); }
    bool LoadFromItem();
    bool SaveWithEncode();
    std::vector<QPointer<CXTextDoc>> watchers() const;
    void announceItem(DISPID event, IPlixItem& item);

    // Whatever runs a script or waits for the page holds it for that time: the document may close or reload meanwhile.
    std::shared_ptr<XTextScript> script_;
    bool isTellingWatchers_ = false;
    Listening listening_;
};

}
