#include "system/path.h"

#include "system/files.h"
#include "system/text.h"

#include <algorithm>

namespace path {
namespace {

bool hasDrive(std::string_view path) {
    return path.size() >= 2 && path[1] == ':' && text::lowerLetter(path[0]) >= 'a' && text::lowerLetter(path[0]) <= 'z';
}

// "/" of "/a/b", "c:/" of "c:\a"
std::string rootOf(std::string_view path) {
    return hasDrive(path) ? std::string(path.substr(0, 2)) + "/" : std::string("/");
}

// The folders and the name behind the root, with "." and ".." resolved.
std::vector<std::string_view> steps(std::string_view path) {
    std::vector<std::string_view> result;
    if (hasDrive(path)) path.remove_prefix(2);
    while (!path.empty()) {
        const size_t end = std::min(path.find_first_of("/\\"), path.size());
        const std::string_view step = path.substr(0, end);
        if (step == "..") {
            if (!result.empty()) result.pop_back();
        } else if (!step.empty() && step != ".") {
            result.push_back(step);
        }
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return result;
}

// Bytes of the UTF-8 character at the start of the text.
size_t characterSize(std::string_view text) {
    size_t size = 1;
    while (size < text.size() && (text[size] & 0xC0) == 0x80)
        ++size;
    return size;
}

}

bool isAbsolute(std::string_view path) { return (!path.empty() && isSeparator(path[0])) || hasDrive(path); }

std::string_view folderOf(std::string_view path) {
    const size_t separator = path.find_last_of("/\\");
    return separator == path.npos ? std::string_view() : path.substr(0, separator + 1);
}

std::string_view fileNameOf(std::string_view path) { return path.substr(folderOf(path).size()); }

std::string_view extensionOf(std::string_view path) {
    const std::string_view file = fileNameOf(path);
    const size_t dot = file.rfind('.');
    return dot == file.npos || file == "." || file == ".." ? std::string_view() : file.substr(dot);
}

Parts split(std::string_view path) {
    const std::string_view file = fileNameOf(path), extension = extensionOf(path);
    return {folderOf(path), file.substr(0, file.size() - extension.size()), extension};
}

std::string slashes(std::string_view path) {
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    return result;
}

std::string backslashes(std::string_view path) {
    std::string result(path);
    std::replace(result.begin(), result.end(), '/', '\\');
    return result;
}

std::string_view withoutEndSeparators(std::string_view path) {
    while (path.size() > 1 && isSeparator(path.back()))
        path.remove_suffix(1);
    return path;
}

std::string join(std::string_view folder, std::string_view name) {
    if (folder.empty() || isAbsolute(name)) return slashes(name);
    std::string result = slashes(folder);
    if (result.back() != '/') result += '/';
    return result + slashes(name);
}

std::string full(std::string_view path, std::string_view base) {
    if (path.empty() && base.empty()) return {};
    const std::string whole =
        isAbsolute(path) ? std::string(path) : join(base.empty() ? files::currentFolder() : full(base), path);
    std::string result = rootOf(whole);
    for (const std::string_view step : steps(whole))
        result.append(step) += '/';
    if (!isSeparator(whole.back())) result = withoutEndSeparators(result);
    return result;
}

std::string relative(std::string_view path, std::string_view folder) {
    const std::string target = full(path), start = full(folder.empty() ? "." : folder);
    if (!text::sameName(rootOf(target), rootOf(start))) return target;
    const auto to = steps(target), from = steps(start);
    const auto [firstTo, firstFrom] = std::mismatch(to.begin(), to.end(), from.begin(), from.end());
    std::string result;
    for (auto step = firstFrom; step != from.end(); ++step)
        result += "../";
    for (auto step = firstTo; step != to.end(); ++step)
        result.append(*step) += '/';
    if (result.empty()) return ".";
    if (!isSeparator(target.back())) result.pop_back();
    return result;
}

bool matches(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*") return true;
    // After a mismatch the last "*" takes one character more.
    std::string_view behindStar, retry;
    bool star = false;
    while (!name.empty()) {
        if (!pattern.empty() && pattern[0] == '*') {
            pattern.remove_prefix(1);
            behindStar = pattern, retry = name, star = true;
        } else if (!pattern.empty() && pattern[0] == '?') {
            pattern.remove_prefix(1), name.remove_prefix(characterSize(name));
        } else if (!pattern.empty() && text::lowerLetter(pattern[0]) == text::lowerLetter(name[0])) {
            pattern.remove_prefix(1), name.remove_prefix(1);
        } else if (star) {
            retry.remove_prefix(characterSize(retry));
            pattern = behindStar, name = retry;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*') == pattern.npos;
}

}
