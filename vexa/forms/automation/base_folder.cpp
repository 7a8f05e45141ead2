#include "vexa/forms/automation/base_folder.h"

#include "system/text.h"
#include "vexa/shell/application.h"

namespace vexa {

void XTextBaseFolder::setBase(std::string base) {
    base_ = std::move(base);
    folder_.reset();
}

const std::string& XTextBaseFolder::GetFolder() {
    if (!folder_) folder_ = ExpandXTextMacros(base_.empty() ? "*PRJ" : base_);
    return *folder_;
}

std::string XTextBaseFolder::ResolvePath(const std::string& path, Macros macros) {
    if (path.empty()) return GetFolder();
    if (macros == Macros::allowed && path.starts_with('*')) return ExpandXTextMacros(path);
    return path::isAbsolute(path) ? path : path::join(GetFolder(), path);
}

std::string XTextBaseFolder::ExpandXTextMacros(const std::string& path) const {
    const size_t macroEnd = path.find_first_of("/\\");
    const std::string folder = folderOfMacro(path.substr(0, macroEnd));
    if (folder.empty()) return path;
    const size_t rest = path.find_first_not_of("/\\", macroEnd);
    if (rest == path.npos) return CPlatformPaths::asFolder(folder);
    const std::string full = path::full(path.substr(rest), folder);
    return path::isSeparator(path.back()) ? CPlatformPaths::asFolder(full) : full;
}

std::string XTextBaseFolder::folderOfMacro(std::string_view name) const {
    const Preferences& preferences = app().preferences;
    if (text::sameName(name, "*PLATFORM")) return preferences.platforms.GetCurrent();
    if (text::sameName(name, "*XTEXTROOT")) return preferences.platforms.GetConfiguratorsFolder();
    if (text::sameName(name, "*XTEXT")) return handlerFolder_;
    if (text::sameName(name, "*PRJ") || text::sameName(name, "*PROJECT")) return preferences.ProjectsPath;
    return {};
}

}
