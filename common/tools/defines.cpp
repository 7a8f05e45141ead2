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

std::vector<std::string> harmlessOptions(const std::vector<std::string>& options, std::string_view letters) {
    constexpr std::string_view lettersWithValue = "abcdDfioptvx";
    const auto isOption = [](std::string_view text) { return text.starts_with('-') || text.starts_with('/'); };
    const auto isValue = [&](std::string_view text) { return !isOption(text) || isPathArgument(text, true); };
    std::vector<std::string> harmless;
    for (size_t at = 0; at < options.size(); ++at) {
        std::string option = options[at];
        if (!isOption(option) || option.size() < 2) continue;
        const bool takesNext = option.size() == 2 && lettersWithValue.find(option[1]) != lettersWithValue.npos;
        if (takesNext && at + 1 < options.size() && isValue(options[at + 1])) option += options[++at]; // -d NAME=1
        if (option.size() == 2 || letters.find(option[1]) == letters.npos) continue;
        if (isPathArgument(option)) option[0] = '-'; // /dev/null would be taken for a source file
        harmless.push_back(option);
    }
    return harmless;
}
