#include "forj/build_record.h"

#include "system/files.h"
#include "system/text.h"

// The first line, which tells the file from another's of the same name.
static constexpr std::string_view mark = "Made by forj\n";

BuildRecord::BuildRecord(std::string path) : path_(std::move(path)) {
    if (!files::isFile(path_)) return;
    const std::string text = files::readText(path_);
    for (size_t start = 0, end; (end = text.find('\n', start)) != text.npos; start = end + 1) {
        const std::string_view line = std::string_view(text).substr(start, end - start);
        const size_t tab = line.find('\t');
        if (tab != line.npos)
            entries_.emplace_hint(entries_.end(), line.substr(0, tab), line.substr(tab + 1)); // sorted
    }
}

// Older ones begin with one of these, whose right side was made with sources or resources:
//   demo.kpc<tab>tmp/main.kbs.obj    libraries<tab>    tmp/main.kbs.obj<tab>
bool BuildRecord::isRecord(std::string_view firstBytes) {
    if (firstBytes.starts_with(mark)) return true;
    const size_t tab = firstBytes.substr(0, firstBytes.find('\n')).find('\t');
    if (tab == firstBytes.npos) return false;
    const std::string_view file = firstBytes.substr(0, tab), making = firstBytes.substr(tab + 1);
    return file == "libraries" || file.starts_with("tmp/") || making.starts_with("tmp/") || making.starts_with("-b/");
}

std::string_view BuildRecord::making(const std::string& file) const {
    auto entry = entries_.find(file);
    return entry != entries_.end() ? std::string_view(entry->second) : std::string_view();
}

bool BuildRecord::matches(const std::string& file, std::string_view making) const {
    auto entry = entries_.find(file);
    return entry != entries_.end() && entry->second == making;
}

void BuildRecord::save() const {
    std::string text(mark);
    for (const auto& [file, making] : entries_)
        ((text += file) += '\t') += making + '\n';
    files::replace(path_, text, files::Links::replace);
}
