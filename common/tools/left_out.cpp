#include "common/tools/left_out.h"

#include "system/ini.h"
#include "system/path.h"
#include "system/properties.h"

#include <algorithm>
#include <set>

namespace {

bool isItemSection(std::string_view section) {
    constexpr std::string_view name = "file";
    return section.size() > name.size() && text::sameName(section.substr(0, name.size()), name) &&
           std::ranges::all_of(section.substr(name.size()), text::isDigit);
}

}

std::vector<std::string> filesLeftOut(IPlixFile& project) {
    std::set<std::string, text::NameOrder> known;
    for (LONG index = 0, count = com::get(project, &IPlixFile::get_ItemCount); index < count; ++index)
        known.insert(
            path::slashes(com::get(*com::get(project, &IPlixFile::get_Item, index), &IPlixItem::get_RelativePath)));

    std::vector<std::string> paths;
    for (const auto& [section, path] : ini::File::load(com::get(project, &IPlixFile::get_FullPath)).all("path"))
        if (isItemSection(section) && !path.empty() && known.insert(path::slashes(path)).second) paths.push_back(path);
    return paths;
}
