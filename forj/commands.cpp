#include "forj/commands.h"

#include "common/tools/defines.h"
#include "system/files.h"
#include "system/path.h"

#include <algorithm>

namespace {

std::string programPath(const std::string& folder, const char* name) {
    const std::string path = folder + name;
    return files::isFile(path + ".exe") ? path + ".exe" : path;
}

std::vector<std::string> optionsIn(const std::string& platform, const std::string& project) {
    std::vector<std::string> options = harmlessOptions(splitOptions(platform));
    std::ranges::move(harmlessOptions(splitOptions(project)), std::back_inserter(options));
    return options;
}

}

Commands::Commands(const BuildOptions& options, const Project& project, const CPlatformDesc& platform)
    : options_(options), project_(project), platform_(platform), basicCompiler_(programPath(options.binFolder, "bevo")),
      cCompiler_(programPath(options.binFolder, "cevo")), linker_(programPath(options.binFolder, "bindo")),
      givenOptions_(optionsIn(platform.defines, project.defines)) {}

Command Commands::evaluate(const std::string& condition) const {
    Command command(basicCompiler_);
    command.addQuoted("-x" + condition);
    command.addQuoted("-i" + platform_.folder + "/inc");
    command.addQuoted("-p" + platform_.header);
    command.add(givenOptions_);
    if (project_.debug) command.add("-dDEBUG=1");
    return command;
}

std::vector<std::string> Commands::usualIncludeFolders() const {
    return {platform_.folder + "/inc", project_.libraryFolder, project_.folder};
}

std::vector<std::string> Commands::includeFolders() const {
    std::vector<std::string> folders = usualIncludeFolders();
    for (const std::string& option : givenOptions_)
        if (option[1] == 'i') folders.push_back(option.substr(2));
    return folders;
}

Command Commands::compile(const ProjectItem& source) const {
    Command command(source.isC() ? cCompiler_ : basicCompiler_);
    command.addQuoted(source.fullPath);
    command.addQuoted("-o" + source.object);
    command.addQuoted("-v" + platform_.version);
    command.addQuoted("-c" + std::to_string(platform_.codeBits));
    command.addQuoted("-a" + std::to_string(platform_.dataBits));
    command.addQuoted("-b" + std::string(path::withoutEndSeparators(options_.binFolder)));
    command.addQuoted("-t" + project_.temporaryFolder);
    for (const std::string& folder : usualIncludeFolders())
        command.addQuoted("-i" + folder);
    command.addQuoted("-p" + platform_.header);
    if (project_.libraryVersion) command.add("-dSRC_LIB_VER=" + std::to_string(project_.libraryVersion));
    if (project_.debug) {
        command.add("-z");
        command.add("-dDEBUG=1");
    }
    if (options_.noWarnings) command.add("-w");
    command.add(givenOptions_);
    if (source.isPage()) command.add("-h");
    return command;
}

std::vector<std::string> Commands::tools() const {
    std::vector<std::string> files{basicCompiler_, cCompiler_, linker_};
    const std::string folder(path::folderOf(files::target(basicCompiler_)));
    for (const char* library : {"system", "mofa", "modra", "basko", "celko"})
        files.push_back(folder + "lib" + library + ".so");
    return files;
}

std::string Commands::making(const ProjectItem& source) const {
    std::string text;
    const Command command = compile(source);
    for (const std::string& argument : command.arguments())
        if (argument != "-w") (text += argument) += '\t';
    return text;
}

std::vector<std::string> Commands::libraryFolders() const {
    return {platform_.folder + "/lib", options_.platformsFolder + "/lib"};
}

Command Commands::link(const std::vector<std::string>& inputs) const {
    Command command(linker_);
    command.addQuoted("-o" + project_.output);
    command.addQuoted("-p" + project_.database);
    for (const std::string& folder : libraryFolders())
        command.addQuoted("-l" + folder);
    command.add("-r" + std::to_string(*platform_.ram));
    command.add("-a" + std::to_string(*platform_.rom));
    command.addQuoted("-t" + platform_.version);
    if (!project_.name.empty()) command.addQuoted("-n" + project_.name); // "-n" alone would take the next argument
    if (options_.memoryReport) command.add("-m");
    if (project_.debug) command.add("-d");
    if (options_.verbose) command.add("-v");
    for (const std::string& input : inputs)
        command.addQuoted(input);
    return command;
}
