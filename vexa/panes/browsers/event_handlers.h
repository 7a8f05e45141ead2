#pragma once

#include "interfaces/modra.h"

namespace vexa {

// Appends an empty handler to the active source, or to the project's first BASIC file, and selects its comment. False
// when there is no such file, or the user won't have it changed.
bool createEventHandler(IKvSrcItem& event);

}
