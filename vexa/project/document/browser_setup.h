#pragma once
// Tells the code browser what the make utility tells the compilers, so that the editor sees the same program.

#include "common/platforms/description.h"
#include "interfaces/plix.h"
#include "interfaces/sybra.h"
#include "vexa/core/languages.h"

namespace vexa {

// Include folders, definitions and build mode.
void configureBrowser(IKvBrowser& browser, IPlixFile& project, const CPlatformDesc& platform);

// False for an item that is no source.
bool registerSource(IKvBrowser& browser, IPlixItem& item);
void unregisterSource(IPlixItem& item);

PlatformWords BuildKeywordLists(IKvModule& platformHeader);

}
