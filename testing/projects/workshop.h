#pragma once
// A project, a platform and a folder of tools to build with. The tools are shell scripts, for tests that look at how
// they are run.

#include "system/files.h"
#include "system/path.h"
#include "system/process.h"
#include "system/text.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <filesystem>
#include <fstream>

// "4711\n". It may end while its status is read.
inline bool isRunning(const std::string& process) {
    std::ifstream file("/proc/" + std::to_string(text::leadingNumber(process)) + "/stat");
    std::string status; // 4711 (sleep) S 4710
    return std::getline(file, status) && status.find(") Z ") == std::string::npos;
}

class Workshop {
public:
    Workshop() {
        write("plat/P1/p.kp", "[platform]\nversion=1.0\nram=48K\nrom=1 M\ncodebits=24\ndatabits=32\n"
                              "defines=/dPLAT=1 -o../note.txt main.kbs\n");
        write("plat/P1/p.kph", "");
        for (const char* name : {"bevo", "cevo", "bindo"})
            tool(name, "exit 0");
    }

    std::string path(std::string_view name) const { return folder_ / name; }
    void write(const std::string& name, std::string_view text) const {
        files::makeFolders(path::folderOf(path(name)));
        files::replace(path(name), text);
    }
    void tool(const std::string& name, std::string_view script) const {
        write("bin/" + name, "#!/bin/sh\n" + std::string(script) + "\n");
        std::filesystem::permissions(path("bin/" + name), std::filesystem::perms::all);
    }
    // [project], then [file1], [file2], ... of these lines
    void project(std::string settings, const std::vector<std::string>& items) const {
        settings = "[project]\nplatform=P1\noutput=output.kpc\n" + settings;
        for (size_t number = 1; number <= items.size(); ++number)
            settings += "\n[file" + std::to_string(number) + "]\n" + items[number - 1];
        write("demo/demo.kpr", settings);
    }

    void useRealTools() { binFolder_ = binFolder(); }
    void useScripts() { binFolder_ = folder_ / "bin"; }

    std::vector<std::string> command(const std::vector<std::string>& options = {}) const {
        std::vector<std::string> arguments{programPath("forj"), path("demo/demo.kpr"), "-b" + binFolder_,
                                           "-p" + path("plat")};
        arguments.insert(arguments.end(), options.begin(), options.end());
        return arguments;
    }
    // The exit code and the output, in which the workshop's folder is called /w.
    std::string build(const std::vector<std::string>& options = {}) const { return run(command(options)); }
    std::string run(const std::vector<std::string>& arguments) const {
        process::Result result = process::run(arguments, path("demo"));
        return std::to_string(result.exitCode) + "\n" + text::replaceAll(result.output, path(""), "/w/");
    }

private:
    const TemporaryFolder folder_;
    std::string binFolder_ = folder_ / "bin";
};
