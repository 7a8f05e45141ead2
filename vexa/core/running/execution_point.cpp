#include "vexa/core/running/execution_point.h"

#include "vexa/core/core.h"

namespace vexa {

void ExecutionPoint::ShowExecutionPoint(uint32_t address, bool isCallerFrame) {
    Place place{address, isCallerFrame};
    place.line = core_.database.lineAt(place.scopeAddress());
    if (!place.line) core_.output->Print("Line info not found.\n");
    if (const Ref<IPlixItem> item = place.line ? core_.project->FindItem(place.line->path) : nullptr)
        if (const auto language = languageOfType(typeOf(*item))) place.language = codeLanguageOf(*language);
    place_ = std::move(place);
    changed();
}

void ExecutionPoint::ClearExecutionPoint() {
    if (std::exchange(place_, std::nullopt)) changed();
}

}
