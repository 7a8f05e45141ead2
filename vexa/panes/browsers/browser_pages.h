#pragma once

#include "vexa/shell/preferences/page.h"

namespace vexa {

// "Browser - Project" and "Browser - File".
void addBrowserPages(PreferencePages& pages);

}
