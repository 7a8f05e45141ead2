#pragma once
// Projects of the repository, built as a user builds them.

#include "system/files.h"
#include "system/path.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

inline process::Result make(const std::string& project, const std::vector<std::string>& options = {}) {
    std::vector<std::string> command{programPath("forj"), project, "-b" + binFolder(), "-p" + sourcePath("platforms")};
    command.insert(command.end(), options.begin(), options.end());
    return process::run(command);
}

// A copy of a project in the repository, "samples/lamps", that tests may change.
class ProjectCopy {
public:
    explicit ProjectCopy(const std::string& project) {
        std::filesystem::copy(sourcePath(project), folder_ / "", std::filesystem::copy_options::recursive);
        name_ = path::split(files::list(folder_ / "", "*.kpr").at(0)).name;
        // A template's program would wait for the debugger.
        if (project.find("/templates/") != project.npos && files::readText(file()).find("debug=on") != project.npos)
            change(name_ + ".kpr", "debug=on", "debug=off");
    }
    std::string operator/(std::string_view file) const { return folder_ / file; }
    const std::string& name() const { return name_; }
    std::string file() const { return folder_ / (name_ + ".kpr"); }
    std::string mainSource() const { return files::exists(folder_ / "main.kc") ? "main.kc" : "main.kbs"; }
    std::string image() const { return folder_ / (name_ + ".kpc"); }
    std::string database() const { return folder_ / "tmp/database.pdb"; }
    void change(const std::string& file, std::string_view from, std::string_view to) const {
        std::string text = files::readText(folder_ / file);
        files::replace(folder_ / file, text.replace(text.find(from), from.size(), to));
    }

private:
    TemporaryFolder folder_;
    std::string name_;
};
