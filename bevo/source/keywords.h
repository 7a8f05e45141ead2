#pragma once
// What characters and words mean in BASIC.

#include "common/basic/operators.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct Keyword {
    std::string_view text;
    int kind;
};

struct CKavorBasicTokenInfo {
    enum CharClass : uint8_t {
        startsName = 0x01,
        continuesName = 0x02,
        operatorChar = 0x04,
        blank = 0x08,
    };
    static const std::array<uint8_t, 256> charClasses;

    static constexpr char lineComment = '\'';
    static constexpr std::string_view codeOpener = "<?", codeCloser = "?>"; // of a page

    static std::span<const Keyword> keywords();
    // For messages: "identifier", "Then", ")".
    static std::string GetTokenName(int kind);
};

basic::Operator operatorOf(int token);
