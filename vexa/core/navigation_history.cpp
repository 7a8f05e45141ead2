#include "vexa/core/navigation_history.h"

#include "vexa/core/scope_exit.h"

#include <algorithm>
#include <cstdlib>

namespace vexa {

static bool isSameLine(const CNavigationHistory::Place& one, const CNavigationHistory::Place& other) {
    return one.path == other.path && one.line == other.line;
}

void CNavigationHistory::Add(Place place) {
    constexpr size_t mostPlaces = 20;
    if (isNavigating_) return;
    if (places_.empty()) return places_.push_back(std::move(place));
    if (CanGoForward() && isSameLine(places_[current_ + 1], place)) ++current_;
    if (isSameLine(places_[current_], place)) return void(places_[current_] = std::move(place));

    places_.insert(places_.begin() + std::ptrdiff_t(++current_), std::move(place));
    if (places_.size() <= mostPlaces) return;
    if (places_.size() - 1 - current_ >= mostPlaces / 2) return places_.pop_back();
    places_.erase(places_.begin());
    --current_;
}

void CNavigationHistory::Follow(Place place, int visibleLines) {
    if (isNavigating_) return;
    const bool isNear = !places_.empty() && places_[current_].path == place.path &&
                        std::abs(places_[current_].line - place.line) <= visibleLines;
    if (isNear)
        places_[current_] = std::move(place);
    else
        Add(std::move(place));
}

void CNavigationHistory::TextChanged(const std::string& path, int position, int growth) {
    for (Place& place : places_)
        if (place.path == path && place.position > position)
            place.position = std::max(position, place.position + growth);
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
