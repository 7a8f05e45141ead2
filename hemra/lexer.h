#pragma once
// Finds where the code of a page begins and ends. All that it knows of HTML and of the code is that both have strings.

#include "common/kpp/scanner.h"

namespace hemra {

constexpr int tokenOpen = 274;  // "<?"
constexpr int tokenClose = 275; // "?>"

// The two tokens come in turns. A page that ends in a string may end with a failure.
class CLexer final : public kpp::TRagelParser {
public:
    CLexer();
};

}
