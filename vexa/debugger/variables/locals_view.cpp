#include "vexa/debugger/variables/locals_view.h"

#include "vexa/debugger/variables/local_rows.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

namespace vexa {

CLocalsView::CLocalsView()
    : VariableView(std::make_unique<LocalRows>(app(), *app().memory),
                   "A procedure's variables show here while the program stands in it") {
    setHelpTopic(this, HelpTopic::locals);
    app().database.replaced.listen(listening_, [this] { rows().Clear(); });
    app().session.stateChanged.listen(listening_, [this](State) {
        if (app().session.state() == State::paused) rows().Clear();
    });
}

void CLocalsView::Refresh() {
    if (const auto& place = app().executionPoint.place())
        static_cast<LocalRows&>(rows()).Fill(place->scopeAddress(), app().LanguageForWatches());
}

}
