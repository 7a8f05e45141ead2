#pragma once
// The switches of a command line: a table of them, its help text, and the parser that goes by it.
//   -y   -yz   -oout.obj   -o=out.obj   -o out.obj   /o out.obj   --output=out.obj

#include "common/orx/sl/string.h"

#include <span>

namespace orx::sl {

struct SwitchInfo {
    uint32_t kind = 0;           // what the parser reports; 0 is the heading of a group
    const char* names[4] = {};   // "o" is written -o, "output" --output
    const char* value = nullptr; // "<file>" in the help; null for a switch without a value
    const char* description = "";
};

class SwitchTable {
public:
    constexpr explicit SwitchTable(std::span<const SwitchInfo> rows) : rows_(rows) {}

    const SwitchInfo* FindShortSwitch(char name) const { return Find({&name, 1}); }
    const SwitchInfo* FindLongSwitch(std::string_view name) const { return name.size() > 1 ? Find(name) : nullptr; }
    String GetHelpString() const; // each line ends with "\r\n"

private:
    const SwitchInfo* Find(std::string_view name) const;

    std::span<const SwitchInfo> rows_;
};

class SwitchParser {
public:
    explicit SwitchParser(const SwitchTable& table) : table_(table) {}

    // The first argument is the program's path. After false, the last error says what is wrong.
    bool Parse(int count, const char* const* arguments);

protected:
    ~SwitchParser() = default;

    virtual void OnSwitch(uint32_t kind, std::string_view value) = 0;
    virtual void OnValue(std::string_view argument) = 0;          // one that belongs to no switch
    virtual bool IsPath(std::string_view) const { return false; } // asked about arguments that begin with "/"
    virtual bool Finalize() { return true; }

private:
    bool ParseArgument(std::string_view argument);
    bool ParseLongSwitch(std::string_view text);
    bool ParseShortSwitches(std::string_view letters);
    bool Apply(const SwitchInfo& info, std::string_view name, std::string_view value);
    bool CheckNoneWaits() const;

    const SwitchTable& table_;
    uint32_t waitingKind_ = 0; // of the switch whose value is the next argument
    std::string_view waitingName_;
};

}
