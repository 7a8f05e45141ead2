#include "vexa/forms/test/forms.h"

#include <gmock/gmock.h>

namespace vexa {
namespace {

struct ForeignForms : testing::Test, Forms {
    void openAndAnswer(const std::string& project, bool isTrusted) {
        ide.user.answers = {isTrusted};
        openProjectFile(project);
        EXPECT_THAT(takeHeard(), testing::ElementsAre(testing::EndsWith("lie?\n" + ide.home / "demo/Platforms")));
    }
};

TEST_F(ForeignForms, RunOnlyWhenTheUserAgrees) {
    addHandler("kv", "external.FileManager.WriteFile('" + ide.home / "note.txt" + "', 'ran');" + kvScript, kvPage);
    const std::string project = writeProject({{"a.kv.xtxt", "abc"}, {"b.kv.xtxt", "def"}});
    std::string items = files::readText(project);
    for (const char* name : {"path=a", "path=b"})
        items.insert(items.find(name), "opened=yes\n");
    files::replace(project, items);
    std::filesystem::copy(platforms / "", ide.home / "demo/Platforms",
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::copy_symlinks);

    openAndAnswer(project, false);
    for (const char* name : {"a.kv.xtxt", "b.kv.xtxt"})
        EXPECT_FALSE(dynamic_cast<CXTextDoc*>(app().documents.OpenDocumentByPath(name)));
    EXPECT_EQ(app().documents.all().size(), 2u);
    EXPECT_FALSE(files::isFile(ide.home / "note.txt"));
    Ide::run(Command::closeProject);

    openAndAnswer(project, true);
    open("a.kv.xtxt");
    EXPECT_TRUE(files::isFile(ide.home / "note.txt"));
    ide.quit();
    ide.start();
    openProjectFile(project);
    open("b.kv.xtxt");
    EXPECT_THAT(takeHeard(), testing::IsEmpty());
}

}
}
