#pragma once
// The four projects that were opened last, the newest first. All IDEs of the user share them.

#include <string>
#include <vector>

namespace vexa {

std::vector<std::string> recentProjects();
void addRecentProject(const std::string& path);
void removeRecentProject(const std::string& path);

}
