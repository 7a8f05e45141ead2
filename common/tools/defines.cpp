#include "common/tools/defines.h"

#include "common/tools/command_line.h"

std::vector<std::string> splitOptions(std::string_view text) {
    std::vector<std::string> options;
    bool inOption = false, inQuotes = false;
    for (size_t at = 0; at < text.size(); ++at) {
        char c = text[at];
        if ((c == ' ' || c == '\t') && !inQuotes) {
            inOption = false;
            continue;
        }
        if (!inOption) options.emplace_back();
        inOption = true;
        if (c == '"') {
            inQuotes = !inQuotes;
            continue;
        }
        if (c == '\\' && at + 1 < text.size() && text[at + 1] == '"') c = text[++at];
        options.back() += c;
    }
    return options;
}

std::vector<std::string> definesOnly(const std::vector<std::string>& options) {
    auto isOption = [](const std::string& text) { return text.starts_with('-') || text.starts_with('/'); };
    std::vector<std::string> defines;
    for (size_t at = 0; at < options.size(); ++at) {
        std::string option = options[at];
        if (!isOption(option) || option.size() < 2 || option[1] != 'd') continue;
        if (option.size() == 2) { // -d NAME=1
            if (at + 1 == options.size() || isOption(options[at + 1])) continue;
            option += options[++at];
        }
        if (isPathArgument(option)) option[0] = '-'; // /dev/null would be taken for a source file
        defines.push_back(option);
    }
    return defines;
}
