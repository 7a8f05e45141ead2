#pragma once

#include <string>
#include <string_view>

namespace vexa {

// As the editor makes it: of tabs, and of blanks for what is left.
std::string indentationOf(int width, int tabWidth);

// With blanks in place of the tabs before each line's text.
std::string withBlankIndentation(std::string_view text, int tabWidth);

}
