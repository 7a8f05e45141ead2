#pragma once
// What the files of a build are made of, in short: a text that differs as soon as making them anew would take in
// anything else. Dates are only compared with those that were seen before, for a file may come with an old one, or with
// that of the file whose place it takes. So the content counts too; it is only read when something was done to the
// file.

#include "common/platforms/description.h"
#include "forj/build_record.h"
#include "forj/project.h"

#include "interfaces/mofa.h"
#include "system/files.h"

#include <map>
#include <optional>

class UpToDate {
public:
    // `includeFolders`: in the order of the search. The record remembers the contents.
    UpToDate(const Project& project, const CPlatformDesc& platform, const std::vector<std::string>& includeFolders,
             const std::vector<std::string>& tools, BuildRecord& record);

    // Of an object: its source and headers, the tools, and the object itself. None when it isn't there, isn't made of
    // this source, or when that can't be told.
    std::optional<std::string> inputs(const ProjectItem& source);
    // A file that is asked for the first time from now on may have changed behind a compiler that had already read it.
    void compilersHaveRun() { compilersHaveRun_ = true; }

    // Of an image. The resources and libraries are asked for once in a build, before the linker reads them.
    std::string inputs(const std::vector<std::string>& objects, const std::vector<std::string>& embedded);

    // Whether the record has learned a file's content.
    bool hasRead() const { return hasRead_; }

    // Whether the source of one of the objects takes the file in.
    bool isIncludedBy(const std::vector<std::string>& objects, const std::string& path);

private:
    class Summary;
    struct FileState {
        std::string path;
        std::optional<files::Times> times;
        bool isSure = true;
    };
    std::vector<std::string> includes() const; // of the object that was loaded last
    bool mayComeAgain(int64_t time) const;
    FileState judged(const std::string& path) const;
    const FileState& state(const std::string& name);
    std::string_view contentOf(const FileState& file);
    bool add(const FileState& file, Summary& summary);
    bool addHiding(const std::string& include, const std::vector<std::string>& folders, Summary& summary);

    const Project& project_;
    const CPlatformDesc& platform_;
    std::vector<std::string> includeFolders_; // with their last separators
    BuildRecord& record_;
    const Ref<IMofaFileInfo> reader_;
    std::map<std::string, FileState> states_; // by name: most sources share their headers
    std::map<std::string, int64_t> objectTimes_;
    const int64_t start_;
    std::string tools_; // their dates and sizes when the build began
    bool compilersHaveRun_ = false, hasRead_ = false;
};
