#pragma once
// Gives the code browser the text of an editor in place of its file's.

#include "interfaces/sybra.h"
#include "system/object.h"
#include "vexa/editor/component/scintilla_ctrl.h"

#include <QPointer>

namespace vexa {

// It keeps no copy, which could be old: the component lends its own bytes.
class CSciReader : public com::Object<IKvReader> {
public:
    explicit CSciReader(CScintillaCtrl& editor) : editor_(&editor) {}

    HRESULT Read(IKvBuffer* buffer) override {
        if (!buffer || !editor_) return com::fail(E_POINTER);
        const std::string_view text = editor_->textView();
        return buffer->Write(text.data(), text.size());
    }

private:
    const QPointer<CScintillaCtrl> editor_;
};

}
