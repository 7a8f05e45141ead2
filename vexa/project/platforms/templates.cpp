#include "vexa/project/platforms/templates.h"

#include "common/tools/files.h"
#include "system/files.h"
#include "system/ini.h"
#include "system/path.h"
#include "vexa/core/file_names.h"

#include <algorithm>
#include <filesystem>
#include <ranges>

namespace vexa {

namespace {

std::string descriptionIn(const std::string& folder) {
    try {
        return ini::File::load(FindFirstFileInFolder(folder, "*.ini")).text("template", "description");
    } catch (const errors::SystemError&) {
        return {};
    }
}

bool mayReplaceFiles(const NewProject& project, std::vector<std::string> entries, User& user) {
    if (files::exists(project.projectFile()))
        return user.ask(
            text::format("Project '%s' already exists.\nDo you wish to overwrite it?", project.projectFile()),
            User::Buttons::yesNo);
    std::erase_if(entries, [&](const std::string& entry) { return !files::isFile(project.folder() + entry); });
    if (entries.size() < 2) return entries.empty() || mayOverwrite(user, project.folder() + entries.front());
    return user.ask(text::format("These files already exist in '%s':\n\n%s\nDo you wish to overwrite them?",
                                 project.folder(), listInQuestion(entries)),
                    User::Buttons::yesNo);
}

std::string projectText(const NewProject& project) {
    ini::File file = ini::File::load(project.source.projectFile);
    file.set("project", "platform", project.platform);
    file.set("project", "src_lib_ver", project.librarySet);
    file.set("project", "name", project.name);
    file.set("project", "output", project.name + ".kpc");
    file.set("project", "transport", project.transport);
    int number = 0;
    for (const auto& [transport, address] : project.addresses) {
        const std::string section = "address" + std::to_string(++number);
        file.removeSection(section);
        file.set(section, "transport", transport);
        file.set(section, "address", address);
    }
    return file.content();
}

// Changes to the disk that can be taken back.
class Changes {
public:
    void makeFolder(const std::string& folder) {
        const std::string_view name = path::withoutEndSeparators(folder);
        if (files::isFolder(name)) return;
        makeFolder(std::string(path::folderOf(name)));
        files::makeFolders(name);
        made_.emplace_back(name);
    }

    void write(const std::string& path, const std::string& content) {
        const auto old = files::isFile(path) ? std::optional(files::readText(path)) : std::nullopt;
        files::replace(path, content, files::Links::replace); // which the replaced project may have
        if (old)
            replaced_[path] = *old;
        else
            made_.push_back(path);
    }

    // What was made goes first, which gives a full disk its room back.
    void undo() {
        std::error_code ignored;
        for (const std::string& path : std::views::reverse(made_))
            std::filesystem::remove(files::resolve(path), ignored);
        for (const auto& [path, content] : replaced_) {
            try {
                files::replace(path, content);
            } catch (const errors::SystemError&) {
                // The user had agreed to lose it.
            }
        }
    }

private:
    std::vector<std::string> made_;
    std::map<std::string, std::string> replaced_;
};

}

std::vector<ProjectTemplate> listTemplates(const CPlatformDesc& platform) {
    std::vector<ProjectTemplate> templates;
    for (const std::string& entry : files::list(platform.folder + "/templates")) {
        const std::string name(path::withoutEndSeparators(entry)), folder = platform.folder + "/templates/" + name;
        if (const std::string file = FindFirstFileInFolder(folder + "/src", "*.kpr"); !file.empty())
            templates.push_back({name, descriptionIn(folder), file, FindFirstFileInFolder(folder, "*.ico")});
    }
    return templates;
}

std::string NewProject::folder() const { return path::join(location, "") + name + "/"; }

bool isProjectName(std::string_view name) {
    return !name.empty() && name != "." && name != ".." && std::ranges::none_of(name, path::isSeparator);
}

Creation createProject(const NewProject& project, User& user) {
    const std::string source(path::folderOf(project.source.projectFile));
    std::vector<std::string> entries = ListTree(source);
    std::erase(entries, path::fileNameOf(project.source.projectFile));
    if (!mayReplaceFiles(project, entries, user)) return Creation::declined;

    Changes changes;
    std::string target = project.folder();
    try {
        changes.makeFolder(target);
        for (const std::string& entry : entries) {
            target = project.folder() + entry;
            if (entry.ends_with('/'))
                changes.makeFolder(target);
            else
                changes.write(target, files::readText(source + entry));
        }
        target = project.projectFile();
        changes.write(target, projectText(project));
        files::remove(target + "usr"); // the per-user file, which is about the items of the old project
        return Creation::done;
    } catch (const errors::SystemError& error) {
        changes.undo();
        user.tell(text::format("Unable to create '%s'\n%s", target, errors::message(error.code())), User::Sign::error);
        return Creation::failed;
    }
}

}
