#include "vexa/core/navigation_history.h"

#include "vexa/core/scope_exit.h"

#include <cstdlib>

namespace vexa {

void CNavigationHistory::Add(Place place) {
    constexpr size_t mostPlaces = 20;
    constexpr int nearby = 10; // lines
    if (isNavigating_) return;
    if (places_.empty()) return places_.push_back(std::move(place));
    if (places_[current_].path == place.path && std::abs(places_[current_].line - place.line) < nearby) return;
    if (CanGoForward() && places_[current_ + 1].path == place.path && places_[current_ + 1].line == place.line)
        return GoForward();

    places_.insert(places_.begin() + std::ptrdiff_t(++current_), std::move(place));
    if (places_.size() <= mostPlaces) return;
    if (places_.size() - 1 - current_ >= mostPlaces / 2) return places_.pop_back();
    places_.erase(places_.begin());
    --current_;
}

void CNavigationHistory::GoBack() {
    while (CanGoBack())
        if (showOrForget(--current_)) return;
}

void CNavigationHistory::GoForward() {
    while (CanGoForward())
        if (showOrForget(current_ + 1)) return void(++current_);
}

bool CNavigationHistory::showOrForget(size_t index) {
    isNavigating_ = true;
    const ScopeExit done([&] { isNavigating_ = false; });
    if (show_(places_[index])) return true;
    places_.erase(places_.begin() + std::ptrdiff_t(index));
    return false;
}

void CNavigationHistory::Clear() {
    places_.clear();
    current_ = 0;
}

}
