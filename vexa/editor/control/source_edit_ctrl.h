#pragma once
// The editor of a source or an expression, which knows what its text means.

#include "interfaces/plix.h"
#include "vexa/editor/control/edit_ctrl_base.h"

namespace vexa {

class CSourceEditCtrl : public CSourceEditCtrlBase {
public:
    // Without an item it is an embedded editor.
    explicit CSourceEditCtrl(const LanguageDefinition& language, IPlixItem* item = nullptr);

    IPlixItem* item() const { return item_.get(); }

private:
    const Ref<IPlixItem> item_;
};

}
