#include "vexa/forms/test/forms.h"
#include "vexa/project/commands/items.h"

#include <QFileDialog>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace vexa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct External : testing::Test, Forms {
    CXTextDoc& showWith(const std::string& moreScript = {}) {
        addHandler("kv", kvScript + moreScript, kvPage);
        openProject({{"a.kv.xtxt", "abc"}, {"b.kv.xtxt", "def"}, {"c.constants.xtxt", ""}, {"main.kbs", ""}});
        return show("a.kv.xtxt");
    }
    static void expectAll(CXTextDoc& form, const Files& cases) {
        for (const auto& [code, value] : cases)
            EXPECT_EQ(inScript(form, code), value) << code;
    }
};

TEST_F(External, AnswersScriptAndPageAlike) {
    CXTextDoc& form = showWith();
    app().documents.openBehind(*app().project->FindItem("main.kbs"));
    const Files cases{
        {"external.filename", "a.kv.xtxt"},
        {"external.FilePath", form.path()},
        {"external.IsNewFile", "false"},
        {"external.Project.ProjectName", "demo"},
        {"external.ProjectItem.Format", "kv"},
        {"external.WatchedFiles = 'a|b', external.WatchedFiles", "a|b"},
        {"external.XTextFiles('KV').Count", "2"},
        {"external.XTextFiles('kv').Item(1)", "b.kv.xtxt"},
        {"external.XTextFiles('kv').Item(-1)", "throws"},
        {"external.XTextFiles('none').IsEmpty", "true"},
        {"external.LoadXText('b.kv.xtxt').v", "def"},
        {"external.LoadXText('a.kv.xtxt') === external.Data", "true"},
        {"external.LoadXText('main.kbs')", "undefined"},
        {"external.LoadXText('absent')", "undefined"},
        {"external.CreateObject('plix.plixfile').ItemCount", "0"},
        {"external.CreateObject('no.such')", "throws"},
        {"external.CloseDialog(1)", "throws"},
    };
    for (const auto& [code, value] : cases) {
        EXPECT_EQ(inScript(form, code), value) << code;
        EXPECT_EQ(inPage(form, code), value) << code;
    }
    EXPECT_THAT(takeHeard(), IsEmpty());
}

TEST_F(External, APrintedLineLeadsBackToItsForm) {
    addHandler("kv", "", kvPage);
    files::replace(handlerFile("kv/s.js"), kvScript + R"(
        function external::OnOutputLineSelected(d) { external.Print("sel " + d, 0); }
        external.ClearOutput(); external.Print("", 1); external.Print("hi", 7);)");
    files::replace(handlerFile("kv/p.html"), kvPage);
    openProject({{"a.kv.xtxt", "abc"}, {"main.kbs", ""}});
    app().output->Print("old");
    const std::string path = open("a.kv.xtxt").path();
    EXPECT_EQ(output(), path + " : hi\n");

    app().documents.OpenDocumentByPath("main.kbs");
    app().frame().pane(Command::outputPane).ShowPane(true);
    QTest::mouseClick(outputWindow().viewport(), Qt::LeftButton, {}, {40, 6});
    QTest::mouseDClick(outputWindow().viewport(), Qt::LeftButton, {}, {40, 6});
    EXPECT_EQ(output(), path + " : hi\n" + path + " : sel 7\n");
    EXPECT_EQ(app().documents.GetActiveDocument()->path(), path);
}

TEST_F(External, DeletesTheImageButNoSource) {
    CXTextDoc& form = showWith();
    files::replace(pathOf("demo.kpc"), "image");
    inScript(form, "external.DeleteOutputFile()");
    EXPECT_FALSE(files::exists(pathOf("demo.kpc")));

    inScript(form, "external.Project.OutputRelativePath = 'main.kbs', external.DeleteOutputFile()");
    EXPECT_THAT(app().project->imagePath(), testing::EndsWith("/main.kbs"));
    EXPECT_TRUE(files::exists(pathOf("main.kbs")));
}

TEST_F(External, AWatcherFollowsAnotherForm) {
    CXTextDoc& watcher = showWith(R"(var log = [];
        function external::OnFileChanged(name) { log.push(name + " " + external.LoadXText(name).v); })");
    CXTextDoc& watched = show("b.kv.xtxt");
    inScript(watcher, R"(external.WatchedFiles = "x|folder\\B.KV.XTXT")");
    inPage(watched, "external.Data.v = 'unsaved', external.Modified = true");
    EXPECT_EQ(inScript(watcher, "log.splice(0)"), "b.kv.xtxt unsaved");
    EXPECT_EQ(inScript(watched, "log.length"), "0");

    ide.user.answers = {false};
    app().documents.close(watched);
    EXPECT_TRUE(eventually([&] { return inScript(watcher, "log") == "b.kv.xtxt def"; }));
}

TEST_F(External, AFormThatAnswersItsOwnChangeComesToRest) {
    CXTextDoc& form = showWith(R"(var heard = 0; external.WatchedFiles = external.FileName;
        function external::OnFileChanged(name) { ++heard; external.Modified = true; })");
    EXPECT_EQ(inScript(form, "external.Modified = true, heard"), "1");
}

TEST_F(External, HearsOfAddedAndRemovedFiles) {
    CXTextDoc& form = showWith(R"(var log = [];
        function note(sign, name, handler) { log.push(sign + name + " " + external.XTextFiles(handler).Count); }
        function external::OnProjectFileAdded(name, handler) { note("+", name, handler); }
        function external::OnProjectFileRemoved(name, handler) { note("-", name, handler); }
        external.Modified = external.IsNewFile;)");
    files::replace(pathOf("new.xtxt"), "");
    ASSERT_TRUE(AddFileToProject({"project", "new.xtxt", "xtext", "kv"}));
    CXTextDoc& added = open("new.xtxt");
    EXPECT_TRUE(added.IsModified());
    EXPECT_TRUE(eventually([&] { return inScript(form, "log") == "+new.xtxt 3"; }));
    EXPECT_EQ(inScript(added, "log.length"), "0");
    RemoveItem(*app().project->FindItem("main.kbs"));
    RemoveItem(*app().project->FindItem("b.kv.xtxt"));
    EXPECT_TRUE(eventually([&] { return inScript(form, "log") == "+new.xtxt 3,-b.kv.xtxt 2"; }));
}

TEST_F(External, FilesThatLoadEachOtherComeToAnEnd) {
    addHandler("pair", "function Encode(d) {} function Decode(t) { return t + '>' + external.LoadXText(t); }", "");
    openProject({{"a.pair.xtxt", "b.pair.xtxt"}, {"b.pair.xtxt", "a.pair.xtxt"}});
    EXPECT_EQ(inScript(show("a.pair.xtxt"), "external.Data"), "b.pair.xtxt>a.pair.xtxt>undefined");
}

TEST_F(External, ReadsWritesAndFindsFiles) {
    CXTextDoc& form = showWith("var files = external.FileManager;");
    const std::string projects = CPlatformPaths::asFolder(app().preferences.ProjectsPath);
    files::makeFolders(handlerFile("kv/folder.txt"));
    files::replace(handlerFile("kv/long.txt"), "\xEF\xBB\xBF\xE9 and more");
    expectAll(form,
              {
                  {"files.BaseFolder + ' ' + files.Folder", "*PRJ " + projects},
                  {"files.FindNext()", "throws"},
                  {"files.BaseFolder = '', files.Folder", projects},
                  {"files.BaseFolder = '*project/a/../b', files.Folder", projects + "b"},
                  {"files.BaseFolder = '*PLATFORM', files.Folder", platforms / ""},
                  {"files.BaseFolder = '*XTEXTS/a', files.Folder", "*XTEXTS/a"},
                  {"files.BaseFolder = '*xtext', external.FileDialog.Folder", handlerFile("kv/")},
                  {R"(files.WriteFile('*XTEXTROOT\\kv\\long.txt', files.ReadFile('long.txt')[0] + 'é'))", "undefined"},
                  {"files.WriteFile('*XTEXT//new.txt', 'x'), files.ReadFile(files.Folder + 'new.txt')", "x"},
                  {"[files.FindFirst('*.txt'), files.FindNext(), !files.FindNext()]", "long.txt,new.txt,true"},
                  {"[!files.FindFirst('folder.*'), !files.FindNext(), !files.FindFirst('')]", "true,true,true"},
                  {"files.ReadFile('absent')", "throws"},
                  {"files.WriteFile('absent/a', '')", "throws"},
                  {"files.CopyFile('new.txt', 'b')", "throws"},
              });
    EXPECT_EQ(files::readText(handlerFile("kv/long.txt")), "\xE9é");
}

TEST_F(External, AsksForAFile) {
    CXTextDoc& form =
        showWith("var dialog = external.FileDialog; dialog.BaseFolder = '*XTEXT'; dialog.Title = 'Pick';");
    DialogAnswers answers;
    answers.expect("Pick", [](QWidget& window) {
        auto& dialog = dynamic_cast<QFileDialog&>(window);
        EXPECT_EQ(dialog.nameFilters().join('|'), "All (*)|Texts (*.txt *.log)");
        EXPECT_EQ(dialog.selectedNameFilter(), "Texts (*.txt *.log)");
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText("notes");
        click(dialog, "Save");
    });
    answers.expect("Pick", [](QWidget& dialog) { click(dialog, "Cancel"); });
    expectAll(form, {
                        {"dialog.Filter = 'a|b|', dialog.Filter", "a|b||"},
                        {"dialog.Filter = '', dialog.Filter + dialog.IsOpen", "true"},
                        {"dialog.Filter = 'All (*.*)|*.*|Texts|*.txt;*.log', dialog.Filter.slice(-5)", "log||"},
                        {"dialog.FilterIndex = 1, dialog.DefaultExt = 'txt', dialog.IsOpen = false", "false"},
                        {"dialog.Show() + dialog.FileName", "true" + handlerFile("kv/notes.txt")},
                        {"dialog.Show() + dialog.FileName", "false" + handlerFile("kv/notes.txt")},
                    });
}

TEST_F(External, ADialogWorksOnItsDocument) {
    CXTextDoc& form = showWith();
    files::replace(handlerFile("kv/d.html"), R"(<script>external.DialogArguments.seen = "<?%external.FileName?>";
        external.Data.n = 9; external.Modified = true; external.CloseDialog(5);</script>)");
    const std::string showIt =
        "(given => external.ShowDialog('d.html', 'D', given) + given.seen + external.Data.n)({})";
    EXPECT_EQ(inPage(form, showIt), "5a.kv.xtxt9");
    EXPECT_EQ(inScript(form, showIt), "5a.kv.xtxt9");
    EXPECT_TRUE(form.IsModified());

    EXPECT_EQ(inPage(form, "external.ShowDialog('absent.html', 'D', 0)"), "2");
    EXPECT_THAT(takeHeard(), ElementsAre(testing::EndsWith("absent.html(1)\nUnable to open file\n")));
}

TEST_F(External, ADialogsPageIsFoundWhereTheFormsBaseIs) {
    addHandler("kv", kvScript, "<head><base href='<?%BaseDir?>sub/'></head>");
    files::makeFolders(handlerFile("kv/sub"));
    files::replace(handlerFile("kv/sub/d.html"), "<script>external.CloseDialog(6)</script>");
    openProject({{"a.kv.xtxt", ""}});
    EXPECT_EQ(inPage(show("a.kv.xtxt"), "external.ShowDialog('d.html', 'D', 0)"), "6");
}

TEST_F(External, ARunningCallOutlivesItsDocument) {
    CXTextDoc* form = &showWith();
    files::replace(handlerFile("kv/d.html"), "<p>Waiting</p>");
    DialogAnswers answers;
    answers.expect("D", [&](QWidget&) { app().documents.reload(*form); });
    start(*form, "Sexternal.ShowDialog('d.html', 'D', external.Data) + external.FileName");
    EXPECT_THAT(output(), testing::HasSubstr("=2a.kv.xtxt"));

    app().documents.close(*form);
    form = &show("a.kv.xtxt");
    answers.expect("D", [&](QWidget&) { app().documents.close(*form); });
    start(*form, "Pexternal.ShowDialog('d.html', 'D', external.Data)");
    EXPECT_TRUE(eventually([] { return app().documents.all().empty() && !QApplication::activeModalWidget(); }));
    EXPECT_EQ(inPage(show("a.kv.xtxt"), "external.Data.v"), "abc");
}

}
}
