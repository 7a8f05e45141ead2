#pragma once

class QWidget;

// Shows a new window behind all others. The desktop doesn't tell the user of it.
void showBehind(QWidget& window);
