#pragma once
// Brings a project up to date: compiles what changed, then links. The project's folder is the current one.

#include "forj/build_record.h"
#include "forj/commands.h"
#include "forj/job_queue.h"
#include "forj/up_to_date.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

ExitCode refuseEmptyProject();
// For an image that would take the place of another file.
ExitCode refuseOutput(const Project& project, std::string_view reason = {});
constexpr std::string_view isPartOfProject = ": it belongs to the project";

class Build {
public:
    Build(const BuildOptions& options, const Project& project, const CPlatformDesc& platform);
    ExitCode run();

private:
    bool ownsTemporaryFiles() const;
    ExitCode compileAll();
    std::optional<bool> isIncluded(const ProjectItem& item);
    bool isCurrent(const ProjectItem& source);
    bool compile(const ProjectItem& source, CJobQueue& jobs);
    ExitCode finish(CJobQueue& jobs);
    bool saveRecord();
    void rememberContents() const;
    void warnOfServedFiles(const std::vector<int>& pageSizes) const;
    std::string imageParts(std::string_view libraries);
    bool isLinked();
    std::optional<std::string> lastLink() const;
    ExitCode link();

    const BuildOptions& options_;
    const Project& project_;
    const Commands commands_;
    BuildRecord record_;
    UpToDate upToDate_;
    bool linkNeeded_;

    std::map<std::string, int> conditionValues_;
    std::vector<const ProjectItem*> sources_;
    std::set<const ProjectItem*> compiled_; // by this build
    std::vector<std::string> objects_;      // of all sources
    std::vector<std::string> linkInputs_;   // "tmp/main.kbs.obj", "-b/demo/logo.bmp"
    std::vector<std::string> resources_;    // their full paths
    std::vector<std::string> embedded_;     // the same, and those of pages
};
