#include "vexa/project/test/project_test.h"

#include "system/calls.h"
#include "vexa/core/recent_projects.h"
#include "vexa/project/document/project_lock.h"

#include <sys/stat.h>

namespace vexa {
namespace {

using Opening = ProjectTest;

TEST_F(Opening, ShowsEachSampleWithoutErrorsAndLeavesItAsItWas) {
    app().documents.GetTemplateByKind("xtext").createDocument =
        app().documents.GetTemplateByKind("text").createDocument;
    for (const std::string& entry : files::list(sourcePath("samples"))) {
        if (!entry.ends_with('/')) continue;
        SCOPED_TRACE(entry);
        const std::string path = ide.copyOf("samples/" + entry.substr(0, entry.size() - 1)),
                          before = files::readText(path);
        files::remove(path + "usr");
        ASSERT_TRUE(ide.open(path));
        EXPECT_THAT(openDocuments(), StartsWith("main.k"));
        for (const Ref<IPlixItem>& source : app().project->items())
            EXPECT_EQ(browserFileOf(*source) ? errorCount(*source) : 0, 0u) << fileNameOf(*source);
        EXPECT_EQ(recentProjects().front(), path);
        ASSERT_TRUE(ide.run(Command::closeProject));
        EXPECT_EQ(files::readText(path), before);
        EXPECT_THAT(files::readText(path + "usr"), HasSubstr("watch=a, b"));
    }
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(Opening, GivesTheLanguagesThePlatformsWordsUntilTheProjectCloses) {
    const auto words = [](EKvLang language, size_t list) {
        return " " + app().languages[language].keywordLists.at(list);
    };
    ASSERT_TRUE(ide.open(writeProject()));
    EXPECT_THAT(words(EKvLang_Basic, 1), HasSubstr(" on_sys_init "));
    EXPECT_THAT(words(EKvLang_Basic, 2), HasSubstr(" str "));
    EXPECT_THAT(words(EKvLang_Basic, 3), HasSubstr(" display "));
    EXPECT_THAT(words(EKvLang_Basic, 4), HasSubstr(" sys.debugprint "));
    EXPECT_THAT(words(EKvLang_Basic, 5), HasSubstr(" sys.timer "));
    EXPECT_THAT(words(EKvLang_Basic, 7), HasSubstr(" color_red "));
    EXPECT_THAT(words(EKvLang_C, 8), HasSubstr(" COLOR_RED "));
    ide.run(Command::closeProject);
    EXPECT_EQ(words(EKvLang_Basic, 1), " ");
}

TEST_F(Opening, RepairsWhatTheMakeUtilityNeeds) {
    const std::string path = writeProject();
    write("p/p.kpr",
          "[project]\nplatform=TP\noutput=p.kpc\ntransport=old\ndefines=/dMY=1\n[file1]\npath=main.kbs\ntype=basic\n");
    ASSERT_TRUE(ide.open(path));
    EXPECT_THAT(heard(), ElementsAre("Invalid project transport, falling back to default transport..."));
    EXPECT_TRUE(app().project->IsModified());
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    for (const char* line : {"src_lib_ver=2.0", "transport=udp", "defines=/dA=0 /dB=5 /dMY=1"})
        EXPECT_THAT(read("p/p.kpr"), HasSubstr(line));
    ide.run(Command::closeProject);
    EXPECT_TRUE(ide.open(path));
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(Opening, LetsTheBrowserSeeWhatTheCompilersSee) {
    const std::string path = writeProject("[address1]\ntransport=udp\naddress=192.168.1.5\n", R"(include "own.kbh"
include "both.kbh"
include "shared.kbh"
#if FIXED <> 7 Or B <> 5 Or SRC_LIB_VER <> 131072 Or DEBUG <> 1
  Dim v As nothing_known
#endif
)");
    write("p/p.kpr", text::replaceAll(read("p/p.kpr"), "[project]\n", "[project]\ndebug=on\n"));
    write("platforms/TP/inc/own.kbh", "#define OWN 1\n");
    write("platforms/inc/shared.kbh", "#if OWN + FROM_LIBRARY <> 2\n  Dim v As nothing_known\n#endif\n");
    write("platforms/src/2.0/both.kbh", "#define FROM_LIBRARY 1\n");
    write("p/both.kbh", "Dim v As nothing_known\n");
    ASSERT_TRUE(ide.open(path));
    EXPECT_EQ(errorCount(*item("main.kbs")), 0u);
    app().projects->setDebugMode(false);
    EXPECT_NE(errorCount(*item("main.kbs")), 0u);
    write("p/main.kbs", "#if FIXED = 7\n  Dim v As nothing_known\n#endif\n");
    browserFileOf(*item("main.kbs"))->Invalidate(0);
    EXPECT_NE(errorCount(*item("main.kbs")), 0u);
}

TEST_F(Opening, LetsTheBrowserSeeTheHeadersThatOptionsName) {
    const std::string path = writeProject("[file2]\npath=c.kc\ntype=c\n"
                                          "[file3]\npath=boards\\board.kbh\ntype=header\n",
                                          "include \"relays.kbh\"\n#if LAMPS + RELAYS <> 6\n  Dim v As nothing_known\n"
                                          "#endif\n");
    write("p/p.kpr", text::replaceAll(read("p/p.kpr"), "defines=", "defines=-f types.kh -iboards "));
    write("platforms/TP/tp.kp", text::replaceAll(read("platforms/TP/tp.kp"), "defines=", "defines=-pboard.kbh "));
    write("p/boards/board.kbh", "#define LAMPS 4\nConst first_lamp = 0\n");
    write("p/boards/relays.kbh", "#define RELAYS 2\n");
    write("p/types.kh", "typedef unsigned char U8;\n");
    write("p/c.kc",
          "U8 lamps[LAMPS];\n#if LAMPS != 4\nint x = nowhere;\n#endif\nvoid f() { lamps[first_lamp] = 1; }\n");
    ASSERT_TRUE(ide.open(path));
    for (const char* name : {"main.kbs", "c.kc", "board.kbh"})
        EXPECT_EQ(errorCount(*item(name)), 0u) << name;
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    write("p/boards/board.kbh", "#define LAMPS 5\n");
    browserFileOf(*item("board.kbh"))->Invalidate(0);
    EXPECT_NE(errorCount(*item("main.kbs")), 0u);
    EXPECT_NE(errorCount(*item("c.kc")), 0u);
}

TEST_F(Opening, FailsWithAMessageAndLeavesNothingBehind) {
    const std::string good = writeProject(), bad = ide.home / "p/bad.kpr";
    const std::string noPlatform =
        "Project file refers to invalid or non-existent platform\n" + ide.home / "platforms/";
    const std::pair<std::string, std::string> cases[] = {
        {"", "Error while loading project " + bad + "\nunable to open file '" + bad + "'"},
        {files::readText(sourcePath("samples/counter/counter.png")), noPlatform},
        {"[project]\nplatform=unknown\n", noPlatform + "unknown"},
        {"[project]\nplatform=../platforms/TP\n", noPlatform + "../platforms/TP"},
        {"[project]\nplatform=mute\n", noPlatform + "mute"},
        {"[project]\nplatform=broken\n", "Fatal error: unable to create transport object"},
        {"[project]\nplatform=TQ\nname=throws\n", "Error while loading project " + bad + "\nno room"},
    };
    Listening listening;
    app().projectEvents.opened.listen(listening, [] {
        if (com::get(app().project->file(), &IPlixFile::get_ProjectName) == "throws")
            throw std::runtime_error("no room");
    });
    for (const auto& [content, message] : cases) {
        ASSERT_TRUE(ide.open(good));
        if (!content.empty()) files::replace(bad, content);
        EXPECT_FALSE(ide.open(bad));
        EXPECT_THAT(heard(), ElementsAre(message));
        EXPECT_TRUE(content.empty() || files::readText(bad) == content);
        EXPECT_EQ(app().session.state(), State::noProject);
        EXPECT_FALSE(app().project || app().target || files::exists(ide.home / "p/vexa."));
        EXPECT_TRUE(app().frame().updatesEnabled() && !QApplication::overrideCursor());
    }
}

TEST_F(Opening, IsRefusedOnlyWhileAnotherHoldsTheLock) {
    const std::string path = writeProject(), lockFile = write("p/vexa.", "left behind");
    write("p/vexa", "the user's");
    ProjectLock other;
    ASSERT_TRUE(other.acquire(ide.home / "p/"));
    EXPECT_FALSE(ide.open(path));
    EXPECT_THAT(heard(), ElementsAre("Project " + path + " is already opened in VEXA"));
    EXPECT_TRUE(files::exists(lockFile));

    other.release();
    EXPECT_TRUE(ide.open(path));
    EXPECT_FALSE(other.acquire(ide.home / "p/"));
    ide.run(Command::closeProject);
    EXPECT_FALSE(files::exists(lockFile));
    EXPECT_EQ(read("p/vexa"), "the user's");

    files::makeFolders(lockFile); // neither this file nor the per-user file can be made
    files::remove(path + "usr");
    files::makeFolders(path + "usr/");
    watches.all.clear(); // so that nothing is lost with it
    EXPECT_TRUE(ide.open(path));
    ide.run(Command::closeProject);
    EXPECT_FALSE(app().project);
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(Opening, FromTheMenuForgetsAProjectThatHasGone) {
    const std::string path = writeProject();
    ASSERT_TRUE(ide.open(path));
    ide.run(Command::closeProject);
    const auto chooseFromMenu = [&] {
        QMenu& menu = *app().frame().menus().actions().front()->menu();
        Q_EMIT menu.aboutToShow();
        for (QAction* action : menu.actions())
            if (action->text().endsWith(path.c_str())) return action->trigger(), true;
        return false;
    };
    EXPECT_TRUE(chooseFromMenu());
    EXPECT_TRUE(app().project);
    ide.run(Command::closeProject);
    files::remove(path);
    EXPECT_TRUE(chooseFromMenu());
    EXPECT_FALSE(app().project);
    EXPECT_FALSE(chooseFromMenu());
}

// The user's note lies beside the project's folder.
TEST_F(Opening, AndClosingAStrangersProjectChangesNothingOutsideItsFolder) {
    const std::string note = write("note.txt", "[project]\nwatch=mine\n");
    std::filesystem::permissions(note, std::filesystem::perms::owner_read);
    for (const char* target : {"../note.txt", "../new.txt", "/dev/zero"}) {
        const std::string project = writeProject("[file2]\npath=zero.kbs\ntype=basic\n[file3]\npath=pipe.kbs\n"
                                                 "type=basic\n",
                                                 "Include \"/dev/zero\"\nSub on_sys_init()\nEnd Sub\n");
        for (const auto& [link, end] : {std::pair{"p/p.kprusr", target}, {"p/zero.kbs", "/dev/zero"}}) {
            files::remove(ide.home / link);
            std::filesystem::create_symlink(end, ide.home / link);
        }
        mkfifo((ide.home / "p/pipe.kbs").c_str(), 0600);
        ASSERT_TRUE(ide.open(project)) << target;
        ide.run(Command::closeProject);
        EXPECT_FALSE(std::filesystem::is_symlink(ide.home / "p/p.kprusr")) << target;
        EXPECT_EQ(read("note.txt"), "[project]\nwatch=mine\n");
        EXPECT_EQ(std::filesystem::status(note).permissions(), std::filesystem::perms::owner_read);
        EXPECT_FALSE(files::exists(ide.home / "new.txt"));
    }
}

TEST_F(Opening, AnImageIsRemovedOnlyWhereOneCanBe) {
    const std::string project = writeProject(), note = write("note.txt", "mine"), list = write("list.kpc", "mine"),
                      image = write("app.kpc", "KBIN, as all images begin");
    for (const auto& [output, goes] : {std::pair{note, false}, {list, false}, {image, true}}) {
        ASSERT_TRUE(ide.open(project));
        com::check(app().project->file().put_OutputRelativePath(Bstr("..\\" + std::string(path::fileNameOf(output)))));
        app().project->removeImage();
        EXPECT_EQ(files::exists(output), !goes) << output;
    }
}

TEST_F(Opening, TakesAProjectsOwnPlatformsWhileItIsOpen) {
    const std::string path = writeProject();
    std::filesystem::rename(ide.home / "platforms", ide.home / "p/platforms");
    ASSERT_TRUE(ide.open(path));
    EXPECT_EQ(app().preferences.platforms.GetCurrent(), ide.home / "p/platforms/");
    ide.run(Command::closeProject);
    app().preferences.UsePlatformsFromCurrentProject = false;
    EXPECT_FALSE(ide.open(path));
}

using Reloading = ProjectTest;

TEST_F(Reloading, KeepsEachFilesStateWhenTheirNumbersChange) {
    const std::string removed = "[file4]\npath=sub\\main.kbs\ntype=basic\n";
    const std::string path = writeProject("[file2]\npath=second.kbs\ntype=basic\n"
                                          "[file3]\npath=sub\\second.kbs\ntype=basic\n" +
                                          removed);
    for (const char* name : {"p/second.kbs", "p/new.kbs", "p/sub/second.kbs", "p/sub/main.kbs"})
        write(name, "");
    ASSERT_TRUE(ide.open(path));
    app().documents.OpenItem(*item("second.kbs"));
    app().breakpoints.toggle(*item("main.kbs"), 1);
    const auto textItem = [this](const char* name) { return item(name).as<IPlixTextItem>(); };
    for (const char* name : {"sub/second.kbs", "sub/main.kbs"})
        com::call(*textItem(name), &IPlixTextItem::SetBookmark, 0, VARIANT_TRUE);
    EXPECT_FALSE(app().projects->noticeOutsideChange());

    std::string changed = text::replaceAll(read("p/p.kpr"), removed, "");
    changed.replace(changed.find("[file1]"), 7, "[file1]\npath=new.kbs\ntype=basic\n[file4]");
    write("p/p.kpr", changed);
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() + std::chrono::seconds(2));
    EXPECT_TRUE(app().projects->noticeOutsideChange());
    ASSERT_TRUE(app().projects->ReloadProject());
    EXPECT_EQ(openDocuments(), "second.kbs! main.kbs ");
    EXPECT_THAT(app().breakpoints.linesOf(*item("main.kbs")), ElementsAre(1));
    EXPECT_THAT(app().breakpoints.linesOf(*item("new.kbs")), IsEmpty());
    for (const auto& [name, count] : {std::pair("sub/second.kbs", 1), {"second.kbs", 0}, {"main.kbs", 0}})
        EXPECT_EQ(com::get(*textItem(name), &IPlixTextItem::get_BookmarkCount), count) << name;
    EXPECT_EQ(read("p/p.kpr"), changed);
}

TEST_F(Reloading, ParsesAClosedFileThatAnotherProgramHasWritten) {
    const auto learns = [](const char* name) {
        const Ref<IKvSuperModule> all = com::get(*app().browser, &IKvBrowser::get_SuperModule);
        return eventually([&] { return bool(com::call(*all, &IKvSuperModule::FindGlobalItem, Bstr(name))); });
    };
    const std::string path = writeProject("[file2]\npath=sizes.kbh\ntype=header\n");
    write("p/sizes.kbh", "Const WIDTH = 1\n");
    ASSERT_TRUE(ide.open(path));
    EXPECT_TRUE(learns("WIDTH"));
    write("p/sizes.kbh", "Const WIDTH = 2\n"); // as if it had been open
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    EXPECT_FALSE(app().projects->noticeOutsideChange());
    EXPECT_EQ(app().session.state(), State::built);
    write("p/sizes.kbh", "Const HEIGHT = 1\n");
    EXPECT_FALSE(app().projects->noticeOutsideChange());
    EXPECT_EQ(app().session.state(), State::editing); // or breakpoints would go to the lines of the build
    EXPECT_TRUE(learns("HEIGHT"));

    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    ASSERT_TRUE(app().documents.reload(*app().documents.GetActiveDocument()));
    EXPECT_EQ(app().session.state(), State::editing); // so does an open one that is loaded again
}

TEST_F(Reloading, EndsAtADocumentThatCantBeSaved) {
    ASSERT_TRUE(ide.open(writeProject()));
    const QPointer<CVexaDocument> document = app().documents.GetActiveDocument();
    document->SetModifiedFlag(true);
    files::remove(document->path());
    files::makeFolders(document->path());
    EXPECT_FALSE(app().projects->ReloadProject());
    EXPECT_TRUE(document && document->IsModified());
}

TEST_F(Reloading, ThatIsDeclinedOrImpossibleLetsTheNextSaveWriteTheProject) {
    const std::string path = writeProject();
    ASSERT_TRUE(ide.open(path));
    ide.run(Command::saveAll);
    const std::string before = "; ours\n" + read("p/p.kpr");
    const auto comeBack = [] {
        QEvent activation(QEvent::WindowActivate);
        QApplication::sendEvent(&app().frame(), &activation);
        QTest::qWait(20);
    };
    write("p/p.kpr", before);
    dialogs.expect("VEXA", [](QWidget& dialog) { click(dialog, "Yes"); });
    comeBack();
    const std::string theirs = text::replaceAll(before, "output=p.kpc", "output=other.kpc");
    const auto declineReload = [&] {
        write("p/p.kpr", theirs);
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        dialogs.expect("VEXA", [](QWidget& dialog) { click(dialog, "No"); });
        comeBack();
    };
    declineReload();
    write("p/p.kpr", before);
    ide.run(Command::saveAll);
    comeBack();
    EXPECT_THAT(heard(), IsEmpty());
    EXPECT_EQ(read("p/p.kpr"), before);

    declineReload();
    app().breakpoints.toggle(*item("main.kbs"), 1);
    ide.user.answers = {false};
    ide.run(Command::build);
    EXPECT_EQ(read("p/p.kpr"), theirs);
    EXPECT_THAT(read("p/p.kprusr"), HasSubstr("breakpoints=2"));
    EXPECT_TRUE(app().projects->noticeOutsideChange()); // who declines is asked about reloading next
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    const std::string question = "p.kpr has been modified outside of VEXA.\n"
                                 "Save it all the same? The other changes will be lost.";
    EXPECT_THAT(heard(), ElementsAre(question, question));
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("output=p.kpc"));
    EXPECT_TRUE(files::exists(ide.home / "p/p.kpc") && !files::exists(ide.home / "p/other.kpc"));

    files::remove(path);
    comeBack();
    ASSERT_TRUE(ide.run(Command::saveAll));
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("output=p.kpc"));
    files::remove(path);
    ide.run(Command::closeProject);
    EXPECT_TRUE(files::exists(path));
}

using Saving = ProjectTest;

TEST_F(Saving, OnAFullDiskKeepsTheFileAndLetsTheUserChoose) {
    const std::string path = writeProject(), before = read("p/p.kpr");
    ASSERT_TRUE(ide.open(path));
    app().projects->setDebugMode(true);
    {
        const FullDisk full;
        ide.user.answers = {false};
        ide.run(Command::closeProject);
    }
    EXPECT_THAT(heard(), ElementsAre(StartsWith("Error while saving project " + path + "\n"),
                                     "Go on without saving the project?"));
    EXPECT_EQ(ide.user.buttons, User::Buttons::yesNo); // where Enter says No
    EXPECT_EQ(read("p/p.kpr"), before);
    ASSERT_TRUE(app().project && app().project->IsModified());
    ide.run(Command::saveAll);
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("debug=on"));
    EXPECT_FALSE(app().projects->noticeOutsideChange());

    app().breakpoints.toggle(*item("main.kbs"), 1);
    {
        const FullDisk full;
        ide.user.answers = {false};
        ide.run(Command::closeProject);
    }
    EXPECT_THAT(heard(), ElementsAre(StartsWith("The breakpoints, bookmarks and watches can't be saved.\n"),
                                     "Go on without saving the project?"));
    ide.run(Command::saveAll);
    EXPECT_THAT(read("p/p.kprusr"), HasSubstr("breakpoints=2"));
}

}
}
