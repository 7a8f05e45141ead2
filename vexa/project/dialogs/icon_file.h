#pragma once

#include <QIcon>
#include <string>

namespace vexa {

// The pictures of an icon file, which may have come with a stranger's project: nothing but an icon is read, for other
// kinds of picture can name further files, and one that takes long to read holds the window. Empty when there is none.
QIcon readIcon(const std::string& path);

}
