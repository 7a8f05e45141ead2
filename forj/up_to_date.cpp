#include "forj/up_to_date.h"

#include "common/tools/files.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/host.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"

#include <algorithm>
#include <functional>
#include <set>

namespace {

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

class UpToDate::Summary {
public:
    void add(int64_t number) {
        for (int shift = 0; shift < 64; shift += 8)
            sum_ = (sum_ ^ uint8_t(number >> shift)) * 0x100000001b3;
    }
    void add(std::string_view text) { add(int64_t(std::hash<std::string_view>()(text))); }
    std::string text() const { return text::format("%llx", static_cast<unsigned long long>(sum_)); }

private:
    uint64_t sum_ = 0xcbf29ce484222325;
};

UpToDate::UpToDate(const Project& project, const CPlatformDesc& platform,
                   const std::vector<std::string>& includeFolders, const std::vector<std::string>& tools,
                   BuildRecord& record)
    : project_(project), platform_(platform), record_(record),
      reader_(com::create<IMofaFileInfo>(u"mofa.mofafileinfo")), start_(Host::current().time()) {
    for (const std::string& folder : includeFolders)
        includeFolders_.push_back(path::join(files::resolve(path::full(folder)), ""));
    for (const std::string& tool : tools)
        if (files::isFile(tool))
            tools_ += text::format("%d %d ", files::lastWriteTime(tool).value_or(0), files::size(tool));
}

std::optional<std::string> UpToDate::inputs(const ProjectItem& source) {
    const std::optional<int64_t> time = files::lastWriteTime(source.object);
    if (!time) return {};
    objectTimes_[source.object] = *time;
    try {
        com::check(reader_->Load(Bstr(source.object)));
        const std::string origin = com::get(*reader_, &IMofaFileInfo::get_SrcFilePath);
        if (!text::sameName(path::slashes(origin), source.fullPath)) return {};

        Summary summary;
        summary.add(tools_);
        summary.add(*time);
        const std::vector<std::string> names = includes();
        if (!add(judged(source.fullPath), summary) || !add(state(platform_.header), summary)) return {};
        for (const std::string& name : names)
            if (!add(state(name), summary)) return {};
        const std::vector<std::string> folders = foldersSearchedFirst(project_, source, names);
        for (const std::string& name : names)
            if (name != platform_.header && !addHiding(name, folders, summary)) return {};
        return summary.text();
    } catch (const com::ComError&) {
        return {}; // compiling it again mends it
    }
}

std::string UpToDate::inputs(const std::vector<std::string>& objects, const std::vector<std::string>& embedded) {
    Summary summary;
    for (const std::string& file : objects)
        summary.add(objectTimes_[file]);
    for (const std::string& file : embedded)
        add(state(file), summary);
    return summary.text();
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

// Memory sticks and some network drives know only whole seconds, and of those only every other one. What is written
// from now on may get the same time.
bool UpToDate::mayComeAgain(int64_t time) const { return time % 1'000'000'000 == 0 && time + 2'000'000'000 >= start_; }

UpToDate::FileState UpToDate::judged(const std::string& path) const {
    const std::optional<files::Times> times = files::times(path);
    const auto isOfThisBuild = [&](int64_t time) {
        return (time >= start_ || mayComeAgain(time)) && time <= Host::current().time();
    };
    const bool isNew = times && (isOfThisBuild(times->written) || isOfThisBuild(times->changed));
    return {path, times, !compilersHaveRun_ || !isNew};
}

const UpToDate::FileState& UpToDate::state(const std::string& name) {
    const auto [entry, isNew] = states_.try_emplace(name);
    if (!isNew) return entry->second;
    const std::string path = FindFile(name, path::isAbsolute(name) ? std::string() : platform_.folder);
    if (!path.empty()) entry->second = judged(path);
    return entry->second;
}

// Empty when it can't be read, or changes in this moment. Other permissions, a link from elsewhere or a copy of the
// whole project change only the time of the last change.
std::string_view UpToDate::contentOf(const FileState& file) {
    const auto textOf = [this](const files::Times& times) {
        const std::string onlyNow = mayComeAgain(times.changed) ? std::to_string(start_) + ' ' : "";
        return onlyNow + std::to_string(times.written) + ' ' + std::to_string(times.changed) + ' ' +
               std::to_string(times.number) + ' ';
    };
    const std::string times = textOf(*file.times);
    if (const std::string_view known = record_.making(file.path); known.starts_with(times))
        return known.substr(times.size());
    try {
        const size_t content = std::hash<std::string>()(files::readText(file.path));
        const std::optional<files::Times> now = files::times(file.path);
        if (!now || textOf(*now) != times) return {};
        record_.set(file.path, times + std::to_string(content));
        hasRead_ = true;
        return record_.making(file.path).substr(times.size());
    } catch (const errors::SystemError&) {
        return {};
    }
}

// False when nobody knows what a compiler has read.
bool UpToDate::add(const FileState& file, Summary& summary) {
    if (!file.times) return false;
    const std::string_view content = contentOf(file);
    summary.add(file.times->written);
    summary.add(content);
    return file.isSure && !content.empty();
}

// Adds which files there are that would be found in place of the header that the source took. False when one of them
// may have come too late for the compiler.
bool UpToDate::addHiding(const std::string& include, const std::vector<std::string>& folders, Summary& summary) {
    // "/p/ring/limits.kbh" may have been included as "limits.kbh" or, from a header in /p/, as "ring/limits.kbh".
    std::vector<std::string_view> names{path::fileNameOf(include)};
    const auto addSeenFrom = [&](const std::string& folder) {
        if (include.starts_with(folder)) names.push_back(std::string_view(include).substr(folder.size()));
    };
    std::ranges::for_each(folders, addSeenFrom);
    std::ranges::for_each(includeFolders_, addSeenFrom);
    const auto addThoseIn = [&](const std::string& folder) {
        return std::ranges::all_of(names, [&](std::string_view name) {
            const FileState& file = state(folder + std::string(name));
            summary.add(file.times.has_value());
            return file.isSure;
        });
    };
    // It was found in the last folder that it lies in, or before.
    const auto found = std::find_if(includeFolders_.rbegin(), includeFolders_.rend(),
                                    [&](const std::string& folder) { return include.starts_with(folder); });
    const auto end = found == includeFolders_.rend() ? includeFolders_.end() : std::prev(found.base());
    return std::ranges::all_of(folders, addThoseIn) && std::all_of(includeFolders_.begin(), end, addThoseIn);
}
