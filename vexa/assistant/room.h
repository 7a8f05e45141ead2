#pragma once

namespace vexa {

class CVEXAApp;

// The search bar, the chat, the tutorials and the release notes.
void installAssistant(CVEXAApp& application);

}
