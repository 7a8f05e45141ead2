#pragma once
// What the user has agreed to once, and is not asked again: addresses, folders.
//   Agreements("TrustedPlatforms").contains("/demo/Platforms/")

#include <string>
#include <string_view>

namespace vexa {

class Agreements {
public:
    explicit Agreements(std::string_view section) : section_(section) {} // of the settings
    bool contains(std::string_view subject) const;
    void add(std::string_view subject) const;

private:
    const std::string section_;
};

// Devices that the user has chosen as a target, and this computer's own simulator.
bool isChosenTarget(std::string_view address);
void addChosenTarget(std::string_view address);
// This computer's simulator, where another user's is the one that answers.
bool isAnotherUsersDevice(std::string_view address);

}
