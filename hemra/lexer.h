#pragma once
// Finds where the code of a page begins and ends. All that it knows of HTML and of the code is that both have strings,
// and that quotes mean nothing in a comment of the code.

#include "common/kpp/scanner.h"

namespace hemra {

constexpr int tokenOpen = 274;  // "<?"
constexpr int tokenClose = 275; // "?>"

constexpr uint32_t modeC = 2; // in the mode word: the code is C

// The two tokens come in turns. A page that ends in a string may end with a failure.
class CLexer final : public kpp::TRagelParser {
public:
    CLexer();
};

}
