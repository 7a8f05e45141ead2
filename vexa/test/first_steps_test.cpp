// What the guide's first steps promise, from an empty home folder.

#include "vexa/test/story.h"

#include <QListWidget>

using namespace vexa;
using namespace testing;

namespace {

class FirstSteps : public Story {
protected:
    void newProject(const QString& type) {
        dialogs.expect("New Project", [&](QWidget& dialog) {
            auto& types = widgetNamed<QListWidget>(dialog, "Available project types:");
            types.setCurrentItem(types.findItems(type, Qt::MatchExactly).at(0));
            QTest::keyClicks(&widgetNamed<QLineEdit>(dialog, "Project name:"), "My " + type);
            dialogs.expect("Device Explorer", selectFirstDevice);
            click(dialog, "Select");
            EXPECT_EQ(dialog.focusWidget(), &widgetNamed<QLineEdit>(dialog, "Target address:")); // where Enter means OK
            click(dialog, "OK");
        });
        Ide::run(Command::newProject);
    }

    // The third line of the source prints `answer`.
    void changeVariableAtBreakpoint(const QString& type, const std::string& source) {
        newProject(type);
        project = app().project->path();
        files::replace(app().documents.GetActiveDocument()->path(), source);
        ASSERT_TRUE(app().documents.reload(*app().documents.GetActiveDocument()));
        GetActiveEditor()->GotoLine(2);
        Ide::run(Command::toggleBreakpoint);
        ASSERT_EQ(lineAfter(Command::run), 3) << output();

        watch("answer");
        EXPECT_EQ(watches.value("answer"), "1000 (&h03e8)");
        modify(dialogs, watches, "answer", "4242");
        Ide::run(Command::run);
        EXPECT_TRUE(eventually([] { return output().ends_with("4242"); })) << output();
        EXPECT_THAT(ide.user.heard, IsEmpty());

        ide.quit();
        ide.start();
        ASSERT_TRUE(Ide::open(project));
        EXPECT_THAT(app().breakpoints.linesOf(app().documents.GetActiveDocument()->item()), ElementsAre(2));
        EXPECT_EQ(app().watchList->expressions(), "answer");
        EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 2);
    }
};

}

TEST_F(FirstSteps, EveryTemplateRunsWithoutAQuestion) {
    for (const std::string& folder : files::list(sourcePath("platforms/simulator/templates"))) {
        newProject(toQt(path::withoutEndSeparators(folder)));
        Ide::run(Command::run);
        EXPECT_TRUE(Ide::waitFor(State::running)) << folder << output();
        Ide::run(Command::stop);
    }
    EXPECT_THAT(ide.user.heard, IsEmpty());
}

TEST_F(FirstSteps, InBasic) {
    changeVariableAtBreakpoint(
        "Empty application",
        "Dim answer As Word = 1000\nSub on_sys_init()\n    sys.debugprint(str(answer))\nEnd Sub\n");
}

TEST_F(FirstSteps, InC) {
    changeVariableAtBreakpoint("Empty application in C",
                               "unsigned answer = 1000;\nvoid on_sys_init() {\n    sys.debugprint(str(answer));\n}\n");
}
