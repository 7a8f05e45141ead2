#pragma once
// Any file that is no text, byte by byte.

#include "vexa/panes/hex/hex_edit.h"
#include "vexa/shell/documents/document.h"

namespace vexa {

class CBinaryView : public CHexEditCtrl {
public:
    explicit CBinaryView(CVexaDocument& document);

private:
    void showCaretInStatusBar() const;
    void goToOffset();
};

class CBinaryDoc : public CVexaDocument {
public:
    explicit CBinaryDoc(IPlixItem& item);

    bool Load() override;
    void SetModifiedFlag(bool isModified) override;
    void SetReadOnly(bool isReadOnly) override { view_->SetReadOnly(isReadOnly); }

protected:
    bool OnSaveDocument() override;

private:
    CBinaryView* const view_;
};

}
