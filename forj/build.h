#pragma once
// Brings a project up to date: compiles what changed, then links. The project's folder is the current one.

#include "forj/build_record.h"
#include "forj/commands.h"
#include "forj/job_queue.h"
#include "forj/up_to_date.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

ExitCode refuseEmptyProject();
// For an image that would take the place of a file that the project is made of.
ExitCode refuseOutput(const Project& project);

class Build {
public:
    Build(const BuildOptions& options, const Project& project, const CPlatformDesc& platform);
    ExitCode run();

private:
    ExitCode compileAll();
    bool recordCommands();
    bool saveRecord();
    std::optional<bool> isIncluded(const ProjectItem& item);
    bool compile(const ProjectItem& source, CJobQueue& jobs);
    void warnOfNamesakes() const;
    std::string imageParts(std::string_view libraries) const;
    ExitCode link();

    const BuildOptions& options_;
    const Project& project_;
    const Commands commands_;
    UpToDate upToDate_;
    BuildRecord record_;
    bool linkNeeded_;

    std::map<std::string, int> conditionValues_;
    std::vector<std::string> objects_;
    std::vector<std::string> linkInputs_;        // "tmp/main.kbs.obj", "-b/demo/logo.bmp"
    std::vector<std::string> pages_, resources_; // their file names
    std::vector<std::string> embedded_;          // the full paths of both
};
