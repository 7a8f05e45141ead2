#include "vexa/editor/assistance/definition_link.h"

#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/items/code_items.h"
#include "vexa/shell/application.h"

namespace vexa {

constexpr int handCursor = 8;

void DefinitionLink::set(IKvSrcItem* item, TextRange name) {
    clear();
    const auto place = item ? definitionPlaceOf(*item) : std::nullopt;
    if (!place || !app().project || !app().project->itemOfSource(place->path)) return;
    item_ = item;
    name_ = name;
    editor_.IndicatorFillRange(indicator::definitionLink, name);
    editor_.send(CScintillaCtrl::SCI_SETCURSOR, handCursor);
}

void DefinitionLink::clear() {
    if (!std::exchange(item_, nullptr)) return;
    editor_.IndicatorClear(indicator::definitionLink);
    editor_.send(CScintillaCtrl::SCI_SETCURSOR, int(CScintillaCtrl::SC_CURSORNORMAL));
}

void DefinitionLink::keepOnlyAt(int position) {
    if (position < name_.start || position > name_.end) clear();
}

void DefinitionLink::follow() {
    const Ref<IKvSrcItem> item = item_;
    clear();
    if (item) GoToDefinition(*item);
}

}
