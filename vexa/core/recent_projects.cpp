#include "vexa/core/recent_projects.h"

#include "vexa/core/settings_helper.h"

namespace vexa {

namespace {

constexpr size_t count = 4;

settings::Key key() { return settingsKey("Recent File List"); }
std::string nameOf(size_t index) { return "File" + std::to_string(index + 1); }

void change(const std::string& path, bool putFirst) {
    storeSettings([&] {
        std::vector<std::string> paths = recentProjects();
        std::erase(paths, path);
        if (putFirst) paths.insert(paths.begin(), path);
        for (size_t index = 0; index < count; ++index) {
            if (index < paths.size())
                key().set(nameOf(index), paths[index]);
            else
                key().removeValue(nameOf(index));
        }
    });
}

}

std::vector<std::string> recentProjects() {
    std::vector<std::string> paths;
    for (size_t index = 0; index < count; ++index)
        if (auto path = key().text(nameOf(index)); path && !path->empty()) paths.push_back(std::move(*path));
    return paths;
}

void addRecentProject(const std::string& path) { change(path, true); }
void removeRecentProject(const std::string& path) { change(path, false); }

}
