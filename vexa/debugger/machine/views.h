#pragma once

namespace vexa {

class CVEXAApp;

// Breakpoints, call stack, disassembly, memory and registers.
void installMachineViews(CVEXAApp& application);

}
