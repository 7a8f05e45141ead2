#pragma once

#include <cstdint>

class QWidget;

// While the next run of the program keeps it open, the windows of this one stay on the screen. -1: they go with it.
int desktopConnection();

// Shows a new window just behind the old one of the last run, which then goes. So the device is where the user has left
// it, whatever lies around it. The desktop doesn't tell the user of it.
void showBehind(uint32_t old, QWidget& window);
