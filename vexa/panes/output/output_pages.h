#pragma once

#include "vexa/shell/preferences/page.h"

namespace vexa {

// "General" under "Output", and "Output" under "Colors".
void addOutputPages(PreferencePages& pages);

}
