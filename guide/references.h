#pragma once
// The two pages that nobody writes, in Markdown.

#include <string>
#include <string_view>

// Of a platform's header that is laid out like simulator.kph. What only the compilers call is left out.
std::string objectReference(std::string_view header);
// The menus with their keys, and the keys of commands that are in no menu.
std::string keyReference();
