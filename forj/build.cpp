#include "forj/build.h"

#include "forj/children.h"
#include "forj/libraries.h"
#include "forj/output.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/host.h"
#include "system/path.h"

#include <chrono>
#include <thread>

namespace {

constexpr const char* librariesEntry = "libraries"; // beside the entries of files

// The time of files goes on in steps. An image written in the same one as its newest object would look outdated.
void waitForNextFileTime(int64_t newest) {
    constexpr int64_t step = 10'000'000;
    int64_t passed = Host::current().time() - newest;
    if (passed >= 0 && passed < step) std::this_thread::sleep_for(std::chrono::nanoseconds(step - passed));
}

}

Build::Build(const BuildOptions& options, const Project& project, const CPlatformDesc& platform)
    : options_(options), project_(project), commands_(options, project, platform),
      upToDate_(project, platform, commands_.includeFolders()), record_(project.temporaryFolder + "/build.txt"),
      linkNeeded_(options.rebuildAll || !files::lastWriteTime(project.output) ||
                  !files::lastWriteTime(project.database)) {}

ExitCode Build::run() {
    if (ExitCode failure = compileAll()) return failure;
    if (linkInputs_.empty()) return refuseEmptyProject(); // but for headers, and what a condition excludes
    std::vector<std::string> names = pages_;
    names.insert(names.end(), resources_.begin(), resources_.end());
    linkNeeded_ = linkNeeded_ || !record_.matches(project_.output, imageParts(record_.making(librariesEntry))) ||
                  !upToDate_.isImageCurrent(text::join(names, ";"));
    if (linkNeeded_) return options_.onlyAsks ? exitWorkToDo : link();
    print("No relevant changes found.\n");
    return exitDone;
}

ExitCode Build::compileAll() {
    if (!recordCommands()) {
        print("Compilation failed.\n");
        return exitNotCompiled;
    }
    CJobQueue jobs(size_t(options_.jobCount), options_.verbose);
    for (const ProjectItem& item : project_.items) {
        if (item.isHeader()) continue;
        if (!item.condition.empty()) {
            std::optional<bool> included = isIncluded(item);
            if (!included) return exitNotCompiled;
            if (!*included) continue;
        }
        if (item.isSource()) {
            if (item.isPage()) {
                pages_.push_back(item.fileName);
                embedded_.push_back(item.fullPath);
            }
            if (!compile(item, jobs)) break;
        } else {
            if (!upToDate_.addInput(item.fullPath)) {
                print("Unable to open '%s'\n", item.fullPath);
                return exitNoPlatform;
            }
            resources_.push_back(item.fileName);
            embedded_.push_back(item.fullPath);
            linkInputs_.push_back("-b" + item.fullPath);
        }
    }
    if (jobs.WaitAll()) return exitDone;
    print("Compilation failed.\n");
    return exitNotCompiled;
}

// The record says how an object is made before it is made. So that this is true whatever interrupts the build, no
// object that was made in another way may stay.
bool Build::recordCommands() {
    bool changed = false;
    for (const ProjectItem& item : project_.items) {
        if (!item.isSource()) continue;
        std::string making = commands_.making(item);
        if (record_.matches(item.object, making)) continue;
        if (options_.onlyAsks) return linkNeeded_ = true;
        files::remove(item.object);
        record_.set(item.object, making);
        changed = true;
    }
    return !changed || saveRecord();
}

bool Build::saveRecord() {
    try {
        record_.save();
        return true;
    } catch (const errors::SystemError& error) {
        print("%s\n", error.what());
        return false;
    }
}

std::optional<bool> Build::isIncluded(const ProjectItem& item) {
    Command command = commands_.evaluate(item.condition);
    auto [value, isNew] = conditionValues_.try_emplace(item.condition);
    if (isNew) value->second = RunProcess(command);
    if (value->second == 1) return true;
    if (value->second == 0) {
        print("Excluding %s (condition '%s' is 'false')...\n", item.fileName, item.condition);
        return false;
    }
    print("%s(0): error C1000: invalid condition: %s\n", item.fileName, item.condition);
    if (options_.verbose) printCommand(command, value->second);
    return {};
}

bool Build::compile(const ProjectItem& source, CJobQueue& jobs) {
    objects_.push_back(source.object);
    linkInputs_.push_back(source.object);
    if (!options_.rebuildAll && upToDate_.isObjectCurrent(source)) {
        print("Skipping %s...\n", source.fileName);
        return true;
    }
    linkNeeded_ = true;
    return !options_.onlyAsks && jobs.AddJob("Compiling " + source.fileName + "...", commands_.compile(source));
}

std::string Build::imageParts(std::string_view libraries) const {
    return text::join(linkInputs_, "\t") + libraryState(libraries, commands_.libraryFolders());
}

// Folders don't get into the image.
void Build::warnOfNamesakes() const {
    const std::string home = project_.folder + "/";
    std::map<std::string, std::string, text::NameOrder> found;
    for (const std::string& path : embedded_) {
        const std::string shown = path.starts_with(home) ? path.substr(home.size()) : path;
        const auto [first, isNew] = found.try_emplace(std::string(path::fileNameOf(path)), shown);
        if (!isNew) print("%s(0): warning: '%s' is hidden by '%s' on the device\n", path, shown, first->second);
    }
}

ExitCode refuseEmptyProject() {
    print("Cannot build empty project\n");
    return exitNoProject;
}

ExitCode refuseOutput(const Project& project) {
    print("unable to write '%s': it belongs to the project\n", project.output);
    return exitNotLinked;
}

ExitCode Build::link() {
    if (upToDate_.isIncludedBy(objects_, project_.output)) return refuseOutput(project_);
    print("Linking...\n");
    warnOfNamesakes();
    for (const std::string& object : objects_)
        upToDate_.addInput(object);
    waitForNextFileTime(upToDate_.newestInput());

    // While the linker works nobody knows what the image is made of.
    record_.forget(project_.output);
    if (!saveRecord()) return exitNotLinked;
    const std::string libraries = librariesOf(objects_), parts = imageParts(libraries);
    Command command = commands_.link(linkInputs_);
    int status = RunProcess(command);
    if (status == 0) {
        record_.set(librariesEntry, libraries);
        record_.set(project_.output, parts);
        saveRecord();
        return exitDone;
    }
    if (status > 0) print("LINK: error: process terminated abnormally (0x%x): %s\n", status, command.text());
    if (options_.verbose) printCommand(command, status);
    return exitNotLinked;
}
