#pragma once
// Procedures have no stack: one that waits in a doevents keeps its variables in one place, and can't be entered again
// before it has ended. Two event handlers may not share one. Initialisation code and pages may: the first of all that
// call it gets the function itself, each other one a copy of its own.

#include "mofa/linking/call_graph.h"

namespace mofa {

// False when no function needs a copy. Otherwise the model has another call graph now.
bool copySharedFunctions(Model& model, const CallGraph& calls);

}
