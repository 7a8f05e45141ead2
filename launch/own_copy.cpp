#include "launch/own_copy.h"

#include "common/protocol/messages.h"
#include "common/tools/projects_folder.h"
#include "interfaces/plix.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/settings.h"

#include <filesystem>

namespace {

void copySources(const std::string& from, const std::string& to) {
    files::makeFolders(to);
    for (const std::string& name : files::list(from)) {
        if (name == "tmp/" || name == "vexa." || name.ends_with(".kpc") || name.ends_with(".kprusr")) continue;
        name.ends_with('/') ? copySources(from + name, to + name) : files::replace(to + name, files::read(from + name));
    }
}

void prepareForDebugging(const std::string& path, const network::MacAddress& device) {
    const auto project = com::create<IPlixFile>(CLSID_PlixFile);
    com::check(project->Load(Bstr(path)));
    com::check(project->put_DebugMode(VARIANT_TRUE));
    com::check(project->put_DeviceAddress(Bstr(com::get(*project, &IPlixFile::get_PlatformName)),
                                          Bstr(com::get(*project, &IPlixFile::get_TransportName)),
                                          Bstr(protocol::macText(device))));
    com::check(project->Save(nullptr));
}

}

std::string ownCopyOf(const std::string& sample, const network::MacAddress& device) {
    const std::string projects =
        settings::Key("Kavor/VEXA/Preferences").text("ProjectsPath").value_or(defaultProjectsFolder());
    const std::string folder = path::full(path::split(sample).name, projects);
    const std::string fileName(path::fileNameOf(sample));
    if (!files::exists(folder)) {
        const std::string unfinished = folder + ".new/"; // half a copy would stay for good
        copySources(std::string(path::folderOf(path::full(sample))), unfinished);
        prepareForDebugging(unfinished + fileName, device);
        std::filesystem::rename(unfinished, folder);
    }
    return folder + "/" + fileName;
}
