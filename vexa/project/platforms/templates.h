#pragma once
// What a new project starts from: "templates/NAME/src" in a platform's folder, with a description and an icon beside
// it.

#include "common/platforms/description.h"
#include "system/text.h"
#include "vexa/core/user.h"

#include <map>

namespace vexa {

struct ProjectTemplate {
    std::string name, description;
    std::string projectFile;
    std::string icon; // empty when it has none
};
std::vector<ProjectTemplate> listTemplates(const CPlatformDesc& platform);

struct NewProject {
    ProjectTemplate source;
    std::string location; // a full path; the project gets a folder of its name in there
    std::string name, platform, librarySet, transport;
    std::map<std::string, std::string, text::NameOrder> addresses = {}; // by transport

    std::string folder() const;
    std::string projectFile() const { return folder() + name + ".kpr"; }
};

bool isProjectName(std::string_view name);

// Asks before it replaces a file, and tells of a failure, after which the folder is as it was.
enum class Creation { done, declined, failed };
Creation createProject(const NewProject& project, User& user);

}
