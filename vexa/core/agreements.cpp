#include "vexa/core/agreements.h"

#include "common/protocol/messages.h"
#include "common/protocol/simulator.h"
#include "vexa/core/running/target_device.h"
#include "vexa/core/settings_helper.h"

#include <algorithm>

namespace vexa {

bool Agreements::contains(std::string_view subject) const {
    const settings::Key key = settingsKey(section_);
    return std::ranges::any_of(key.values(), [&](const std::string& name) { return key.text(name) == subject; });
}

// Their names are numbers, for names don't regard case, as folders do.
void Agreements::add(std::string_view subject) const {
    if (contains(subject)) return;
    storeSettings([&] {
        settings::Key key = settingsKey(section_);
        int number = 1;
        while (key.text(std::to_string(number)))
            ++number;
        key.set(std::to_string(number), subject);
    });
}

static const Agreements chosenTargets("ChosenTargets");

// A device's address may have leading zeros, and a password before it.
static std::string placeOf(std::string_view address) {
    const std::string_view place = placeIn(address);
    const auto device = protocol::parseMacAddress(place);
    return device ? protocol::macText(*device) : std::string(place);
}

static bool isOfSimulator(std::string_view place) { return place == protocol::macText(simulator::deviceAddress()); }

bool isChosenTarget(std::string_view address) {
    const std::string place = placeOf(address);
    return chosenTargets.contains(place) || isOfSimulator(place);
}

void addChosenTarget(std::string_view address) {
    if (!placeIn(address).empty() && !isChosenTarget(address)) chosenTargets.add(placeOf(address));
}

bool isAnotherUsersDevice(std::string_view address) {
    return isOfSimulator(placeOf(address)) && simulator::isAnotherUsers();
}

}
