#include "platform/class_catalogue.h"

#include "platform/errors.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/file.h>
#include <unistd.h>

namespace com {

namespace {

std::string cataloguePath() { return catalogueFolder() + "classes.txt"; }

// Held by one process at a time, and given up with it.
class CatalogueLock {
public:
    CatalogueLock() : folder_(open(catalogueFolder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        if (folder_ < 0 || flock(folder_, LOCK_EX) != 0) throw errors::SystemError(errors::last(), catalogueFolder());
    }
    ~CatalogueLock() { close(folder_); }
    CatalogueLock(const CatalogueLock&) = delete;
    CatalogueLock& operator=(const CatalogueLock&) = delete;

private:
    int folder_;
};

void writeCatalogue(const std::vector<ClassEntry>& entries) {
    std::string path = cataloguePath(), temporary = path + ".new";
    std::ofstream file(temporary, std::ios::trunc);
    for (const ClassEntry& entry : entries)
        file << text::format("%s\t%s\t%s\t%d\t%s\n", guidText(entry.clsid), entry.library, entry.progId, entry.version,
                             entry.description);
    file.close();
    if (!file || std::rename(temporary.c_str(), path.c_str()) != 0) throw errors::SystemError(errors::last(), path);
}

}

std::string catalogueFolder() {
    static const std::string folder = [] {
        Dl_info library{};
        dladdr(reinterpret_cast<const void*>(&catalogueFolder), &library);
        return std::filesystem::canonical(library.dli_fname).parent_path().string() + "/";
    }();
    return folder;
}

std::vector<ClassEntry> readCatalogue() {
    std::vector<ClassEntry> entries;
    std::ifstream file(cataloguePath());
    for (std::string line; std::getline(file, line);) {
        std::vector<std::string> fields = text::split(line, '\t');
        ClassEntry entry;
        if (fields.size() != 5 || !parseGuid(fields[0], entry.clsid)) continue;
        entry.library = fields[1];
        entry.progId = fields[2];
        entry.version = int(text::leadingNumber(fields[3]));
        entry.description = fields[4];
        entries.push_back(std::move(entry));
    }
    return entries;
}

void enterClasses(std::string_view libraryPath, std::span<const ComponentClass> classes) {
    std::string library = std::filesystem::canonical(libraryPath).lexically_relative(catalogueFolder()).string();
    CatalogueLock lock;
    std::vector<ClassEntry> entries = readCatalogue();
    std::erase_if(entries, [&](const ClassEntry& entry) {
        auto replaces = [&](const ComponentClass& offered) { return offered.clsid == entry.clsid; };
        return entry.library == library || std::any_of(classes.begin(), classes.end(), replaces);
    });
    for (const ComponentClass& offered : classes)
        entries.push_back({offered.clsid, library, offered.progId, offered.version, offered.description});
    std::sort(entries.begin(), entries.end(), [](const ClassEntry& a, const ClassEntry& b) {
        return std::tie(a.library, a.progId, a.clsid) < std::tie(b.library, b.progId, b.clsid);
    });
    writeCatalogue(entries);
}

}
