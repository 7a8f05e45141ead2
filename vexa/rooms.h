#pragma once

#include "vexa/shell/application.h"

namespace vexa {

// The whole IDE, each room behind those that it uses.
std::span<const CVEXAApp::Room> allRooms();

}
