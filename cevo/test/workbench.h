#pragma once
// A folder in which the compiler is run, with the test machine's platform as "p.kph".

#include "cevo/test/in_process.h"
#include "system/path.h"
#include "system/properties.h"
#include "testing/files/locations.h"
#include "testing/machine/program_machine.h"
#include "testing/parsing/agreement.h"

#include <gmock/gmock.h>

class Workbench : public testing::Test {
protected:
    Workbench() { write("p.kph", ProgramMachine::platformHeader()); }

    void write(const std::string& name, std::string_view text) {
        files::makeFolders(path::folderOf(folder / name));
        files::replace(folder / name, text);
    }

    // The exit code and the output, without the folder's name: "-2 t.kc(1) : error ...".
    std::string run(std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), programPath("cevo"));
        const process::Result result = start(arguments);
        return text::format("%d %s", result.exitCode, shortened(result.output));
    }
    virtual process::Result start(const std::vector<std::string>& command) {
        return runCompilerInProcess(command, folder / "");
    }

    // From t.kc to t.obj.
    std::string compile(std::string_view source, std::vector<std::string> options = {}) {
        write("t.kc", source);
        const bool hasPlatform = options == std::vector<std::string>{"-pp.kph"},
                   isPlain = hasPlatform || options.empty();
        options.insert(options.begin(), {"t.kc", "-ot.obj"});
        const std::string outcome = run(options);
        if (isPlain && outcome.starts_with("0 ")) askLanguageService(source, hasPlatform);
        return outcome;
    }
    void askLanguageService(std::string_view source, bool hasPlatform) const {
        LanguageParsing header(servedBasic, nullptr, folder / "p.kph", 2);
        if (hasPlatform) header.parse(files::readText(header.path));
        const std::string before = files::currentFolder();
        files::changeFolder(folder / ""); // as for the compiler
        EXPECT_EQ(disagreementOn({folder / "t.kc", folder / "t.obj", header.module, 2}), "") << source;
        files::changeFolder(before);
    }

    std::string shortened(std::string text) const {
        for (size_t at; (at = text.find(folder / "")) != text.npos;)
            text.erase(at, (folder / "").size());
        return text;
    }

    Ref<IMofaFile> object(const std::string& name = "t.obj") const {
        const auto file = com::create<IMofaFile>(u"mofa.mofafile");
        com::check(file->Load(Bstr(folder / name)));
        return file;
    }

    TemporaryFolder folder;
};
