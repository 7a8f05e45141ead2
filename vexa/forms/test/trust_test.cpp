#include "vexa/forms/test/forms.h"

#include <gmock/gmock.h>

namespace vexa {
namespace {

struct ForeignForms : testing::Test, Forms {
    // The question comes while the project opens.
    void expectQuestion(Qt::Key answer) {
        user.expect("VEXA", [this, answer](QWidget& question) {
            EXPECT_THAT(labelsOf(question).toStdString(), testing::HasSubstr(ide.home / "demo/Platforms\n"));
            EXPECT_FALSE(files::isFile(ide.home / "note.txt"));
            press(answer);
        });
    }
    DialogAnswers user;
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

    expectQuestion(Qt::Key_Return); // which is "No"
    openProjectFile(project);
    EXPECT_TRUE(user.areGiven());
    for (const char* name : {"a.kv.xtxt", "b.kv.xtxt"})
        EXPECT_FALSE(dynamic_cast<CXTextDoc*>(app().documents.OpenDocumentByPath(name)));
    EXPECT_EQ(app().documents.all().size(), 2u);
    EXPECT_FALSE(files::isFile(ide.home / "note.txt"));
    Ide::run(Command::closeProject);

    expectQuestion(Qt::Key_Y);
    openProjectFile(project);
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
