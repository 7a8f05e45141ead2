#include "launch/own_copy.h"

#include "common/protocol/messages.h"
#include "common/tools/files.h"
#include "common/tools/projects_folder.h"
#include "interfaces/plix.h"
#include "system/path.h"
#include "system/process.h"
#include "system/properties.h"
#include "system/settings.h"
#include "system/text.h"

#include <filesystem>

namespace {

void copySources(const std::string& from, const std::string& to) {
    const auto isSource = [](const std::string& name) {
        return name != "tmp/" && name != "vexa." && !name.ends_with(".kpc") && !name.ends_with(".kprusr");
    };
    files::makeFolders(to);
    for (const std::string& entry : ListTree(from, isSource)) {
        if (entry.ends_with('/'))
            files::makeFolders(to + entry);
        else
            files::replace(to + entry, files::read(from + entry));
    }
}

void setTarget(IPlixFile& project, const network::MacAddress& device) {
    com::check(project.put_DeviceAddress(Bstr(com::get(project, &IPlixFile::get_PlatformName)),
                                         Bstr(com::get(project, &IPlixFile::get_TransportName)),
                                         Bstr(protocol::macText(device))));
    com::check(project.Save(nullptr));
}

void prepareForDebugging(const std::string& path, const network::MacAddress& device) {
    const auto project = com::create<IPlixFile>(CLSID_PlixFile);
    com::check(project->Load(Bstr(path)));
    com::check(project->put_DebugMode(VARIANT_TRUE));
    setTarget(*project, device);
}

// Copies may still have the address that every simulated device once had on the cable.
void renewTarget(const std::string& path, const network::MacAddress& device) {
    const auto project = com::create<IPlixFile>(CLSID_PlixFile);
    if (FAILED(project->Load(Bstr(path)))) return; // the IDE will tell
    Bstr address;
    com::check(project->get_DeviceAddress(Bstr(com::get(*project, &IPlixFile::get_PlatformName)),
                                          Bstr(com::get(*project, &IPlixFile::get_TransportName)), address.put()));
    if (address.utf8() == "0.1.2.3.4.200" && address.utf8() != protocol::macText(device)) setTarget(*project, device);
}

}

std::string ownCopyOf(const std::string& sample, const network::MacAddress& device) {
    const std::string projects =
        settings::Key("Kavor/VEXA/Preferences").text("ProjectsPath").value_or(defaultProjectsFolder());
    // Whoever makes a sample of another one names only its folder anew.
    const std::string source(path::folderOf(path::full(sample))), fileName(path::fileNameOf(sample));
    std::string folder = path::full(path::fileNameOf(path::withoutEndSeparators(source)), projects);
    process::NamedLock lock("copies"); // or two calls at once would take each other's files away
    try {
        lock.acquire();
    } catch (const errors::SystemError&) { // where no settings can be kept, there is a copy all the same
    }
    while (files::exists(folder) && !files::exists(folder + "/" + fileName)) // another project has the name
        folder += '_';
    if (!files::exists(folder)) {
        com::check(com::create<IPlixFile>(CLSID_PlixFile)->Load(Bstr(sample))); // or any folder would be copied
        // Half a copy would stay for good. No project has this name, and what a killed call has left there goes.
        const std::string unfinished = text::format("%s.%s.new", path::folderOf(folder), path::fileNameOf(folder));
        std::filesystem::remove_all(unfinished);
        copySources(source, unfinished + "/");
        prepareForDebugging(unfinished + "/" + fileName, device);
        std::filesystem::rename(unfinished, folder);
    }
    renewTarget(folder + "/" + fileName, device);
    return folder + "/" + fileName;
}
