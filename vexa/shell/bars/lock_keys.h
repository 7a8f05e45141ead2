#pragma once

namespace vexa {

// Known only under X11.
struct LockKeys {
    bool caps = false, num = false;
};
LockKeys lockKeys();

// Whether the keys come to a window of this program, as far as anybody can tell. Qt itself learns late that the user
// has turned to another one.
bool hasKeysHere();
bool hasDeviceKeys(); // whether they come to the simulated device

// Tells Qt which window has the keys. It overlooks that when another one goes at that moment, and behind a dialog.
void findKeys();

}
