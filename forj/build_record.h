#pragma once
// How the files of the last build were made, kept from one build to the next. Behind a first line that marks it,
// a line for each file:
//   tmp/main.kbs.obj<tab>what it was made with
//   /demo/main.kbs<tab>its times and its content, in short

#include <map>
#include <string>
#include <string_view>

class BuildRecord {
public:
    explicit BuildRecord(std::string path);
    static bool isRecord(std::string_view firstBytes); // of a file

    // A file without an entry was made in an unknown way.
    std::string_view making(const std::string& file) const;
    bool matches(const std::string& file, std::string_view making) const;
    void set(const std::string& file, std::string_view making) { entries_[file] = making; }
    bool forget(const std::string& file) { return entries_.erase(file) > 0; } // whether there was an entry
    void save() const;                                                        // throws a SystemError

private:
    std::string path_;
    std::map<std::string, std::string> entries_;
};
