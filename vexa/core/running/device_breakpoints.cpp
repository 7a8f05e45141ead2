#include "vexa/core/running/device_breakpoints.h"

#include "common/model/lists.h"
#include "vexa/core/core.h"
#include "vexa/core/running/line_copies.h"

#include <algorithm>
#include <map>
#include <ranges>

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

void DeviceBreakpoints::noteStop(uint32_t address, int callDepth) {
    if (!core_.database) return;
    const std::set<uint32_t> events = eventsAround(address);
    if (events.size() != 1) return; // any of them may have called what they share
    const uint32_t event = *events.begin();
    if (!recentEvents_.empty() && recentEvents_.front() == event) return;
    std::erase(recentEvents_, event);
    recentEvents_.insert(recentEvents_.begin(), event);
    mayOneWait_ = callDepth > 0;
}

std::vector<uint32_t> DeviceBreakpoints::choose(std::optional<uint32_t> cursor) {
    stops_ = core_.breakpoints.addresses();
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
    Addresses result, common;
    std::map<uint32_t, Addresses> ofEvents; // the copies that only one page or event has
    for (const uint32_t address : stops_) {
        const std::set<uint32_t> events = eventsAround(address);
        const bool isAlone = copiesOf(core_.database, address).size() == 1;
        (isAlone ? result : events.size() != 1 ? common : ofEvents[*events.begin()]).push_back(address);
    }
    result.insert(result.end(), common.begin(), common.end());
    hasRoomForAll_ = hasRoomForAll_ && result.size() <= room;
    result.resize(std::min(result.size(), room));

    Addresses order = recentEvents_;
    std::erase_if(order, [&](uint32_t event) { return !ofEvents.contains(event); });
    for (const auto& [event, own] : ofEvents)
        if (std::ranges::find(order, event) == order.end()) order.push_back(event);
    const auto underWay = recentEvents_ | std::views::take(mayOneWait_ ? 2 : 1);
    size_t waiting = order.size(); // each of them needs a gate at least
    for (const uint32_t event : order) {
        --waiting;
        const Addresses& own = ofEvents[event];
        const size_t left = room - result.size();
        const bool isUnderWay = std::ranges::find(underWay, event) != underWay.end();
        if (own.size() + (isUnderWay || own.size() == 1 ? 0 : waiting) <= left) {
            result.insert(result.end(), own.begin(), own.end());
        } else if (left == 0) {
            hasRoomForAll_ = false;
        } else if (std::ranges::find(result, event) == result.end()) {
            result.push_back(event);
            gates_.insert(event);
        }
    }
    return result;
}

}
