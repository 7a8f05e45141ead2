#pragma once
// The one owner of the breakpoints. The project's items hold their lines; editors, the list and the disassembly ask
// here and listen. Lines count from 0.

#include "interfaces/plix.h"
#include "vexa/core/notification.h"

#include <set>

namespace vexa {

class Core;

class Breakpoints {
public:
    explicit Breakpoints(Core& core);

    std::set<int> linesOf(IPlixItem& item) const; // none for what is no source
    bool isEmpty() const;
    // What the device gets: as of the last build.
    const std::set<uint32_t>& addresses() const { return addresses_; }

    // After a build it acts on the next line with code. Gives the line that has changed, or -1.
    int toggle(IPlixItem& item, int line);
    // Acts on the first address of the instruction's line; without a line, on this one until the next build.
    void toggleAt(uint32_t address);
    // An edit has moved or deleted them.
    void setLines(IPlixItem& item, const std::set<int>& lines);
    void RemoveAllBreakpoints(); // asks first

    // Moves each to a line with code, and finds its address.
    void ResolveBreakpoints();

    Notification<IPlixItem*> linesChanged; // of an item, or of all
    Notification<> addressesChanged;

private:
    bool hasAddresses() const;
    bool SetCodeBreakpoint(uint32_t address, bool set);
    void store(IPlixItem& item, const std::set<int>& lines);

    Core& core_;
    std::set<uint32_t> addresses_, addressesWithoutLine_;
    Listening listening_;
};

}
