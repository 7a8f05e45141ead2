#include "common/protocol/simulator.h"

#include "system/errors.h"

#include <algorithm>

namespace simulator {

std::vector<network::Adapter> knownAdapters() {
    try {
        return network::adapters();
    } catch (const errors::SystemError&) {
        return {};
    }
}

network::MacAddress deviceAddress(const std::vector<network::Adapter>& adapters) {
    constexpr network::MacAddress none{}, withoutAdapter{0, 1, 2, 3, 4, 200};
    const auto first = std::ranges::find_if(adapters, [&](const network::Adapter& adapter) {
        return !adapter.loopback && adapter.mac != none && adapter.name != hostEnd && adapter.name != deviceEnd;
    });
    return first == adapters.end() ? withoutAdapter : first->permanentMac;
}

}
