#pragma once

#include "vexa/debugger/room.h"
#include "vexa/editor/room.h"
#include "vexa/project/room.h"
#include "vexa/testing/shown_list.h"

namespace vexa {

inline const bool isInOwnNetwork = hasOwnNetwork(); // before any thread is there

// The rooms that debugging needs, with the panes of advanced mode.
struct Debugging : Demo {
    static constexpr CVEXAApp::Room rooms[] = {installProject, installEditor, installDebugger};
    Debugging() : Demo(rooms, {true, {}, {}}) { app().frame().resize(1280, 720); }
};

}
