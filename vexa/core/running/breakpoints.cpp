#include "vexa/core/running/breakpoints.h"

#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/core.h"

#include <algorithm>

namespace vexa {

// Its numbers count from 1.
static Ref<IPlixIntSet> lineSetOf(IPlixItem& item) {
    const auto source = Ref(&item).as<IPlixSourceItem>();
    return source ? com::get(*source, &IPlixSourceItem::get_Breakpoints) : nullptr;
}

Breakpoints::Breakpoints(Core& core) : core_(core) {
    core.database.replaced.listen(listening_, [this] {
        addresses_.clear();
        addressesWithoutLine_.clear();
        addressesChanged();
    });
}

std::set<int> Breakpoints::linesOf(IPlixItem& item) const {
    std::set<int> lines;
    if (const Ref<IPlixIntSet> set = lineSetOf(item))
        for (LONG index = com::get(*set, &IPlixIntSet::get_Count); index-- > 0;)
            if (const LONG number = com::get(*set, &IPlixIntSet::get_Item, index); number > 0) lines.insert(number - 1);
    return lines;
}

bool Breakpoints::isEmpty() const {
    if (!core_.project) return true;
    const auto hasNone = [&](const Ref<IPlixItem>& item) { return linesOf(*item).empty(); };
    return addressesWithoutLine_.empty() && std::ranges::all_of(core_.project->items(), hasNone);
}

void Breakpoints::store(IPlixItem& item, const std::set<int>& lines) {
    const Ref<IPlixIntSet> set = lineSetOf(item);
    if (!set) return;
    com::check(set->RemoveAllItems());
    for (const int line : lines)
        com::check(set->SetItem(line + 1, VARIANT_TRUE));
}

void Breakpoints::setLines(IPlixItem& item, const std::set<int>& lines) {
    if (lines == linesOf(item)) return;
    store(item, lines);
    linesChanged(&item);
}

bool Breakpoints::hasAddresses() const { return core_.database && isBuilt(core_.session.state()); }

int Breakpoints::toggle(IPlixItem& item, int line) {
    if (!lineSetOf(item)) return -1;
    std::set<int> lines = linesOf(item);
    if (hasAddresses()) {
        const auto code = core_.database.lineFrom(fullPathOf(item), line);
        if (!lines.contains(line)) { // one that was set while connecting may lie on any line, and can be cleared there
            if (!code) return -1;
            line = code->line;
        }
        if (code && code->line == line && !SetCodeBreakpoint(code->address, !lines.contains(line))) return -1;
    }
    if (!lines.erase(line)) lines.insert(line);
    setLines(item, lines);
    return line;
}

void Breakpoints::toggleAt(uint32_t address) {
    if (!hasAddresses()) return;
    const auto code = core_.database.lineAt(address);
    if (const Ref<IPlixItem> item = code ? core_.project->itemOfSource(code->path) : nullptr) {
        if (toggle(*item, code->line) >= 0) core_.project->SetModifiedFlag();
    } else if (addressesWithoutLine_.erase(address)) {
        SetCodeBreakpoint(address, false);
    } else if (SetCodeBreakpoint(address, true)) {
        addressesWithoutLine_.insert(address);
    }
}

bool Breakpoints::SetCodeBreakpoint(uint32_t address, bool set) {
    const size_t limit = core_.project->maxCodeBreakpoints();
    if (set && addresses_.size() >= limit) {
        core_.user.tell(text::format("You have already set maximum number of breakpoints (%d allowed)\n", limit));
        return false;
    }
    if (set)
        addresses_.insert(address);
    else
        addresses_.erase(address);
    addressesChanged();
    return true;
}

void Breakpoints::RemoveAllBreakpoints() {
    if (!core_.user.ask("Are you sure you want to remove all breakpoints from your project?", User::Buttons::yesNo))
        return;
    for (const Ref<IPlixItem>& item : core_.project->items())
        store(*item, {});
    addresses_.clear();
    addressesWithoutLine_.clear();
    linesChanged(nullptr);
    addressesChanged();
}

void Breakpoints::ResolveBreakpoints() {
    if (!core_.database || !core_.project->isDebug()) return; // a release build never stops, and may lack their lines
    const size_t limit = core_.project->maxCodeBreakpoints();
    bool hasTooMany = false;
    addresses_ = addressesWithoutLine_;
    for (const Ref<IPlixItem>& item : core_.project->items()) {
        std::set<int> resolved;
        for (const int line : linesOf(*item)) {
            const auto code = core_.database.lineFrom(fullPathOf(*item), line);
            if (!code) continue;
            if (addresses_.size() >= limit && !addresses_.contains(code->address)) {
                hasTooMany = true;
                break;
            }
            addresses_.insert(code->address);
            resolved.insert(code->line);
        }
        store(*item, resolved);
    }
    linesChanged(nullptr);
    addressesChanged();
    if (hasTooMany)
        core_.user.tell(
            text::format("Too many breakpoints (%d allowed)\nExcessive breakpoints have been cleared", limit));
}

}
