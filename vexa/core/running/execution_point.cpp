#include "vexa/core/running/execution_point.h"

#include "system/text.h"
#include "vexa/core/core.h"

namespace vexa {

void ExecutionPoint::ShowExecutionPoint(uint32_t address, bool isCallerFrame) {
    Place place{address, isCallerFrame};
    place.line = core_.database.lineAt(place.scopeAddress());
    if (!place.line) {
        core_.output->Print("Line info not found.\n");
    } else if ((place.item = core_.project->itemOfSource(place.line->path))) {
        if (const auto language = languageOfType(typeOf(*place.item))) place.language = codeLanguageOf(*language);
    } else if (!isShown(place)) {
        core_.output->EnsureTrailingNewline();
        core_.output->Print(text::format("The %s stands in %s(%d). To see it there, add that file to the project.\n",
                                         isCallerFrame ? "call" : "program", place.line->path, place.line->line + 1));
    }
    place_ = std::move(place);
    changed();
}

// Each command that leaves the machine where it stands shows that place again.
bool ExecutionPoint::isShown(const Place& place) const {
    return place_ && place_->line && place_->isCallerFrame == place.isCallerFrame &&
           place_->line->line == place.line->line && place_->line->path == place.line->path;
}

void ExecutionPoint::ClearExecutionPoint() {
    if (std::exchange(place_, std::nullopt)) changed();
}

}
