#include "forj/up_to_date.h"

#include "common/tools/files.h"
#include "system/files.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"

#include <algorithm>
#include <set>

namespace {

bool isOlder(const std::optional<int64_t>& input, const std::optional<int64_t>& output) {
    return input && output && *input < *output;
}

// The project's, and those of the source and of each header, where a header may lie beside the one that includes it.
std::vector<std::string> foldersSearchedFirst(const Project& project, const ProjectItem& source,
                                              const std::vector<std::string>& includes) {
    std::vector<std::string> folders{project.folder + "/"};
    const auto add = [&](std::string_view file) {
        const std::string_view folder = path::folderOf(file);
        if (std::ranges::find(folders, folder) == folders.end()) folders.emplace_back(folder);
    };
    add(source.fullPath);
    std::ranges::for_each(includes, add);
    return folders;
}

}

UpToDate::UpToDate(const Project& project, const CPlatformDesc& platform,
                   const std::vector<std::string>& includeFolders)
    : project_(project), platform_(platform), reader_(com::create<IMofaFileInfo>(u"mofa.mofafileinfo")),
      platformHeaderTime_(files::lastWriteTime(platform.header)) {
    for (const std::string& folder : includeFolders)
        includeFolders_.push_back(path::full(folder, project.folder) + "/");
}

bool UpToDate::isObjectCurrent(const ProjectItem& source) {
    const std::optional<int64_t> time = files::lastWriteTime(source.object);
    if (!isOlder(files::lastWriteTime(source.fullPath), time) || !isOlder(platformHeaderTime_, time)) return false;
    try {
        com::check(reader_->Load(Bstr(source.object)));
        std::string origin = com::get(*reader_, &IMofaFileInfo::get_SrcFilePath);
        std::string version = com::get(*reader_, &IMofaFileInfo::get_FirmwareVer);
        bool debug = com::get(*reader_, &IMofaFileInfo::get_Flags) & MOFA_FLAG_DEBUG;
        if (!text::sameName(path::slashes(origin), source.fullPath) || debug != project_.debug || version.empty() ||
            !text::sameName(version, platform_.version))
            return false;
        const std::vector<std::string> names = includes();
        for (const std::string& name : names)
            if (!isOlder(includeTime(name), time)) return false;
        const std::vector<std::string> folders = foldersSearchedFirst(project_, source, names);
        for (const std::string& name : names)
            if (name != platform_.header && isHidden(name, folders, *time)) return false;
    } catch (const com::ComError&) {
        return false; // compiling it again mends it
    }
    newestInput_ = std::max(newestInput_, *time);
    return true;
}

bool UpToDate::isIncludedBy(const std::vector<std::string>& objects, const std::string& path) {
    if (!files::isFile(path)) return false;
    std::set<std::string> names;
    for (const std::string& object : objects)
        if (SUCCEEDED(reader_->Load(Bstr(object)))) // or the linker says what is wrong with it
            std::ranges::move(includes(), std::inserter(names, names.end()));
    return std::ranges::any_of(
        names, [&](const std::string& name) { return files::isSameFile(FindFile(name, platform_.folder), path); });
}

std::vector<std::string> UpToDate::includes() const {
    std::vector<std::string> names(size_t(com::get(*reader_, &IMofaFileInfo::get_IncNameCount)));
    for (size_t index = 0; index < names.size(); ++index)
        names[index] = com::get(*reader_, &IMofaFileInfo::get_IncName, LONG(index));
    return names;
}

std::optional<int64_t> UpToDate::includeTime(const std::string& name) {
    auto [entry, isNew] = includeTimes_.try_emplace(name);
    if (isNew) entry->second = files::lastWriteTime(FindFile(name, platform_.folder));
    return entry->second;
}

// Whether a header that is newer than the object would now be found in place of the one that the source took.
bool UpToDate::isHidden(const std::string& include, const std::vector<std::string>& folders, int64_t since) {
    // "/p/ring/limits.kbh" may have been included as "limits.kbh" or, from a header in /p/, as "ring/limits.kbh".
    std::vector<std::string_view> names{path::fileNameOf(include)};
    const auto addSeenFrom = [&](const std::string& folder) {
        if (include.starts_with(folder)) names.push_back(std::string_view(include).substr(folder.size()));
    };
    std::ranges::for_each(folders, addSeenFrom);
    std::ranges::for_each(includeFolders_, addSeenFrom);
    const auto isNewIn = [&](const std::string& folder) {
        return std::ranges::any_of(names, [&](std::string_view name) {
            const std::optional<int64_t> time = includeTime(folder + std::string(name));
            return time && *time >= since;
        });
    };
    if (std::ranges::any_of(folders, isNewIn)) return true;
    for (const std::string& folder : includeFolders_) {
        if (include.starts_with(folder)) return false; // it was found here
        if (isNewIn(folder)) return true;
    }
    return false;
}

bool UpToDate::addInput(const std::string& path) {
    const std::optional<int64_t> time = files::isFile(path) ? files::lastWriteTime(path) : std::nullopt;
    if (time) newestInput_ = std::max(newestInput_, *time);
    return time.has_value();
}

bool UpToDate::isImageCurrent(const std::string& resources) {
    if (!isOlder(newestInput_, files::lastWriteTime(project_.output)) ||
        !isOlder(newestInput_, files::lastWriteTime(project_.database)))
        return false;
    if (FAILED(reader_->Load(Bstr(project_.output)))) return false;
    bool debug = com::get(*reader_, &IMofaFileInfo::get_Flags) & MOFA_FLAG_DEBUG;
    if (debug != project_.debug ||
        !text::sameName(com::get(*reader_, &IMofaFileInfo::get_FirmwareVer), platform_.version) ||
        !text::sameName(com::get(*reader_, &IMofaFileInfo::get_ResFileList), resources))
        return false;
    // The database may be that of another project in the same folder.
    const std::string build = com::get(*reader_, &IMofaFileInfo::get_BuildId);
    return SUCCEEDED(reader_->Load(Bstr(project_.database))) &&
           com::get(*reader_, &IMofaFileInfo::get_BuildId) == build;
}
