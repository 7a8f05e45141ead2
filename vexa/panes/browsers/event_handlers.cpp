#include "vexa/panes/browsers/event_handlers.h"

#include "system/calls.h"
#include "system/text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/items/code_items.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/shell/application.h"

namespace vexa {

static std::string stubOf(IKvSrcItem& event, const LanguageDefinition& language) {
    const std::string declaration =
        com::call(*language.formatter, &IKvLangFormatter::FormatItem, &event, nullptr, EKvFormat_NoSemicolon, -1);
    const std::string comment = text::format("TODO: place \"%s\" event handler code here...", nameOf(event));
    return text::format(language.kind == EKvLang_C ? "%s\r\n{\r\n\t$// %s$\r\n}" : "%s\r\n\t$' %s$\r\nend sub",
                        declaration, comment);
}

bool createEventHandler(IKvSrcItem& event) {
    CSourceEditCtrlBase* editor = editorOf(app().documents.GetActiveOrFirstBasicDoc());
    if (!editor || !editor->InsertTextBlock(stubOf(event, *editor->language()))) return false;
    app().documents.FocusActiveView();
    return true;
}

}
