#include "simulator/panel/panel.h"

#include <algorithm>

size_t Panel::place(int x, int y) {
    return size_t(std::clamp(y, 0, height - 1)) * width + size_t(std::clamp(x, 0, width - 1));
}

void Panel::RefreshLcd() {
    std::lock_guard lock(mutex_);
    shown_ = drawn_;
    ++version_;
}

void Panel::clearLcd() {
    std::lock_guard lock(mutex_);
    std::fill(shown_.begin(), shown_.end(), Colour{});
    ++version_;
}

bool Panel::readLcd(uint32_t& version, std::vector<Colour>& picture) const {
    std::lock_guard lock(mutex_);
    if (version == version_) return false;
    version = version_;
    picture = shown_;
    return true;
}

void Panel::SetKeypadLabel(unsigned key, std::string_view text) {
    std::lock_guard lock(mutex_);
    if (key < keys) labels_[key] = text;
}

void Panel::resetKeypadLabels() {
    std::lock_guard lock(mutex_);
    for (unsigned key = 0; key < keys; ++key)
        labels_[key] = std::to_string(key);
}

std::array<std::string, Panel::keys> Panel::keypadLabels() const {
    std::lock_guard lock(mutex_);
    return labels_;
}
