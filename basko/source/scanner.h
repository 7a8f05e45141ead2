#pragma once
// BASIC text as tokens. It reads all that the compiler reads, with the same values, and refuses only a zero byte and a
// quote that is open at the end of the text.

#include "basko/source/tokens.h"
#include "common/kpp/scanner.h"

namespace kb {

extern const kpp::TScannerCallbacks scannerCallbacks;

// The tokens of 4294967296, 1e39, 0x10, 12abc and `ABCDE` have another value than their authors mean.
bool IsGoodNumber(const TToken& number);

// Without a preprocessor: directives are tokens like all others.
class CLexer : public kpp::TRagelParser {
public:
    CLexer(std::string_view name, std::string_view text) : TRagelParser(scannerCallbacks, GetTokenText) {
        PushInput(nullptr, name, text);
    }
};

}
