#include "simulator/host/adapters.h"

#include "system/errors.h"

#include <algorithm>

std::vector<network::Adapter> knownAdapters() {
    try {
        return network::adapters();
    } catch (const errors::SystemError&) {
        return {};
    }
}

network::MacAddress firstAdapterAddress() {
    auto adapters = knownAdapters();
    auto first = std::ranges::find_if(
        adapters, [](auto& adapter) { return !adapter.loopback && adapter.mac != network::MacAddress{}; });
    return first == adapters.end() ? network::MacAddress{} : first->mac;
}
