#pragma once
// INI files: read once, changed in memory, written whole.

#include "system/files.h"
#include "system/text.h"

#include <cstdint>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ini {

// Sections and keys are found without regard to case; the first of two equal ones counts. Blanks round names and values
// are trimmed and one pair of matching quotes round a value is removed. Comments, order and everything that is not
// touched stay in the file. Values may have any length.
class File {
public:
    File() = default;
    static File parse(std::string_view text);
    static File load(std::string_view path); // throws a SystemError when the file can't be read

    std::optional<std::string> find(std::string_view section, std::string_view key) const;
    std::string text(std::string_view section, std::string_view key, std::string_view missing = {}) const;
    // The leading digits with their sign; `missing` only when there is no such key.
    int64_t number(std::string_view section, std::string_view key, int64_t missing = 0) const;
    // Of every section and line that has the key, also those that find() passes over behind an equal one.
    struct Entry {
        std::string section, value;
    };
    std::vector<Entry> all(std::string_view key) const;
    // The first of the keys with a value that is longer than any path: no window could show it.
    const char* findEndless(std::initializer_list<const char*> keys) const;
    bool hasSection(std::string_view section) const;
    std::vector<std::string> sections() const;
    std::vector<std::string> keys(std::string_view section) const;

    // A value that readers would trim or unquote gets one more pair of quotes; line breaks in it become blanks.
    void set(std::string_view section, std::string_view key, std::string_view value);
    void set(std::string_view section, std::string_view key, int64_t value);
    void remove(std::string_view section, std::string_view key);
    void removeSection(std::string_view section);

    // How added lines end: as most of those that were read, or with a line feed alone.
    bool hasCarriageReturns() const { return carriageReturns_; }
    void setCarriageReturns(bool has) { carriageReturns_ = has; }

    std::string content() const;
    void save(std::string_view path, files::Links links = files::Links::follow) const; // whole, or a SystemError

private:
    struct Line {
        std::string raw;   // as it stands in the file, without its line feed
        std::string key;   // empty: comment, blank or other text
        std::string value; // without blanks and quotes
    };
    struct Section {
        std::string name; // the lines before the first section belong to one without a name
        std::string header;
        std::vector<Line> lines;
    };
    const Section* section(std::string_view name) const;
    const Line* line(std::string_view section, std::string_view key) const;

    Section& addSection(Section section);

    std::vector<Section> sections_;
    std::map<std::string, size_t, text::NameOrder> places_; // of the first section with each name
    bool carriageReturns_ = false;
};

}
