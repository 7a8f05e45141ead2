#include "simulator/device.h"

#include "simulator/services.h"

namespace {

void run(const Hooks::Hook& hook) {
    for (auto& step : hook)
        step();
}

}

Device::Device(DeviceHost& host) : host(host) { registerServices(*this); }

Device::~Device() = default;

bool Device::PostEvent(uint8_t code, std::initializer_list<uint8_t> parameters) {
    return events_.post(code, parameters);
}

bool Device::PostMessage(MessageKind kind, uint8_t object) {
    bool posted = messages_.post(kind + object);
    wakeMainLoop();
    return posted;
}

void Device::holdMainLoop(const std::function<void()>& change) {
    std::lock_guard lock(passing_);
    run(hooks.hold);
    change();
    run(hooks.resume);
}

void Device::tick() {
    milliseconds += 10;
    run(hooks.tick);
}

bool Device::pass() {
    std::lock_guard lock(passing_);
    run(hooks.pass);
    uint8_t message = messages_.take();
    if (message && hooks.message) hooks.message(MessageKind(message & 0xF0), message & 0x0F);
    return message;
}
