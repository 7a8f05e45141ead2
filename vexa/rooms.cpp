#include "vexa/rooms.h"

namespace vexa {

std::span<const CVEXAApp::Room> allRooms() {
    static const std::vector<CVEXAApp::Room> rooms{};
    return rooms;
}

}
