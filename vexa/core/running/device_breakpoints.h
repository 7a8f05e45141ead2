#pragma once
// Where the device has to stop. A line may be in the program many times, and a device holds only so many breakpoints.
// When there is no room for all copies, those come first that belong to what has stopped last. Any other page or event
// gets a gate: a breakpoint where it begins. There the program stands only until the device has the page's own ones.

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

namespace vexa {

class Core;

class DeviceBreakpoints {
public:
    explicit DeviceBreakpoints(const Core& core) : core_(core) {}

    void forget(); // at the beginning of a session
    // The program has stopped there. While calls are open, another page or event may wait for this one.
    void noteStop(uint32_t address, int callDepth);
    // What the device gets, on the way to the cursor if there is one.
    std::vector<uint32_t> choose(std::optional<uint32_t> cursor);

    bool isStop(uint32_t address) const { return stops_.contains(address); } // also when it has found no room
    // Also one of an earlier choice, which the device may have had until now.
    bool isGate(uint32_t address) const { return gates_.contains(address) && !isStop(address); }
    bool hasRoomForAll() const { return hasRoomForAll_; } // so far in this session

private:
    using Addresses = std::vector<uint32_t>;
    std::set<uint32_t> eventsAround(uint32_t address) const;
    Addresses chooseWithin(size_t room);

    const Core& core_;
    std::set<uint32_t> stops_, gates_;
    bool hasRoomForAll_ = true;
    Addresses recentEvents_;  // the last one first; each is named by its first instruction
    bool mayOneWait_ = false; // the second of them
};

}
