#include "vexa/rooms.h"

#include "vexa/assistant/room.h"
#include "vexa/debugger/room.h"
#include "vexa/editor/room.h"
#include "vexa/forms/room.h"
#include "vexa/panes/room.h"
#include "vexa/project/room.h"

namespace vexa {

std::span<const CVEXAApp::Room> allRooms() {
    static const std::vector<CVEXAApp::Room> rooms{installProject,  installEditor,    installPanes,
                                                   installDebugger, installAssistant, installForms};
    return rooms;
}

}
