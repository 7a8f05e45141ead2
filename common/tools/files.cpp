#include "common/tools/files.h"

#include "common/tools/tool_error.h"
#include "system/files.h"
#include "system/path.h"

#include <cstdio>
#include <memory>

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

bool ReadWholeFile(std::string_view path, std::string& content) {
    content.clear();
    const std::string real = files::resolve(path);
    const std::unique_ptr<FILE, int (*)(FILE*)> file(files::isFile(real) ? fopen(real.c_str(), "rbe") : nullptr,
                                                     fclose);
    if (!file) return false;
    char block[1 << 16];
    content.reserve(files::size(real));
    while (const size_t size = fread(block, 1, sizeof block, file.get()))
        content.append(block, size);
    if (ferror(file.get())) throw CTFileException(std::string(path), errors::last());
    return true;
}
