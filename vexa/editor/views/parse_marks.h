#pragma once
// Has the code browser parse what an editor holds, and shows what it finds: the lines between procedures, the code in a
// page, excluded code, and errors.

#include "interfaces/plix.h"
#include "interfaces/sybra.h"
#include "vexa/editor/control/edit_ctrl_base.h"

namespace vexa {

class ParseMarks {
public:
    ParseMarks(CSourceEditCtrlBase& editor, IPlixItem& item);

    // The first text that the editor is given. Where it is the file's, byte for byte, the last parse holds.
    void attach(bool isSameAsFile);
    void detach(bool isSameAsFile);
    void MarkDelimiters();

private:
    Ref<IKvBrowserFile> readFromEditor();
    void markCodeBlocks(const std::vector<int>& lines);
    void MarkExcludedCode(IKvBrowserFile& file);
    void MarkSyntaxErrors(IKvBrowserFile& file);

    CSourceEditCtrlBase& editor_;
    IPlixItem& item_;
    const Ref<IKvReader> reader_;
    CScrollBarOverlay* const errorMarks_;
    Listening listening_;
};

}
