#include "system/class_catalogue.h"

#include "system/files.h"
#include "system/path.h"
#include "system/process.h"
#include "system/text.h"

#include <algorithm>
#include <tuple>

namespace com {

namespace {

std::string cataloguePath() { return files::programFolder() + "classes.txt"; }

void writeCatalogue(const std::vector<ClassEntry>& entries) {
    std::string lines;
    for (const ClassEntry& entry : entries)
        lines += text::format("%s\t%s\t%s\t%d\t%s\n", guidText(entry.clsid), entry.library, entry.progId, entry.version,
                              entry.description);
    files::replace(cataloguePath(), lines);
}

}

std::vector<ClassEntry> readCatalogue() {
    std::vector<ClassEntry> entries;
    if (!files::isFile(cataloguePath())) return entries;
    for (const std::string& line : text::split(files::readText(cataloguePath()), '\n')) {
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
    std::string library = path::relative(libraryPath, files::programFolder());
    process::NamedLock lock(files::programFolder() + "classes.lock");
    lock.acquire();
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
