#pragma once
// While Ctrl is held, the name under the mouse is a link to its definition.

#include "interfaces/modra.h"
#include "vexa/editor/component/scintilla_ctrl.h"

namespace vexa {

class DefinitionLink {
public:
    explicit DefinitionLink(CScintillaCtrl& editor) : editor_(editor) {}

    void set(IKvSrcItem* item, TextRange name); // none for what the project's files don't declare
    void clear();
    void keepOnlyAt(int position);
    void follow();

private:
    CScintillaCtrl& editor_;
    Ref<IKvSrcItem> item_;
    TextRange name_;
};

}
