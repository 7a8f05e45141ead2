#include "common/container/listed_name.h"

#include "system/path.h"

namespace container {

std::string listedName(std::string_view path) {
    if (path.size() >= 2 && path[0] == '.' && path::isSeparator(path[1])) path.remove_prefix(2);
    return std::string(path::isAbsolute(path) || path.starts_with('.') ? path::fileNameOf(path) : path);
}

}
