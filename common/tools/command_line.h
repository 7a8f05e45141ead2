#pragma once
// The options of the command-line programs.

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// What an option letter may do; each program has a table of them.
enum OptionRule : int {
    optionTakesValue = 0x01,
    optionSlash = 0x10,    // "/o" is allowed
    optionDash = 0x20,     // "-o" is allowed
    optionAttached = 0x40, // "-ovalue" is allowed
    optionDefaults = optionSlash | optionDash | optionAttached,
};

// True for an argument that begins with "/" but names a file rather than an option: it is an existing file, or the part
// before its second "/" is an existing folder. As an option's value an existing folder counts too.
bool isPathArgument(std::string_view argument, bool asValue = false);

// The values of each option letter in the order of the command line; letter 0 has the arguments that are no options.
class CCommandLine {
public:
    using Table = std::array<int, 256>; // by letter; entries without a prefix rule take it from the defaults

    void Parse(int count, const char* const* arguments, const Table* table, int defaults = optionDefaults);
    void Parse(int count, const char* const* arguments, std::string_view lettersWithValue);
    // The letter's values, or null when it was not given; with `create` an empty list is made.
    std::vector<std::string>* GetValues(unsigned char letter, bool create = false);
    void AddValue(unsigned char letter, std::string_view value);
    void AddFlag(unsigned char letter) { AddValue(letter, {}); }

    bool has(unsigned char letter) const { return values_.count(letter) != 0; }
    // The first value, or `missing`.
    std::string first(unsigned char letter, std::string_view missing = {}) const;

private:
    std::map<unsigned char, std::vector<std::string>> values_;
};
