#pragma once
// The places that Go Back and Go Forward lead to: those from which one has jumped. The last of them, where one is now,
// moves along with the caret.

#include <functional>
#include <string>
#include <vector>

namespace vexa {

class CNavigationHistory {
public:
    struct Place {
        std::string path;
        int position, line;
    };
    // `show` goes to a place; one that it can't show is forgotten.
    explicit CNavigationHistory(std::function<bool(const Place&)> show) : show_(std::move(show)) {}

    void Add(Place place); // one has jumped there
    // The caret has moved there: a jump only if it went to another file, or further than one sees.
    void Follow(Place place, int visibleLines);
    void TextChanged(const std::string& path, int position, int growth);
    bool CanGoBack() const { return current_ > 0; }
    bool isElsewhere(const std::string& path) const { return !places_.empty() && places_[current_].path != path; }
    bool CanGoForward() const { return current_ + 1 < places_.size(); }
    void GoBack();
    void GoForward();
    void Clear();

private:
    bool showOrForget(size_t index);

    std::function<bool(const Place&)> show_;
    std::vector<Place> places_; // the oldest first
    size_t current_ = 0;
    bool isNavigating_ = false;
};

}
