#pragma once
// Lists what the project's own files declare and nothing uses, in the output window.

#include "common/look/form_dialog.h"

namespace vexa {

class CFindUnusedItemsDlg : public look::FormDialog {
public:
    struct Groups {
        bool globals = true, functions = true, locals = true, types = true;
    };

    static void DoModal();
    static void search(Groups wanted);

private:
    CFindUnusedItemsDlg();

    QCheckBox* const globals_ = addCheckBox("Globals", true);
    QCheckBox* const functions_ = addCheckBox("Functions", true);
    QCheckBox* const locals_ = addCheckBox("Locals", true);
    QCheckBox* const types_ = addCheckBox("Types", true);
};

}
