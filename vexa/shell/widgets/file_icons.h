#pragma once

#include <QIcon>
#include <string_view>

namespace vexa {

// By the name's extension: ours for the system's own kinds, else the theme's.
QIcon fileIcon(std::string_view path);

}
