#pragma once
// The command lines of the compilers and the linker.

#include <string>
#include <string_view>
#include <vector>

// What a program receives as its arguments, and the same as one line for messages.
class Command {
public:
    explicit Command(std::string_view program) { addQuoted(program); }

    void add(std::string_view argument);
    void addQuoted(std::string_view argument); // has quotes in messages
    void add(const std::vector<std::string>& options);

    const std::vector<std::string>& arguments() const { return arguments_; }
    const std::string& text() const { return text_; }

private:
    std::vector<std::string> arguments_;
    std::string text_;
};
