#include "vexa/editor/assistance/snippets.h"

namespace vexa {

Snippet expandSnippet(std::string_view pattern, std::string_view lineEnd, std::string_view indentation) {
    Snippet snippet{.text = {}, .caret = -1};
    for (size_t index = 0; index < pattern.size(); ++index) {
        if (pattern[index] == '\n') {
            snippet.text.append(lineEnd).append(indentation);
        } else if (pattern[index] == '@') {
            snippet.caret = int(snippet.text.size());
            if (pattern.substr(index, 2) == "@@") snippet.opensCompletion = true, ++index;
        } else if (pattern[index] != '\r') {
            snippet.text += pattern[index];
        }
    }
    if (snippet.caret < 0) snippet.caret = int(snippet.text.size());
    return snippet;
}

}
