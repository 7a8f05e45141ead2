#include "vexa/debugger/room.h"

#include "vexa/debugger/machine/views.h"

namespace vexa {

void installDebugger(CVEXAApp& application) { installMachineViews(application); }

}
