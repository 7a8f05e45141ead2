#pragma once

namespace vexa {

class CVEXAApp;

// The views of a program that stands.
void installDebugger(CVEXAApp& application);

}
