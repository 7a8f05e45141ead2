#pragma once

#include <string_view>

namespace vexa {

// Asks whether to read again what another program has changed: the open documents, then the project file.
void checkOutsideChanges();

// Before a file is written that another program has changed since. Who declines is asked about reloading next.
bool mayReplaceOutsideChange(std::string_view path);

}
