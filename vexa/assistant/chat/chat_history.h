#pragma once
// The last twenty lines that were sent to the assistant, the newest first.

#include <optional>
#include <string>
#include <vector>

namespace vexa {

class ChatHistory {
public:
    void Add(const std::string& line);
    std::optional<std::string> Older(); // none at the oldest
    std::optional<std::string> Newer(); // none behind the newest
    void Load();
    void Save() const;

private:
    std::vector<std::string> lines_;
    int cursor_ = -1;
};

}
