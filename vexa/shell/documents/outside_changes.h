#pragma once

namespace vexa {

// Asks whether to read again what another program has changed: the open documents, then the project file.
void checkOutsideChanges();

}
