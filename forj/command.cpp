#include "forj/command.h"

void Command::add(std::string_view argument) {
    arguments_.emplace_back(argument);
    (text_ += ' ') += argument;
}

void Command::addQuoted(std::string_view argument) {
    arguments_.emplace_back(argument);
    if (!text_.empty()) text_ += ' ';
    ((text_ += '"') += argument) += '"';
}

void Command::add(const std::vector<std::string>& options) {
    for (const std::string& option : options) {
        if (option.find(' ') == option.npos)
            add(option);
        else
            addQuoted(option);
    }
}
