#include "common/tools/directives.h"

std::string KeepDirectiveLines(std::string_view source) {
    std::string directives;
    bool inDirective = false;
    for (char c : source) {
        inDirective = (inDirective || c == '#') && c != '\n';
        if (inDirective || c == '\n') directives += c;
    }
    return directives + "\r\n";
}
