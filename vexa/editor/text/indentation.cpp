#include "vexa/editor/text/indentation.h"

namespace vexa {

std::string indentationOf(int width, int tabWidth) {
    return std::string(size_t(width / tabWidth), '\t') + std::string(size_t(width % tabWidth), ' ');
}

std::string withBlankIndentation(std::string_view text, int tabWidth) {
    std::string even;
    even.reserve(text.size() + text.size() / 4);
    while (!text.empty()) {
        size_t width = 0, start = 0;
        for (; start < text.size() && (text[start] == ' ' || text[start] == '\t'); ++start)
            width += text[start] == ' ' ? 1 : size_t(tabWidth) - width % size_t(tabWidth);
        const size_t next = std::min(text.find('\n', start), text.size() - 1) + 1;
        even.append(width, ' ').append(text.substr(start, next - start));
        text.remove_prefix(next);
    }
    return even;
}

}
