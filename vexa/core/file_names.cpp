#include "vexa/core/file_names.h"

#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <ranges>

namespace vexa {

std::string GetFileNameFromPath(std::string_view path, bool withExtension) {
    const path::Parts parts = path::split(path);
    return std::string(parts.name).append(withExtension && parts.extension != "." ? parts.extension : "");
}

bool mayOverwrite(User& user, const std::string& path) {
    return user.ask(text::format("'%s' already exists. Overwrite?", path), User::Buttons::yesNo);
}

std::string listInQuestion(const std::vector<std::string>& names) {
    constexpr size_t most = 20;
    std::string list;
    for (const std::string& name : names | std::views::take(most))
        list += name + "\n";
    if (names.size() > most) list += text::format("and %d more\n", names.size() - most);
    return list;
}

bool CreateNewFileChecked(User& user, const std::string& path, bool ask) {
    const bool exists = files::isFile(path);
    if (exists && !ask) return true;
    if (exists && !mayOverwrite(user, path)) return false;
    try {
        files::replace(path, "", files::Links::replace); // the user means this file, not one that it leads to
        return true;
    } catch (const errors::SystemError&) {
        user.tell(text::format(exists ? "Unable to overwrite '%s'" : "Unable to create '%s'", path), User::Sign::error);
        return false;
    }
}

}
