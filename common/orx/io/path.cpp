#include "common/orx/io/path.h"

#include "common/orx/err/error.h"
#include "system/files.h"
#include "system/path.h"

namespace orx::io {
namespace {

std::string search(std::string_view name, std::string_view folder, const sl::List<sl::String>* folders,
                   bool tryAsGiven) {
    std::string found = folder.empty() ? "" : files::find(path::join(folder, name));
    if (found.empty() && tryAsGiven) found = files::find(name);
    for (auto* node = folders ? folders->GetHead() : nullptr; node && found.empty(); node = node->GetNext())
        found = files::find(path::join(node->value, name));
    return found;
}

}

bool FileExists(std::string_view path) {
    return err::Guard(false, [&] { return files::exists(path); });
}

sl::String GetFullPath(std::string_view path) {
    if (path.empty()) err::SetError(err::winErrorDomain, errors::invalidName);
    return err::Guard({}, [&] { return sl::String(path::full(path)); });
}

sl::String JoinPath(std::string_view folder, std::string_view name) {
    return err::Guard({}, [&] { return sl::String(path::join(folder, name)); });
}

sl::String SearchFile(std::string_view name, std::string_view folder, const sl::List<sl::String>* folders,
                      bool tryAsGiven) {
    return err::Guard({}, [&] { return sl::String(path::full(search(name, folder, folders, tryAsGiven))); });
}

}
