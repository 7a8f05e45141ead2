#include "forj/build.h"

#include "forj/children.h"
#include "forj/libraries.h"
#include "forj/output.h"
#include "forj/own_files.h"

#include "common/container/file.h"
#include "common/tools/files.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/path.h"

namespace {

constexpr const char* buildRecord = "/build.txt";   // in the folder for temporary files
constexpr const char* librariesEntry = "libraries"; // beside the entries of files

}

Build::Build(const BuildOptions& options, const Project& project, const CPlatformDesc& platform)
    : options_(options), project_(project), commands_(options, project, platform),
      record_(project.temporaryFolder + buildRecord),
      upToDate_(project, platform, commands_.includeFolders(), commands_.tools(), record_),
      linkNeeded_(options.rebuildAll || !files::lastWriteTime(project.output) ||
                  !files::lastWriteTime(project.database)) {}

ExitCode Build::run() {
    if (ExitCode failure = compileAll()) return failure;
    if (linkInputs_.empty()) return refuseEmptyProject(); // but for headers, and what a condition excludes
    linkNeeded_ = linkNeeded_ || !isLinked();
    if (linkNeeded_) return options_.onlyAsks ? exitWorkToDo : link();
    if (upToDate_.hasRead() && !options_.onlyAsks) rememberContents();
    print("No relevant changes found.\n");
    return exitDone;
}

bool Build::ownsTemporaryFiles() const {
    std::vector<std::string> files{project_.temporaryFolder + buildRecord, project_.database};
    for (const ProjectItem& item : project_.items)
        if (item.isSource()) files.push_back(item.object);
    const auto foreign = findForeignFile(project_, files);
    if (foreign) print("unable to write '%s': it was not made by a build\n", *foreign);
    return !foreign;
}

ExitCode Build::compileAll() {
    if (!ownsTemporaryFiles()) {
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
        if ((item.isPage() || !item.isSource()) && isUsersSecret(project_, options_.platformsFolder, item.fullPath)) {
            print("Unable to take in '%s': it lies outside the project's folder, and only you may read it\n",
                  item.fullPath);
            return exitNoPlatform;
        }
        if (item.isSource()) {
            if (item.isPage()) embedded_.push_back(item.fullPath);
            sources_.push_back(&item);
            objects_.push_back(item.object);
            linkInputs_.push_back(item.object);
            if (!options_.rebuildAll && isCurrent(item)) {
                printLater("Skipping " + item.fileName + "...\n");
                continue;
            }
            linkNeeded_ = true;
            if (options_.onlyAsks || !compile(item, jobs)) break;
        } else {
            if (!files::isFile(item.fullPath)) {
                print("Unable to open '%s'\n", item.fullPath);
                return exitNoPlatform;
            }
            resources_.push_back(item.fullPath);
            embedded_.push_back(item.fullPath);
            linkInputs_.push_back("-b" + item.fullPath);
        }
    }
    return finish(jobs);
}

bool Build::isCurrent(const ProjectItem& source) {
    const std::optional<std::string> inputs = upToDate_.inputs(source);
    return inputs && record_.matches(source.object, commands_.making(source) + *inputs);
}

// Whatever interrupts the build, no object stays that the record says something else of.
bool Build::compile(const ProjectItem& source, CJobQueue& jobs) {
    files::remove(source.object);
    compiled_.insert(&source);
    return jobs.AddJob("Compiling " + source.fileName + "...", commands_.compile(source));
}

ExitCode Build::finish(CJobQueue& jobs) {
    printText({}); // what has waited, before the compilers take their time
    const bool succeeded = jobs.WaitAll();
    upToDate_.compilersHaveRun();
    bool changed = false;
    for (const ProjectItem* source : compiled_)
        if (const std::optional<std::string> inputs = upToDate_.inputs(*source)) {
            record_.set(source->object, commands_.making(*source) + *inputs);
            changed = true;
        }
    if (changed) record_.forget(project_.output);
    if ((!changed || saveRecord()) && succeeded) return exitDone;
    print("Compilation failed.\n");
    return exitNotCompiled;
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

// Without that the next build reads them again.
void Build::rememberContents() const {
    try {
        record_.save();
    } catch (const errors::SystemError&) { // in a folder that can only be read, say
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

std::string Build::imageParts(std::string_view libraries) {
    std::vector<std::string> embedded = findLibraries(libraries, commands_.libraryFolders());
    const std::string found = text::join(embedded, "\t");
    embedded.insert(embedded.end(), resources_.begin(), resources_.end());
    return text::join(linkInputs_, "\t") + '\t' + found + '\t' + upToDate_.inputs(objects_, embedded);
}

// The image and the database may have been replaced since. Their dates don't tell, for a script may have signed the
// image.
bool Build::isLinked() {
    const std::optional<std::string> link = lastLink();
    return link && record_.matches(project_.output, imageParts(record_.making(librariesEntry)) + '\t' + *link);
}

// What names the link that both are from, if they are.
std::optional<std::string> Build::lastLink() const {
    const auto link = container::buildIdOf(project_.output, container::Kind::image);
    return link == container::buildIdOf(project_.database, container::Kind::database) ? link : std::nullopt;
}

// Folders don't get into the image, and a web server's answer is cut behind 65,534 bytes.
void Build::warnOfServedFiles(const std::vector<int>& pageSizes) const {
    const std::string home = project_.folder + "/";
    std::map<std::string, std::string, text::NameOrder> found;
    for (const std::string& path : embedded_) {
        const std::string shown = path.starts_with(home) ? path.substr(home.size()) : path;
        const auto [first, isNew] = found.try_emplace(std::string(path::fileNameOf(path)), shown);
        if (!isNew) print("%s(0): warning: '%s' is hidden by '%s' on the device\n", path, shown, first->second);
    }
    const bool hasPages = embedded_.size() > resources_.size();
    const auto warnIfCut = [](const std::string& path, int64_t size) {
        if (size > 0xFFFF) print("%s(0): warning: browsers get only its first 65,534 bytes\n", path);
    };
    for (size_t index = 0; index < sources_.size(); ++index)
        warnIfCut(sources_[index]->fullPath, pageSizes[index]);
    for (const std::string& path : resources_)
        if (hasPages) warnIfCut(path, files::size(path));
}

ExitCode refuseEmptyProject() {
    print("Cannot build empty project\n");
    return exitNoProject;
}

ExitCode refuseOutput(const Project& project, std::string_view reason) {
    print("unable to write '%s'%s\n", project.output, reason);
    if (reason.empty())
        print("An image may be anywhere in the project's folder; but in hidden folders, or hidden itself, only a .kpc, "
              "a new .bin or an existing image.\n"
              "Outside, wherever links lead, only a new .kpc or .bin, or an existing image.\n");
    return exitNotLinked;
}

ExitCode Build::link() {
    if (upToDate_.isIncludedBy(objects_, project_.output)) return refuseOutput(project_, isPartOfProject);
    LookAtObjects look = lookAt(objects_);
    // By a power failure, say. What the compilers have just made is the linker's to judge.
    std::erase_if(look.damaged, [&](size_t index) { return compiled_.contains(sources_[index]); });
    if (!look.damaged.empty()) {
        CJobQueue jobs(size_t(options_.jobCount), options_.verbose);
        for (size_t index : look.damaged)
            if (!compile(*sources_[index], jobs)) break;
        if (ExitCode failure = finish(jobs)) return failure;
        look = lookAt(objects_);
    }
    print("Linking...\n");
    warnOfServedFiles(look.pageSizes);

    // While the linker works nobody knows what the image is made of.
    if (record_.forget(project_.output) && !saveRecord()) return exitNotLinked;
    const std::string parts = imageParts(look.libraries);
    Command command = commands_.link(linkInputs_);
    // All folders are there now that a link may lead through.
    if (!isImagePlace(project_.output, project_.folder)) return refuseOutput(project_);
    int status = RunProcess(command);
    if (status == 0) {
        record_.set(librariesEntry, look.libraries);
        record_.set(project_.output, parts + '\t' + lastLink().value_or(""));
        saveRecord();
        return exitDone;
    }
    if (status > 0) print("LINK: error: process terminated abnormally (0x%x): %s\n", status, command.text());
    if (options_.verbose) printCommand(command, status);
    return exitNotLinked;
}
