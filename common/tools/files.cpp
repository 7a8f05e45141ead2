#include "common/tools/files.h"

#include "common/tools/tool_error.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>
#include <array>
#include <optional>
#include <stdexcept>

std::string FindFile(std::string_view name, std::string_view directory) {
    std::string found = files::find(name);
    if (found.empty() && !directory.empty()) found = files::find(path::join(directory, name));
    return path::full(found);
}

std::string FindFileInDirs(std::string_view name, std::string_view first, const std::vector<std::string>& directories) {
    std::string found = FindFile(name, first);
    for (auto directory = directories.begin(); found.empty() && directory != directories.end(); ++directory)
        found = FindFile(name, *directory);
    return found;
}

bool isImagePlace(std::string_view path, std::string_view projectFolder) {
    try {
        const std::string place = files::target(path), folder = path::join(files::target(projectFolder), "");
        const bool isInProject = place.starts_with(folder);
        const bool isHidden = place.find("/.", folder.size() - 1) != place.npos; // as version control's hooks are
        if (isInProject && !isHidden) return true;
        const auto isCalled = [&](const char* extension) {
            return text::sameName(path::extensionOf(place), extension);
        };
        if (isInProject && isCalled(".kpc")) return true;
        if ((isCalled(".kpc") || isCalled(".bin")) && !files::exists(place)) return true;
        std::array<uint8_t, sizeof MOFA_SIGNATURE_BIN> start{};
        files::Input(place).read(0, start);
        return ByteReader(start).read<DWORD>() == MOFA_SIGNATURE_BIN;
    } catch (const errors::SystemError&) {
        return false;
    }
}

namespace {

class TreeLister {
public:
    TreeLister(std::string root, const std::function<bool(const std::string& name)>& isWanted)
        : root_(std::move(root)), isWanted_(isWanted) {}

    std::vector<std::string> entries;

    void list(const std::string& folder) {
        constexpr size_t mostEntries = 20'000, deepest = 32;
        constexpr uint64_t mostBytes = 1 << 30;
        open_.push_back(root_ + folder);
        for (const std::string& name : files::list(open_.back())) {
            const std::string entry = folder + name;
            const bool isFolder = name.ends_with('/');
            const bool isMark = name.starts_with(".#"); // of Emacs, for what it edits: a link to nowhere
            if (isMark || (isWanted_ && !isWanted_(name)) || (isFolder && isOpen(root_ + entry))) continue;
            if (!isFolder && files::exists(root_ + entry)) bytes_ += files::size(root_ + entry);
            if (entries.size() == mostEntries || open_.size() == deepest || bytes_ > mostBytes)
                throw std::runtime_error("There is more in " + root_ + " than in any project");
            entries.push_back(entry);
            if (isFolder) list(entry);
        }
        open_.pop_back();
    }

private:
    bool isOpen(const std::string& folder) const {
        return std::ranges::any_of(open_, [&](const std::string& outer) { return files::isSameFile(outer, folder); });
    }

    const std::string root_;
    const std::function<bool(const std::string& name)>& isWanted_;
    uint64_t bytes_ = 0;
    std::vector<std::string> open_; // the folders that are being listed
};

}

std::vector<std::string> ListTree(std::string_view folder,
                                  const std::function<bool(const std::string& name)>& isWanted) {
    TreeLister lister(path::join(folder, ""), isWanted);
    lister.list("");
    return std::move(lister.entries);
}

bool ReadWholeFile(std::string_view path, std::string& content) {
    content.clear();
    if (!files::isFile(path)) return false;
    std::optional<files::Input> file;
    try {
        file.emplace(path);
    } catch (const errors::SystemError&) {
        return false;
    }
    try {
        content.resize(file->size());
        content.resize(file->read(0, {reinterpret_cast<uint8_t*>(content.data()), content.size()}));
    } catch (const errors::SystemError& error) {
        throw CTFileException(std::string(path), error.code());
    }
    return true;
}
