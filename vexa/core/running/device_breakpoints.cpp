#include "vexa/core/running/device_breakpoints.h"

#include "common/model/lists.h"
#include "vexa/core/core.h"
#include "vexa/core/running/line_copies.h"

#include <algorithm>
#include <map>

namespace vexa {

void DeviceBreakpoints::forget() {
    stops_.clear();
    gates_.clear();
    recentEvents_.clear();
    hasRoomForAll_ = true;
}

// The pages and event handlers that lead there.
std::set<uint32_t> DeviceBreakpoints::eventsAround(uint32_t address) const {
    std::set<uint32_t> events;
    std::set<IKvFunction*> seen;
    std::vector<Ref<IKvFunction>> way{functionAt(core_.database, address)};
    while (!way.empty()) {
        const Ref<IKvFunction> function = std::move(way.back());
        way.pop_back();
        if (!function || !seen.insert(function.get()).second) continue;
        const auto callers = itemsOf(com::get(*function, &IKvFunction::get_CallerList));
        way.insert(way.end(), callers.begin(), callers.end());
        if (callers.empty())
            events.insert(
                uint32_t(com::get(*com::get(*function, &IKvFunction::get_Address), &IKvAddress::get_Address)));
    }
    return events;
}

void DeviceBreakpoints::noteStop(uint32_t address) {
    if (!core_.database) return;
    const std::set<uint32_t> events = eventsAround(address);
    if (events.size() != 1) return; // any of them may have called what they share
    std::erase(recentEvents_, *events.begin());
    recentEvents_.insert(recentEvents_.begin(), *events.begin());
}

std::vector<uint32_t> DeviceBreakpoints::choose(std::optional<uint32_t> cursor) {
    stops_ = core_.breakpoints.addresses();
    gates_.clear();
    hasRoomForAll_ = true;
    if (!core_.database || !core_.project) return {stops_.begin(), stops_.end()};
    std::set<uint32_t> chosen = stops_;
    if (cursor) chosen.insert(*cursor);
    for (const uint32_t address : chosen)
        for (const LineCopy& copy : copiesOf(core_.database, address))
            if (copy.address != cursor) stops_.insert(copy.address); // the command to run there names that one
    const size_t room = core_.project->maxCodeBreakpoints();
    return stops_.size() <= room ? Addresses(stops_.begin(), stops_.end()) : chooseWithin(room);
}

DeviceBreakpoints::Addresses DeviceBreakpoints::chooseWithin(size_t room) {
    Addresses result;
    std::map<uint32_t, Addresses> ofEvents;
    for (const uint32_t address : stops_) {
        const std::set<uint32_t> events = eventsAround(address);
        const bool isAlone = copiesOf(core_.database, address).size() == 1;
        if (isAlone || events.size() != 1)
            result.insert(isAlone ? result.begin() : result.end(), address);
        else
            ofEvents[*events.begin()].push_back(address);
    }
    hasRoomForAll_ = result.size() <= room;
    result.resize(std::min(result.size(), room));

    Addresses order = recentEvents_;
    for (const auto& [event, addresses] : ofEvents)
        if (std::ranges::find(order, event) == order.end()) order.push_back(event);
    std::erase_if(order, [&](uint32_t event) { return !ofEvents.contains(event); });
    for (size_t i = 0; i < order.size(); ++i) {
        const Addresses& own = ofEvents[order[i]];
        const size_t left = room - result.size(), others = order.size() - i - 1;
        const bool isCurrent = i == 0 && !recentEvents_.empty();
        if (own.size() == 1 ? left > 0 : own.size() + (isCurrent ? 0 : others) <= left) {
            result.insert(result.end(), own.begin(), own.end());
        } else if (std::ranges::find(result, order[i]) != result.end()) {
            continue; // the user's own breakpoint stands there
        } else if (left > 0) {
            result.push_back(order[i]);
            gates_.insert(order[i]);
        } else {
            hasRoomForAll_ = false;
        }
    }
    return result;
}

}
