#pragma once
// The rest of a block, which the parser offers when Enter is pressed behind its first line.

#include <string>

namespace vexa {

struct Snippet {
    std::string text;
    int caret; // in the text
    bool opensCompletion = false;
};

// "()\n\t@\nend sub": the caret goes to "@", and at "@@" completion opens too.
Snippet expandSnippet(std::string_view pattern, std::string_view lineEnd, std::string_view indentation);

}
