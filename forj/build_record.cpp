#include "forj/build_record.h"

#include "system/files.h"
#include "system/text.h"

BuildRecord::BuildRecord(std::string path) : path_(std::move(path)) {
    if (!files::isFile(path_)) return;
    for (const std::string& line : text::split(files::readText(path_), '\n')) {
        size_t tab = line.find('\t');
        if (tab != line.npos) entries_[line.substr(0, tab)] = line.substr(tab + 1);
    }
}

std::string BuildRecord::making(const std::string& file) const {
    auto entry = entries_.find(file);
    return entry != entries_.end() ? entry->second : std::string();
}

bool BuildRecord::matches(const std::string& file, std::string_view making) const {
    auto entry = entries_.find(file);
    return entry != entries_.end() && entry->second == making;
}

void BuildRecord::save() const {
    std::string text;
    for (const auto& [file, making] : entries_)
        ((text += file) += '\t') += making + '\n';
    files::replace(path_, text, files::Links::replace);
}
