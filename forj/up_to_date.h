#pragma once
// Whether the files of the last build still fit their sources.

#include "common/platforms/description.h"
#include "forj/project.h"

#include "interfaces/mofa.h"

#include <map>
#include <optional>

class UpToDate {
public:
    // `includeFolders`: in the order of the search
    UpToDate(const Project& project, const CPlatformDesc& platform, const std::vector<std::string>& includeFolders);

    bool isObjectCurrent(const ProjectItem& source);
    // False when the file can't be opened.
    bool addInput(const std::string& path);
    // `resources`: the names of the files that the image should contain, separated by ";". Asked after all inputs.
    bool isImageCurrent(const std::string& resources);
    // Whether the source of one of the objects takes the file in.
    bool isIncludedBy(const std::vector<std::string>& objects, const std::string& path);

    int64_t newestInput() const { return newestInput_; }

private:
    std::vector<std::string> includes() const; // of the object that was loaded last
    std::optional<int64_t> includeTime(const std::string& name);
    bool isHidden(const std::string& include, const std::vector<std::string>& folders, int64_t since);

    const Project& project_;
    const CPlatformDesc& platform_;
    std::vector<std::string> includeFolders_; // with their last separators
    const Ref<IMofaFileInfo> reader_;
    const std::optional<int64_t> platformHeaderTime_;
    std::map<std::string, std::optional<int64_t>> includeTimes_; // by name: most sources share their headers
    int64_t newestInput_ = 0;
};
