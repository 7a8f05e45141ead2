#pragma once

#include <QIcon>
#include <functional>

namespace look {

// Painted on a square of so many units, once for every scale of the screen.
QIcon paintedIcon(int units, const std::function<void(QPainter&)>& paint);

}
