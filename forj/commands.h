#pragma once
// What the compilers and the linker are told.

#include "common/platforms/description.h"
#include "forj/command.h"
#include "forj/options.h"
#include "forj/project.h"

class Commands {
public:
    Commands(const BuildOptions& options, const Project& project, const CPlatformDesc& platform);

    Command evaluate(const std::string& condition) const; // exits with the condition's value
    Command compile(const ProjectItem& source) const;
    std::vector<std::string> includeFolders() const; // in the order of the search, also those of further options
    std::vector<std::string> libraryFolders() const;
    Command link(const std::vector<std::string>& inputs) const;

    // The programs that these lines start, and the libraries that they load.
    std::vector<std::string> tools() const;
    // The arguments that decide what an object contains: all but those that only change what is printed.
    std::string making(const ProjectItem& source) const;

private:
    std::vector<std::string> usualIncludeFolders() const;

    const BuildOptions& options_;
    const Project& project_;
    const CPlatformDesc& platform_;
    const std::string basicCompiler_, cCompiler_, linker_;
    const std::vector<std::string> givenOptions_; // by the platform and the project
};
