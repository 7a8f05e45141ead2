#pragma once
// Finds the adapter behind which the device is: the only one, or the one through which it answers first.

#include "common/device/port.h"
#include "system/message_loop.h"

#include <string>

class AdapterChoice {
public:
    using Completion = std::function<void(const DeviceAdapter* chosen)>; // null: none can be used

    // Asks until the device answers. A new choice ends an earlier one.
    void SelectAdapter(std::vector<DeviceAdapter> adapters, const network::MacAddress& device, Completion done);
    void stop();

private:
    struct AdapterProbe {
        DeviceAdapter adapter;
        std::unique_ptr<DevicePort> port;
    };

    void ask(const network::MacAddress& device);
    void finish(const DeviceAdapter* chosen);

    std::vector<AdapterProbe> probes_;
    Completion done_;
    loop::Timer again_;
};
