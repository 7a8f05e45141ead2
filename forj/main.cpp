#include "forj/build.h"
#include "forj/build_lock.h"
#include "forj/children.h"
#include "forj/output.h"

#include "common/tools/command_line.h"
#include "common/tools/files.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/path.h"
#include "system/process.h"
#include "system/text.h"

#include <algorithm>

namespace {

void printUsage() {
    print("Kavor Make Utility v5.04.50 (x86)\n"
          "Usage: forj <project.kpr>\n"
          "Builds project <project.kpr>\n"
          "  -b specifies binary files directory (defaults to current dir)\n"
          "  -p specifies platform directory (defaults to current dir)\n"
          "  -r forces 'Rebuild All' option. Normally forj builds only relevant changes.\n"
          "  -m prints out memory allocation info\n"
          "  -v turns on verbose mode\n"
          "  -w disable compiler warnings\n"
          "  -j specifies job count (defaults to processor count)\n"
          "  -l overrides project library version\n"
          "  -q only tells by exit code 1 that there is something to build\n");
}

// The folder of a program as it was called; a program without one was found through the search path.
std::string programFolder(std::string_view program) {
    std::string_view folder = path::folderOf(program);
    return folder.empty() ? files::programFolder() : path::full(folder);
}

// Says what is wrong with the folder before those who can't write into it do.
void makeFolder(std::string_view path) {
    const std::string_view folder = path::withoutEndSeparators(path);
    if (folder.empty()) return;
    try {
        files::makeFolders(folder);
    } catch (const errors::SystemError& error) {
        print("unable to create folder '%s': %s\n", folder, errors::message(error.code()));
    }
}

// Linking would destroy it.
bool isOutputNeeded(const Project& project, const BuildOptions& options) {
    const std::string output = path::full(project.output);
    return text::sameName(output, options.projectFullPath) ||
           std::ranges::any_of(project.items, [&](auto& item) { return text::sameName(output, item.fullPath); });
}

ExitCode build(const BuildOptions& options, BuildLock& lock) {
    Project project = readProject(options);
    if (!isImagePlace(project.output, project.folder)) return refuseOutput(project);
    makeFolder(project.temporaryFolder);
    makeFolder(path::folderOf(project.output));
    if (options.onlyAsks) {
        if (BuildLock::isHeld(project.temporaryFolder)) return exitWorkToDo; // which is being done
    } else if (!lock.acquire(project.temporaryFolder)) {
        return build(options, lock);
    }
    const auto platform = CPlatformDesc::Load(options.platformsFolder, project.platform);
    if (!platform || platform->version.empty() || !platform->ram || !platform->rom) {
        print("%s referes to invalid platform %s\n", options.project, project.platform);
        return platform ? exitUsage : exitNoPlatform;
    }
    if (project.items.empty()) return refuseEmptyProject();
    if (isOutputNeeded(project, options)) return refuseOutput(project, isPartOfProject);
    return Build(options, project, *platform).run();
}

BuildOptions readOptions(const CCommandLine& line, const char* program) {
    std::string own = programFolder(program);
    // A link to it may lie elsewhere than the tools.
    if (!line.has('b') && !files::isFile(path::join(own, "bindo"))) own = files::programFolder();
    BuildOptions options;
    options.project = line.first(0);
    options.projectFullPath = path::full(options.project);
    options.binFolder = path::join(line.first('b', own), "");
    options.platformsFolder = path::join(line.first('p', own), "");
    options.libraryVersion = line.first('l');
    options.jobCount = line.has('j') ? text::leadingNumber(line.first('j')) : process::processorCount();
    options.rebuildAll = line.has('r');
    options.onlyAsks = line.has('q');
    options.memoryReport = line.has('m');
    options.verbose = line.has('v');
    options.noWarnings = line.has('w');
    return options;
}

int run(int count, char** arguments) {
    CCommandLine line;
    line.Parse(count, arguments, "bjlp");
    if (!line.has(0)) {
        printUsage();
        return exitUsage;
    }
    const BuildOptions options = readOptions(line, arguments[0]);
    if (options.jobCount <= 0) {
        print("invalid job count: %s\n", line.first('j'));
        return exitUsage;
    }
    try {
        const std::string folder(path::folderOf(options.projectFullPath));
        if (files::isFolder(folder)) files::changeFolder(folder);
        BuildLock lock;
        return build(options, lock);
    } catch (const com::ComError& error) {
        if (error.description().empty()) {
            print("Internal forj error\n");
            return exitInternal;
        }
        print("%s\n", error.description());
        return exitNoProject;
    } catch (const std::exception& error) {
        print("%s\n", error.what());
        return exitInternal;
    }
}

}

int main(int count, char** arguments) {
    return withoutLeftovers([&] { return run(count, arguments); });
}
