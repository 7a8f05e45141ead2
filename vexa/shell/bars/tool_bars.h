#pragma once

#include <QToolBar>

namespace vexa {

QToolBar* newToolBar(const QString& title); // an empty one
QToolBar* newProjectBar();
QToolBar* newDebugBar();

}
