#include "common/device/adapter_choice.h"

#include "common/protocol/messages.h"

#include <utility>

using namespace std::chrono_literals;

void AdapterChoice::SelectAdapter(std::vector<DeviceAdapter> adapters, const network::MacAddress& device,
                                  Completion done) {
    stop();
    done_ = std::move(done);
    for (const DeviceAdapter& adapter : adapters) {
        auto port = adapter([this, adapter, device](std::string_view datagram) {
            auto reply = protocol::parseReply(datagram);
            if (reply && reply->address == device) finish(&adapter);
        });
        if (port) probes_.push_back({adapter, std::move(port)});
    }
    if (probes_.size() > 1) return ask(device);
    DeviceAdapter only = probes_.empty() ? DeviceAdapter() : probes_[0].adapter;
    finish(only ? &only : nullptr);
}

void AdapterChoice::ask(const network::MacAddress& device) {
    for (const AdapterProbe& probe : probes_)
        probe.port->send("_" + protocol::addressText(device) + "X", device);
    again_.startOnce(1000ms, [this, device] { ask(device); });
}

void AdapterChoice::stop() {
    again_.stop();
    probes_.clear();
    done_ = nullptr;
}

void AdapterChoice::finish(const DeviceAdapter* chosen) {
    Completion done = std::move(done_);
    stop();
    done(chosen);
}
