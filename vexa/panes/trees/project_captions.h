#pragma once
// Of the open project, in the trees of its files and of its names.

#include <QString>

namespace vexa {

QString projectCaption();   // "page (SIMULATOR-3.60)"
QString librariesCaption(); // "Libraries (1.0.0)"

}
