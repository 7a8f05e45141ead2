#include "testing/projects/workshop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/stat.h>

using namespace std::string_literals;
using testing::HasSubstr;

namespace {

// A cloned project lies in demo/, beside the user's own note.txt and the folders of `own`. The clone has a hook of the
// user's.
struct Trick {
    std::string settings;
    const char* source;
    std::vector<std::pair<const char*, const char*>> links; // in demo/, and where they lead
    const char* message;
};

constexpr const char* hook = "demo/.git/hooks/post-commit";
constexpr const char* own[] = {"models/a.kbs.obj", "texts/build.txt", "shop/database.pdb",
                               "shop/list.kpc",    "shop/list.bin",   hook};

std::string neighbours(const Workshop& workshop) {
    std::string all = files::readText(workshop.path("note.txt"));
    for (const char* folder : {"", "models", "texts", "shop"})
        all += " " + text::join(files::list(workshop.path(folder)), " ");
    for (const char* file : own)
        all += " " + files::readText(workshop.path(file));
    return all;
}

}

TEST(StrangersProjects, ChangeNothingOutsideTheirFolder) {
    constexpr const char* plain = "Sub Main()\nEnd Sub\n";
    const Trick tricks[] = {
        {"output=..\\note.txt\n", plain, {}, "-5\nunable to write '../note.txt'\n"},
        {"output=..\\new.txt\n", plain, {}, "-5\nunable to write '../new.txt'\n"},
        {"output=..\\shop\\list.kpc\n", plain, {}, "-5\nunable to write '../shop/list.kpc'\n"},
        {"output=..\\shop\\list.bin\n", plain, {}, "-5\nunable to write '../shop/list.bin'\n"},
        {"output=a.kpc\n", plain, {{"a.kpc", "../note.txt"}}, "-5\nunable to write 'a.kpc'\n"},
        {"output=a.kpc\n", plain, {{"a.kpc", "../new.txt"}}, "-5\nunable to write 'a.kpc'\n"},
        {"output=up\\note.txt\n", plain, {{"up", ".."}}, "-5\nunable to write 'up/note.txt'\n"},
        {"output=up\\..\\note.txt\n", plain, {{"up", "../bin"}}, "-5\nunable to write 'up/../note.txt'\n"},
        {"output=.git\\hooks\\post-commit\n", plain, {}, "-5\nunable to write '.git/hooks/post-commit'\n"},
        {"output=.GIT\\Hooks\\pre-push\n", plain, {}, "-5\nunable to write '.GIT/Hooks/pre-push'\n"},
        {"output=g\\post-commit\n", plain, {{"g", ".git/hooks"}}, "-5\nunable to write 'g/post-commit'\n"},
        // links through folders that the build makes
        {"output=d\\note.txt\n", plain, {{"d", "tmp/../.."}}, "-5\nunable to write 'd/note.txt'\n"},
        {"output=d\\new\\app.txt\n", plain, {{"d", "tmp/../.."}}, "-5\nunable to write 'd/new/app.txt'\n"},
        {"output=n\\..\\d\\note.txt\n", plain, {{"d", ".."}}, "-5\nunable to write 'n/../d/note.txt'\n"},
        {"output=n\\a.kpc\n", plain, {{"n/a.kpc", "../tmp/../../new.txt"}}, "-5\nunable to write 'n/a.kpc'\n"},
        {"output=a.kpc\n", plain, {{"a.kpc", "d/note.txt"}, {"d", "tmp/../.."}}, "-5\nunable to write 'a.kpc'\n"},
        {"output=..\\new.txt\0.kpc\n"s, plain, {}, "-5\nunable to write '../new.txt"},
        {"", plain, {{"tmp", "../models"}}, "-4\nunable to write 'tmp/a.kbs.obj': it was not made by a build\n"},
        {"", plain, {{"tmp", "../texts"}}, "-4\nunable to write 'tmp/build.txt': it was not made by a build\n"},
        {"", plain, {{"tmp", "../shop"}}, "-4\nunable to write 'tmp/database.pdb': it was not made by a build\n"},
        {"", plain, {{"tmp/build.txt", "../../note.txt"}}, "0\n"},
        {"", plain, {{"tmp/build.txt", "../../new.txt"}}, "0\n"},
        {"", plain, {{"tmp/database.pdb", "../../note.txt"}}, "0\n"},
        {"", plain, {{"tmp/a.kbs.obj", "../../note.txt"}}, "0\n"},
        {"", "Include \"/dev/zero\"\n", {}, "unable to read file '/dev/zero'"},
        {"defines=-p/dev/zero\n", plain, {}, "unable to read file '/dev/zero'"},
        {"defines=-io ../note.txt /o../note.txt -o ../new.txt \"-o\"../note.txt\n", plain, {}, "0\n"},
        {"defines=-f/dev/zero\n[file2]\npath=c.kc\ntype=c\n", plain, {{"h.kh", "a.kbs"}}, "-4\n"},
        {"", "Include \"h.kbh\"\n", {{"h.kbh", "/dev/zero"}}, "h.kbh'"},
        {"[file2]\npath=z.kbs\ntype=basic\n", plain, {{"z.kbs", "/dev/zero"}}, "z.kbs'"},
        {"[file2]\npath=z.kc\ntype=c\n", plain, {{"z.kc", "/dev/zero"}}, "z.kc(0) : error C0005: Access is denied.\n"},
        {"[file2]\npath=c.kc\ntype=c\n", plain, {{"h.kh", "/dev/zero"}}, "c.kc(1) : error C0005: Access is denied."},
        {"[file2]\npath=z.bmp\ntype=graphics\n", plain, {{"z.bmp", "/dev/zero"}}, "z.bmp'"},
        {"[file2]\npath=pipe.kbs\ntype=basic\n", plain, {}, "pipe.kbs'"},
        {"[file2]\npath=pipe.kbs\ntype=graphics\n", plain, {}, "pipe.kbs'"},
        {"", plain, {{"demo.kprusr", "/dev/zero"}}, "0\n"},
        {"", plain, {{"tmp/build.txt", "/dev/zero"}}, "tmp/build.txt: Access is denied."},
    };
    for (const Trick& trick : tricks) {
        Workshop workshop;
        workshop.useRealTools();
        workshop.write("note.txt", "my note");
        workshop.write("demo/a.kbs", trick.source);
        workshop.write("demo/c.kc", "#include \"h.kh\"\n");
        for (const char* file : own)
            workshop.write(file, "mine");
        workshop.write("demo/demo.kpr",
                       text::format("[project]\nplatform=P1\n%s[file1]\npath=a.kbs\ntype=basic\n", trick.settings));
        mkfifo(workshop.path("demo/pipe.kbs").c_str(), 0600);
        std::string what = trick.settings;
        for (const auto& [name, target] : trick.links) {
            files::makeFolders(path::folderOf(workshop.path("demo/") + name));
            std::filesystem::create_symlink(target, workshop.path("demo/") + name);
            ((what += name) += " -> ") += target;
        }
        const std::string before = neighbours(workshop);
        EXPECT_THAT(workshop.build(), HasSubstr(trick.message)) << what << trick.source;
        EXPECT_EQ(neighbours(workshop), before) << what;
    }
}

TEST(StrangersProjects, MayHaveTheirImageAndTemporaryFilesElsewhere) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("elsewhere/keep", "");
    std::filesystem::create_directory_symlink("../elsewhere", workshop.path("demo/tmp"));
    for (const char* output : {"..\\elsewhere\\app.kpc", "..\\elsewhere\\firmware.rom", ".build\\app.bin"}) {
        workshop.write("demo/demo.kpr",
                       text::format("[project]\nplatform=P1\noutput=%s\n[file1]\npath=a.kbs\ntype=basic\n", output));
        EXPECT_THAT(workshop.build({"-r"}), HasSubstr("0\nCompiling a.kbs...\nLinking...\n")) << output;
        std::filesystem::copy(workshop.path("elsewhere/app.kpc"), workshop.path("elsewhere/firmware.rom"),
                              std::filesystem::copy_options::skip_existing);
    }
    EXPECT_TRUE(files::isFile(workshop.path("elsewhere/database.pdb")));

    // Records of earlier versions have no mark, and begin with whatever file comes first.
    const std::string record = workshop.path("elsewhere/build.txt");
    const std::string unmarked = text::split(files::readText(record), '\n').at(1) + "\n";
    EXPECT_THAT(unmarked, testing::StartsWith("../elsewhere/app.kpc\ttmp/a.kbs.obj"));
    files::replace(record, unmarked);
    EXPECT_THAT(workshop.build(), HasSubstr("0\n"));
}

// Hidden files of others that only the user may read, such as keys. But a project may lie in a hidden folder itself,
// package managers and git-annex link to hidden ones, and a strict umask makes everything private.
TEST(StrangersProjects, TakeNoSecretOfTheUserIntoTheImage) {
    using std::filesystem::perms;
    constexpr const char* refusal = "only you may read it\n";
    struct Case {
        const char* item;
        const char* file; // in the user's home folder, like the project
        bool isTaken;
        perms mode = perms::owner_read | perms::owner_write;
        const char* project = "work/demo/";
        bool isEverythingPrivate = false;
        const char* type = "graphics";
    };
    const Case cases[] = {
        {"..\\..\\.ssh\\key", ".ssh/key", false},
        {"..\\..\\.ssh\\key", ".ssh/key", false, perms(0600), "work/demo/", false, "html"},
        {"..\\..\\.SSH\\Key", ".ssh/key", false},
        {"..\\..\\.ssh\\key.pub", ".ssh/key.pub", true, perms(0644)},
        {"link", ".ssh/key", false},
        {"..\\.env", "work/.env", false},
        {"..\\logo.png", "work/logo.png", true},
        {".cache\\logo.png", "work/demo/.cache/logo.png", true},
        {".ssh\\key", ".ssh/key", false, perms(0600), ""},
        {"link", "work/.git/annex/objects/1", true, perms(0400)},
        {"link", ".local/share/store/node_modules/x/x.png", true},
        {"..\\logo.png", ".local/share/logo.png", true, perms(0600), ".local/share/demo/"},
        {"..\\.config\\token", ".config/token", false, perms(0600), ".config-of-projects/"},
        {"..\\.shared\\logo.png", "work/.shared/logo.png", true, perms(0600), "work/demo/", true},
        {"..\\..\\.ssh\\key", ".ssh/key", false, perms(0600), "work/demo/", true},
    };
    for (const Case& each : cases) {
        Workshop workshop;
        workshop.useRealTools();
        workshop.write("demo/empty", ""); // where it runs
        const std::string folder = std::string("home/") + each.project, file = std::string("home/") + each.file;
        workshop.write(folder + "a.kbs", "Sub Main()\nEnd Sub\n");
        workshop.write(folder + "demo.kpr", text::format("[project]\nplatform=P1\n[file1]\npath=a.kbs\ntype=basic\n"
                                                         "[file2]\npath=%s\ntype=%s\n",
                                                         each.item, each.type));
        workshop.write(file, "x");
        std::filesystem::permissions(workshop.path(file), each.mode);
        if (each.item == std::string_view("link"))
            std::filesystem::create_symlink(workshop.path(file), workshop.path(folder + "link"));
        if (each.isEverythingPrivate)
            for (const char* each : {"home", "home/work", "home/work/demo"})
                std::filesystem::permissions(workshop.path(each), perms::owner_all);
        std::vector<std::string> command = workshop.command();
        command[1] = workshop.path(folder + "demo.kpr");
        command.insert(command.begin(), {"/usr/bin/env", "HOME=" + workshop.path("home")});
        const std::string result = workshop.run(command);
        EXPECT_THAT(result, HasSubstr(each.isTaken ? "0\nCompiling" : refusal))
            << each.file << " as " << each.item << ", " << each.type;
    }
}

TEST(StrangersProjects, MayUseTheLibrariesOfAnyInstallationButTheirOwn) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("demo/demo.kpr", "[project]\nplatform=P1\n[file1]\npath=a.kbs\ntype=basic\n"
                                    "[file2]\npath=..\\.kavor\\src\\x.font\ntype=font\n");
    std::filesystem::rename(workshop.path("plat"), workshop.path(".kavor"));
    workshop.write(".kavor/src/x.font", "x");
    std::filesystem::permissions(workshop.path(".kavor/src/x.font"), std::filesystem::perms::owner_read);
    std::filesystem::create_symlink("../.kavor", workshop.path("demo/Platforms"));
    std::vector<std::string> command = workshop.command();
    command[3] = "-p" + workshop.path(".kavor");
    EXPECT_THAT(workshop.run(command), testing::StartsWith("0\n"));
    command[3] = "-p" + workshop.path("demo/Platforms");
    EXPECT_THAT(workshop.run(command), HasSubstr("only you may read it\n"));
}
