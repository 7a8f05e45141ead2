#include "simulator/device/events.h"

#include <utility>

bool EventRing::post(uint8_t code, std::span<const uint8_t> parameters) {
    std::lock_guard lock(mutex_);
    if (used_ + 1 + parameters.size() > slots_.size()) return false;
    slots_[write_++] = uint8_t(parameters.size() << 5 | code);
    for (uint8_t parameter : parameters)
        slots_[write_++] = parameter;
    used_ += 1 + parameters.size();
    return true;
}

std::optional<Event> EventRing::take() {
    std::lock_guard lock(mutex_);
    if (!used_) return std::nullopt;
    uint8_t first = slots_[read_++];
    Event event{.code = uint8_t(first & 31), .count = uint8_t(first >> 5)};
    for (uint8_t i = 0; i < event.count; ++i)
        event.parameters[i] = slots_[read_++];
    used_ -= 1u + event.count;
    return event;
}

bool EventRing::empty() const {
    std::lock_guard lock(mutex_);
    return !used_;
}

void EventRing::clear() {
    std::lock_guard lock(mutex_);
    read_ = write_ = 0;
    used_ = 0;
}

bool MessageQueue::post(uint8_t message) {
    std::lock_guard lock(mutex_);
    if (slots_[write_]) return false;
    slots_[write_++] = message;
    return true;
}

uint8_t MessageQueue::take() {
    std::lock_guard lock(mutex_);
    uint8_t message = std::exchange(slots_[read_], uint8_t(0));
    if (message) ++read_;
    return message;
}
