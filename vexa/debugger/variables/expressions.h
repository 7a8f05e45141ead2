#pragma once

#include <string>
#include <vector>

namespace vexa {

// `a, m(1, 2); s = ","` are three. A bracket or quote that is never closed is an ordinary character.
std::vector<std::string> splitExpressions(std::string_view text);

}
