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

}

UpToDate::UpToDate(const Project& project, const CPlatformDesc& platform)
    : project_(project), platform_(platform), reader_(com::create<IMofaFileInfo>(u"mofa.mofafileinfo")),
      platformHeaderTime_(files::lastWriteTime(platform.header)) {}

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
        for (const std::string& name : includes())
            if (!isOlder(includeTime(name), time)) return false;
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
    return debug == project_.debug &&
           text::sameName(com::get(*reader_, &IMofaFileInfo::get_FirmwareVer), platform_.version) &&
           text::sameName(com::get(*reader_, &IMofaFileInfo::get_ResFileList), resources);
}
