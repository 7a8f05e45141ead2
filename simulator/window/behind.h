#pragma once

class QWidget;

// Shows a new window just behind the IDE, or behind all others where there is none. The desktop doesn't tell the user
// of it.
void showBehind(QWidget& window);
