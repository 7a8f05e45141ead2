#include "common/tools/command_line.h"

#include "system/files.h"

bool isPathArgument(std::string_view argument, bool asValue) {
    if (!argument.starts_with('/') || argument.size() < 2) return false;
    const size_t second = argument.find('/', 1);
    if (second != argument.npos && files::isFolder(argument.substr(0, second))) return true;
    return asValue ? files::exists(argument) : files::isFile(argument);
}

void CCommandLine::Parse(int count, const char* const* arguments, const Table* table, int defaults) {
    const auto isOption = [](std::string_view argument, bool asValue) {
        return argument.starts_with('-') || (argument.starts_with('/') && !isPathArgument(argument, asValue));
    };
    for (int index = 1; index < count; ++index) {
        const std::string_view argument = arguments[index];
        if (!isOption(argument, false)) {
            AddValue(0, argument);
            continue;
        }
        if (argument.size() < 2) continue;

        const auto letter = static_cast<unsigned char>(argument[1]);
        const int own = table ? (*table)[letter] : 0;
        const int rules = own & (optionSlash | optionDash) ? own : defaults;
        if (!(rules & (argument[0] == '-' ? optionDash : optionSlash))) continue;

        if (!(own & optionTakesValue))
            AddFlag(letter);
        else if (argument.size() > 2 && rules & optionAttached)
            AddValue(letter, argument.substr(2));
        else if (index + 1 < count && !isOption(arguments[index + 1], true))
            AddValue(letter, arguments[++index]);
        else
            AddFlag(letter);
    }
}

void CCommandLine::Parse(int count, const char* const* arguments, std::string_view lettersWithValue) {
    Table table{};
    for (const unsigned char letter : lettersWithValue)
        table[letter] = optionTakesValue;
    Parse(count, arguments, &table);
}

std::vector<std::string>* CCommandLine::GetValues(unsigned char letter, bool create) {
    if (create) return &values_[letter];
    const auto found = values_.find(letter);
    return found == values_.end() ? nullptr : &found->second;
}

void CCommandLine::AddValue(unsigned char letter, std::string_view value) { values_[letter].emplace_back(value); }

std::string CCommandLine::first(unsigned char letter, std::string_view missing) const {
    const auto found = values_.find(letter);
    return std::string(found == values_.end() || found->second.empty() ? missing : found->second.front());
}
