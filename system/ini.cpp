#include "system/ini.h"

#include "system/files.h"
#include "system/text.h"

#include <algorithm>

namespace ini {
namespace {

constexpr std::string_view blanks = " \t\r";

std::string_view trim(std::string_view text) {
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

bool isQuoted(std::string_view value) {
    return value.size() >= 2 && value.front() == value.back() && (value.front() == '"' || value.front() == '\'');
}

// What may stand on one line.
std::string oneLine(std::string_view text) {
    std::string result(text);
    std::replace_if(result.begin(), result.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return result;
}

std::string protect(const std::string& value) {
    return isQuoted(value) || trim(value) != value ? '"' + value + '"' : value;
}

}

File File::parse(std::string_view text) {
    File file;
    file.sections_.emplace_back();
    int64_t balance = 0; // of the lines that end with a carriage return, and of those that don't
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view raw = text.substr(0, end);
        if (end < text.size()) balance += raw.ends_with('\r') ? 1 : -1;
        text.remove_prefix(std::min(end + 1, text.size()));

        const std::string_view content = trim(text::withoutByteOrderMark(raw));
        const size_t equals = content.find('=');
        if (content.starts_with('[') && content.rfind(']') != content.npos) {
            const std::string_view name = trim(content.substr(1, content.rfind(']') - 1));
            file.addSection({std::string(name), std::string(raw), {}});
        } else if (content.starts_with(';') || equals == content.npos) {
            file.sections_.back().lines.push_back({std::string(raw), {}, {}});
        } else {
            std::string_view value = trim(content.substr(equals + 1));
            if (isQuoted(value)) value = value.substr(1, value.size() - 2);
            const std::string_view key = trim(content.substr(0, equals));
            file.sections_.back().lines.push_back({std::string(raw), std::string(key), std::string(value)});
        }
    }
    file.carriageReturns_ = balance > 0;
    return file;
}

// A project and what it names are read while the user waits; none that people or programs write is larger.
File File::load(std::string_view path) {
    constexpr uint64_t mostBytes = 32 << 20;
    if (files::size(path) > mostBytes) throw errors::SystemError(errors::notEnoughMemory, path);
    return parse(files::readText(path));
}

File::Section& File::addSection(Section section) {
    places_.emplace(section.name, sections_.size());
    return sections_.emplace_back(std::move(section));
}

const File::Section* File::section(std::string_view name) const {
    const auto found = places_.find(trim(name));
    return found == places_.end() ? nullptr : &sections_[found->second];
}

const File::Line* File::line(std::string_view sectionName, std::string_view key) const {
    const Section* found = section(sectionName);
    if (!found || trim(key).empty()) return nullptr;
    const auto line = std::find_if(found->lines.begin(), found->lines.end(),
                                   [&](const Line& line) { return text::sameName(line.key, trim(key)); });
    return line == found->lines.end() ? nullptr : &*line;
}

std::optional<std::string> File::find(std::string_view section, std::string_view key) const {
    const Line* found = line(section, key);
    return found ? std::optional(found->value) : std::nullopt;
}

std::string File::text(std::string_view section, std::string_view key, std::string_view missing) const {
    return find(section, key).value_or(std::string(missing));
}

int64_t File::number(std::string_view section, std::string_view key, int64_t missing) const {
    const Line* found = line(section, key);
    return found ? text::leadingNumber(found->value) : missing;
}

std::vector<File::Entry> File::all(std::string_view key) const {
    std::vector<Entry> entries;
    for (const Section& section : sections_)
        for (const Line& line : section.lines)
            if (!line.key.empty() && text::sameName(line.key, key)) entries.push_back({section.name, line.value});
    return entries;
}

const char* File::findEndless(std::initializer_list<const char*> keys) const {
    constexpr size_t longestPath = 4096;
    for (const char* key : keys)
        for (const Entry& entry : all(key))
            if (entry.value.size() > longestPath) return key;
    return nullptr;
}

bool File::hasSection(std::string_view name) const { return section(name) != nullptr; }

std::vector<std::string> File::sections() const {
    std::vector<std::string> names;
    for (const Section& section : sections_)
        if (!section.header.empty()) names.push_back(section.name);
    return names;
}

std::vector<std::string> File::keys(std::string_view name) const {
    std::vector<std::string> names;
    if (const Section* found = section(name))
        for (const Line& line : found->lines)
            if (!line.key.empty()) names.push_back(line.key);
    return names;
}

void File::set(std::string_view sectionName, std::string_view key, std::string_view text) {
    const std::string value = oneLine(text), written = protect(value), lineEnd = carriageReturns_ ? "\r" : "";
    if (auto* old = const_cast<Line*>(line(sectionName, key))) {
        if (old->value == value) return;
        const size_t start = old->raw.find_first_not_of(" \t", old->raw.find('=') + 1);
        old->raw = old->raw.substr(0, start) + written + (old->raw.ends_with('\r') ? "\r" : "");
        old->value = value;
        return;
    }
    auto* target = const_cast<Section*>(section(sectionName));
    if (!target) {
        const std::string name(trim(oneLine(sectionName)));
        target = &addSection({name, "[" + name + "]" + lineEnd, {}});
    }
    const std::string name(trim(oneLine(key)));
    // Blank lines at the section's end stay between it and the next one.
    auto behind = target->lines.end();
    while (behind != target->lines.begin() && trim(behind[-1].raw).empty())
        --behind;
    target->lines.insert(behind, {name + "=" + written + lineEnd, name, value});
}

void File::set(std::string_view section, std::string_view key, int64_t value) {
    set(section, key, std::to_string(value));
}

void File::remove(std::string_view sectionName, std::string_view key) {
    const Line* found = line(sectionName, key);
    if (!found) return;
    auto& lines = const_cast<Section*>(section(sectionName))->lines;
    lines.erase(lines.begin() + (found - lines.data()));
}

void File::removeSection(std::string_view name) {
    const Section* found = section(name);
    if (!found) return;
    sections_.erase(sections_.begin() + (found - sections_.data()));
    places_.clear();
    for (size_t place = 0; place < sections_.size(); ++place)
        if (!sections_[place].header.empty()) places_.emplace(sections_[place].name, place);
}

std::string File::content() const {
    std::string result;
    for (const Section& section : sections_) {
        if (!section.header.empty()) result += section.header + "\n";
        for (const Line& line : section.lines)
            result += line.raw + "\n";
    }
    return result;
}

void File::save(std::string_view path, files::Links links) const { files::replace(path, content(), links); }

}
