#pragma once
// The icons of rows and tabs, which are the same drawing at every scale of the screen.

#include <QIcon>
#include <functional>

namespace vexa {

QIcon paintedIcon(const std::function<void(QPainter&)>& paint); // on a square of 16 units

// One of the theme. At scale 2 a list would take the theme's drawing for 32 pixels, which is another one.
QIcon smallIcon(const char* name);

}
