#pragma once
// The encodings of text files. Inside the IDE all text is UTF-8.

#include <span>
#include <string>
#include <string_view>

namespace vexa {

struct CodePage {
    int number;
    const char* description;
    const char* converter;
};
std::span<const CodePage> codePages();

// Bytes that the code page doesn't define become characters that `encodeText` turns back into them. UTF-8, 0 and an
// unknown number change nothing.
std::string decodeText(std::string_view bytes, int codePage);

struct EncodedText {
    std::string bytes;
    bool isComplete; // no character had to be replaced by "?"
};
EncodedText encodeText(std::string_view text, int codePage);

}
