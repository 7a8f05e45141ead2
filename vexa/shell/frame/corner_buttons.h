#pragma once

#include "vexa/core/commands.h"
#include "vexa/shell/preferences/page.h"

namespace vexa {

// While the mouse is over the host, a button at its top right leads to the page, and one at its bottom right sends it
// the command. In a scroll area they lie over the viewport, so below a header and beside the scroll bars.
void addCornerButtons(QWidget* host, PreferencesPage page, Command atBottom = Command::none);

}
