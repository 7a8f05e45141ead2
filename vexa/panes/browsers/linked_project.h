#pragma once
// All that the code browser knows about the open project.

#include "vexa/editor/items/code_items.h"

namespace vexa {

// Whether `linkedProject` would have to wait for a file that the user has just changed.
bool isParseDue();

// Waits for every parse. Null without a project, also when it was closed meanwhile.
Ref<IKvSuperModule> linkedProject();

std::vector<Ref<IKvSrcItem>> globalItemsOf(IKvSuperModule& project);

}
