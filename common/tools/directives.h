#pragma once

#include <string>
#include <string_view>

// What the other language reads of a header: of each line, what stands from "#" on. Lines keep their numbers.
std::string KeepDirectiveLines(std::string_view source);
