#pragma once

#include "vexa/shell/preferences/page.h"

namespace vexa {

// "General", "Compiler" and "Debugger".
void addOwnPages(PreferencePages& pages);

}
