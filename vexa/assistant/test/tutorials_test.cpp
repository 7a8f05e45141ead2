#include "vexa/assistant/test/assisting.h"
#include "vexa/assistant/tutorials/overlay.h"
#include "vexa/core/agreements.h"
#include "vexa/core/recent_projects.h"

#include <QToolBar>

using namespace vexa;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

QWidget* underMouseAt(const QWidget& control) {
    return control.window()->childAt(control.mapTo(control.window(), control.rect().center()));
}

bool isDimmed(const QWidget& control) { return dynamic_cast<CChatOverlay*>(underMouseAt(control)); }

std::vector<QWidget*> framedControls(const QWidget& window) {
    std::vector<QWidget*> controls;
    for (QWidget* child : window.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (auto* box = dynamic_cast<CChatOverlayBox*>(child); box && box->isVisible()) {
            const QRect area(box->control()->mapTo(&window, QPoint()), box->control()->size());
            if (box->geometry().contains(area) && box->width() <= area.width() + 8) controls.push_back(box->control());
        }
    return controls;
}

bool becomesFramed(QWidget& control) {
    return eventually([&] { return framedControls(*control.window()) == std::vector{&control}; });
}

}

TEST(ResizeAnimator, PulsesAroundItsGoalAndArrivesOnce) {
    struct : QWidget {
        std::vector<int> widths;
        void resizeEvent(QResizeEvent*) override { widths.push_back(width()); }
    } widget;
    QWidget window;
    widget.setParent(&window);
    widget.setGeometry(50, 50, 0, 0);
    window.show();
    widget.widths.clear();
    CResizeAnimator animator(widget, 10);
    int arrivals = 0;
    animator.Animate({0, 0, 9, 9}, CResizeAnimator::Motion::straight, [&] { arrivals += 100; });
    animator.Animate({20, 30, 60, 40}, CResizeAnimator::Motion::pulse, [&] { ++arrivals; });
    ASSERT_TRUE(eventually([&] { return arrivals; }));
    EXPECT_EQ(arrivals, 1);
    EXPECT_THAT(widget.widths, ElementsAre(72, 48, 68, 52, 64, 56, 60));
    EXPECT_EQ(widget.geometry(), QRect(20, 30, 60, 40));
    widget.setParent(nullptr);
}

TEST(Spotlight, FollowsItsButtonAndNeverLocksTheWindow) {
    AssistedIde ide;
    CMainFrame& frame = app().frame();
    CChatOverlay overlay(frame);
    QWidget& button = *frame.showButton(Command::newProject);
    auto& bar = *static_cast<QToolBar*>(button.parentWidget());
    const auto turnOn = [&] {
        overlay.PointAtWindow(*frame.showButton(Command::newProject));
        overlay.Show();
        return becomesFramed(button);
    };

    ASSERT_TRUE(turnOn());
    EXPECT_EQ(underMouseAt(button), &button);
    EXPECT_TRUE(isDimmed(*frame.showButton(Command::openProject)));
    frame.addToolBar(Qt::LeftToolBarArea, &bar);
    frame.resize(900, 700);
    EXPECT_TRUE(eventually([&] { return bar.y() > 40 && overlay.size() == frame.size() && !isDimmed(button); }));
    EXPECT_TRUE(becomesFramed(button));
    bar.hide();
    EXPECT_TRUE(eventually([&] { return !overlay.IsActive(); }));

    ASSERT_TRUE(turnOn());
    QTest::keyClick(&frame, Qt::Key_Escape);
    EXPECT_FALSE(isDimmed(frame.status()));
    ASSERT_TRUE(turnOn());
    click(overlay, "Close the spotlight");
    EXPECT_FALSE(overlay.isVisible());
    EXPECT_THAT(framedControls(frame), ElementsAre());
}

TEST(Tutorial, LeadsFromTheFirstStartToARunningProgram) {
    AssistedIde ide;
    DialogAnswers dialogs;
    dialogs.expect("What's New", [](QWidget& dialog) {
        EXPECT_TRUE(widgetNamed<QWidget>(dialog, "Release notes").property("html").toString().contains("Welcome"));
        click(dialog, "Close");
    });
    app().openFirstProject();
    EXPECT_THAT(lastWord(), StartsWith("VEXA: New here?"));
    EXPECT_TRUE(isChatShown());
    EXPECT_FALSE(assistant().hasFocus());

    followLink();
    ASSERT_TRUE(becomesFramed(*app().frame().showButton(Command::newProject)));
    dialogs.expect("New Project", [](QWidget& dialog) {
        EXPECT_TRUE(eventually([&] { return framedControls(dialog).size() == 6; }));
        EXPECT_TRUE(isDimmed(widgetNamed(dialog, "Cancel")));
        QWidget& closeButton = widgetNamed(dialog, "Close the spotlight");
        EXPECT_EQ(underMouseAt(closeButton), &closeButton);
        dialog.close();
    });
    ide.run(Command::newProject);
    EXPECT_FALSE(isDimmed(app().frame().status()));

    ide.open(ide.newProject({{"main.kbs", ""}}));
    EXPECT_THAT(lastWord(), StartsWith("VEXA: In order to test"));
    EXPECT_EQ(messages().at(1), "VEXA: Well done!");
    followLink();
    ASSERT_TRUE(becomesFramed(*app().frame().showButton(Command::selectTarget)));
    app().session.selectingTarget();
    EXPECT_FALSE(isDimmed(app().frame().status()));
    EXPECT_THAT(lastWord(), StartsWith("VEXA: In the Device Explorer"));
    app().session.targetSelected(true);
    app().session.uploadEnded(false);
    EXPECT_THAT(lastWord(), StartsWith("VEXA: Now you can compile"));
    app().session.uploadEnded(true);
    EXPECT_THAT(lastWord(), StartsWith("VEXA: That was simple"));

    for (const size_t count : {1, 0}) { // the tip, then nothing
        ide.restart();
        app().openFirstProject();
        lastWord();
        EXPECT_EQ(messages().size(), count);
    }
}

TEST(Tutorial, AsksForNoDeviceWhereOneIsChosen) {
    AssistedIde ide;
    addChosenTarget("0.1.2.3.4.5");
    ide.open(ide.newProject({{"main.kbs", ""}}, "0.1.2.3.4.5"));
    EXPECT_THAT(lastWord(), StartsWith("VEXA: Now you can compile"));
    EXPECT_EQ(messages().size(), 1u); // no praise for what nobody has asked for
}

TEST(Tutorial, SparesAUserWithARecentProject) {
    AssistedIde ide;
    addRecentProject(ide.newProject({{"main.kbs", ""}}));
    ide.restart();
    app().openFirstProject();
    EXPECT_THAT(lastWord(), StartsWith("VEXA: By the way"));
    EXPECT_EQ(messages().size(), 1u);
    EXPECT_FALSE(isChatShown());
}
