#include "common/device/adapter_choice.h"

#include "common/protocol/messages.h"

#include <utility>

using namespace std::chrono_literals;

void AdapterChoice::SelectAdapter(const DeviceTransport& transport, const network::MacAddress& device,
                                  Completion done) {
    stop();
    adapters_ = transport.adapters;
    device_ = device;
    done_ = std::move(done);
    probes_ = openProbes();
    if (probes_.size() > 1 || (transport.needsAnswer && !probes_.empty())) return ask();
    DeviceAdapter only = probes_.empty() ? DeviceAdapter() : probes_[0].adapter;
    finish(only ? &only : nullptr);
}

AdapterChoice::Probes AdapterChoice::openProbes() {
    Probes probes;
    for (const DeviceAdapter& adapter : adapters_()) {
        auto port = adapter([this, adapter](std::string_view datagram) {
            auto reply = protocol::parseReply(datagram);
            if (reply && reply->address == device_) finish(&adapter);
        });
        if (port) probes.push_back({adapter, std::move(port)});
    }
    return probes;
}

void AdapterChoice::ask() {
    for (const AdapterProbe& probe : probes_)
        probe.port->send("_" + protocol::addressText(device_) + "X", device_);
    again_.startOnce(1000ms, [this] { askAgain(); });
}

void AdapterChoice::askAgain() {
    try {
        Probes probes = openProbes();
        earlierProbes_ = std::exchange(probes_, std::move(probes));
    } catch (const errors::SystemError&) { // the system can't tell its adapters now
    }
    ask();
}

void AdapterChoice::stop() {
    again_.stop();
    probes_.clear();
    earlierProbes_.clear();
    done_ = nullptr;
}

void AdapterChoice::finish(const DeviceAdapter* chosen) {
    Completion done = std::move(done_);
    stop();
    done(chosen);
}
