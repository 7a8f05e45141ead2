#pragma once
// Tells the code browser what the make utility tells the compilers, so that the editor sees the same program.

#include "common/platforms/description.h"
#include "interfaces/plix.h"
#include "interfaces/sybra.h"
#include "vexa/core/languages.h"

namespace vexa {

class OpenProject;

// Include folders, definitions and build mode.
void configureBrowser(IKvBrowser& browser, IPlixFile& project, const CPlatformDesc& platform);

// Of several definitions of one name, the browser prefers those that are built. To be called whenever a condition, what
// it depends on, or the list of items has changed.
void tellExcludedSources(IKvBrowser& browser, const OpenProject& project);

// False for an item that is no source.
bool registerSource(IKvBrowser& browser, IPlixItem& item);
void unregisterSource(IPlixItem& item);

PlatformWords BuildKeywordLists(IKvModule& platformHeader);

}
