#pragma once
// A ring of five texts that were searched for.

#include <optional>
#include <string>
#include <vector>

namespace vexa {

class SearchHistory {
public:
    enum Direction { back, forward };

    void AddToHistory(const std::string& text);
    std::optional<std::string> StepHistory(Direction direction); // none while it is empty

private:
    std::vector<std::string> texts_;
    size_t cursor_ = 0; // behind the last text until it has wrapped or stepped
};

}
