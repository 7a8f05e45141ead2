#pragma once
// Finds the adapter behind which the device is: the only one, or the one through which it answers first.

#include "common/device/port.h"
#include "system/message_loop.h"

#include <string>

class AdapterChoice {
public:
    using Completion = std::function<void(const DeviceAdapter* chosen)>; // null: none can be used

    // Asks until the device answers, also through adapters that come meanwhile. A new choice ends an earlier one.
    void SelectAdapter(const DeviceTransport& transport, const network::MacAddress& device, Completion done);
    void stop();

private:
    struct AdapterProbe {
        DeviceAdapter adapter;
        std::unique_ptr<DevicePort> port;
    };
    using Probes = std::vector<AdapterProbe>;

    Probes openProbes();
    void ask();
    void askAgain();
    void finish(const DeviceAdapter* chosen);

    std::function<std::vector<DeviceAdapter>()> adapters_;
    network::MacAddress device_{};
    Probes probes_, earlierProbes_; // which may still get a late answer
    Completion done_;
    loop::Timer again_;
};
