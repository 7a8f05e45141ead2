#include "forj/project.h"

#include "common/tools/left_out.h"
#include "forj/output.h"
#include "interfaces/plix.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"

#include <algorithm>
#include <set>

namespace {

bool isOneOf(std::string_view type, std::initializer_list<std::string_view> types) {
    return std::any_of(types.begin(), types.end(), [&](auto one) { return text::sameName(type, one); });
}

std::string relativePath(const std::string& path) { return path::slashes(path); }
std::string folderPath(const std::string& path) { return std::string(path::withoutEndSeparators(path::slashes(path))); }

// Sources of the same name in different folders get objects of their own: tmp/main.kbs.obj, tmp/main.kbs2.obj.
class ObjectNames {
public:
    std::string objectPathFor(const std::string& fileName) {
        std::string name = fileName + ".obj";
        for (int number = 2; !taken_.insert(name).second; ++number)
            name = fileName + std::to_string(number) + ".obj";
        return "tmp/" + name;
    }

private:
    std::set<std::string, text::NameOrder> taken_;
};

}

bool ProjectItem::isHeader() const { return isOneOf(type, {"header", "cheader"}); }
bool ProjectItem::isPage() const { return isOneOf(type, {"html", "htmlc"}); }
bool ProjectItem::isC() const { return isOneOf(type, {"c", "htmlc"}); }

Project readProject(const BuildOptions& options) {
    auto file = com::create<IPlixFile>(u"plix.plixfile");
    com::check(file->put_PlatformDirectory(Bstr(options.platformsFolder)));
    com::check(file->Load(Bstr(options.projectFullPath)));
    for (const std::string& path : filesLeftOut(*file))
        print("%s(0): warning: '%s' is left out: each file needs a section [file1], [file2] ... of its own, with its "
              "type\n",
              options.projectFullPath, path);
    if (!options.libraryVersion.empty()) com::check(file->put_SrcLibVersion(Bstr(options.libraryVersion)));

    Project project;
    project.folder = folderPath(com::get(*file, &IPlixFile::get_ProjectDirectory));
    project.name = com::get(*file, &IPlixFile::get_ProjectName);
    project.platform = com::get(*file, &IPlixFile::get_PlatformName);
    project.libraryVersion = com::get(*file, &IPlixFile::get_SrcLibVersionNumber);
    project.libraryFolder = folderPath(com::get(*file, &IPlixFile::get_SrcLibDirectory));
    project.output = relativePath(com::get(*file, &IPlixFile::get_OutputRelativePath));
    if (project.output.empty()) project.output = "output.kpc"; // as new projects have it
    project.database = relativePath(com::get(*file, &IPlixFile::get_PdbRelativePath));
    project.temporaryFolder = folderPath(com::get(*file, &IPlixFile::get_TmpRelativePath));
    project.debug = com::get(*file, &IPlixFile::get_DebugMode);
    project.defines = com::get(*file, &IPlixFile::get_Defines);

    ObjectNames objects;
    LONG count = com::get(*file, &IPlixFile::get_ItemCount);
    for (LONG index = 0; index < count; ++index) {
        auto entry = com::get(*file, &IPlixFile::get_Item, index);
        ProjectItem item;
        item.fileName = com::get(*entry, &IPlixItem::get_FileName);
        item.fullPath = com::get(*entry, &IPlixItem::get_FullPath);
        item.type = com::get(*entry, &IPlixItem::get_Type);
        item.condition = com::get(*entry, &IPlixItem::get_Condition);
        if (item.isPage() || isOneOf(item.type, {"basic", "c"})) item.object = objects.objectPathFor(item.fileName);
        project.items.push_back(std::move(item));
    }
    return project;
}
