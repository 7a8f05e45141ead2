#pragma once
// The preferences for the code assistance of each language.

namespace vexa {

class CVEXAApp;

void installAssistancePages(CVEXAApp& application);

}
