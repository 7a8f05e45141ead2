#pragma once

#include <string>
#include <string_view>

namespace container {

// The name of a file in a directory of the container. It keeps a folder below the current one: "./res/logo.bmp" is
// listed as "res/logo.bmp", "../logo.bmp" and "/home/ada/logo.bmp" as "logo.bmp".
std::string listedName(std::string_view path);

}
