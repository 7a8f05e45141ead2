#pragma once

class QWidget;

// Shows a new window just behind the one in which the user works. The desktop doesn't tell the user of it.
void showBehind(QWidget& window);
