#pragma once
// Paths as text. "\" and "/" both separate on the way in; paths that are made here have "/".

#include <string>
#include <string_view>
#include <vector>

namespace path {

constexpr bool isSeparator(char c) { return c == '/' || c == '\\'; }
bool isAbsolute(std::string_view path); // begins with a separator, or with a drive letter and a colon

struct Parts {
    std::string_view folder;    // with its last separator: "/a/b/"
    std::string_view name;      // without extension: "c"
    std::string_view extension; // with its dot: ".kbs"
};
Parts split(std::string_view path);
std::string_view folderOf(std::string_view path);   // "/a/b/" of "/a/b/c.kbs"; empty when there is none
std::string_view fileNameOf(std::string_view path); // "c.kbs"
std::string_view extensionOf(std::string_view path);

std::string slashes(std::string_view path);     // every separator as "/"
std::string backslashes(std::string_view path); // every separator as "\", as stored relative paths have it
std::string_view withoutEndSeparators(std::string_view path);     // "/" stays
std::string join(std::string_view folder, std::string_view name); // an absolute name stands alone

// The absolute form with "." and ".." resolved as text; the disk is not touched beyond the current folder's name.
std::string full(std::string_view path, std::string_view base = {});  // base: the current folder when empty
std::string relative(std::string_view path, std::string_view folder); // "../x/a.kbs"; the full path when unrelated

// "*" and "?" as in file searches; "*.*" matches every name; no regard to case.
bool matches(std::string_view name, std::string_view pattern);

}
