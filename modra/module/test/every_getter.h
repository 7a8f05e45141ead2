#pragma once

#include "interfaces/modra.h"

// Calls every getter of an item or a value, and of all that these lead to. A failure is thrown. Gives the number of
// objects that it has met.
size_t askEveryGetter(const Ref<IUnknown>& start);
