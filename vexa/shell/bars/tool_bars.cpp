#include "vexa/shell/bars/tool_bars.h"

#include "vexa/shell/application.h"

#include <QComboBox>
#include <QMenu>
#include <QToolButton>

namespace vexa {

using enum Command;

namespace {

class BuildModeBox : public QComboBox {
public:
    BuildModeBox() {
        addItems({"Debug", "Release"});
        setAccessibleName(infoOf(buildMode).text);
        setToolTip(infoOf(buildMode).hint);
        setFocusPolicy(Qt::TabFocus);
        connect(this, &QComboBox::activated, [this](int index) {
            app().attempt([&] { app().projects->setDebugMode(index == 0); });
            UpdateBuildModeCombo();
        });
        app().session.stateChanged.listen(listening_, [this](State) { UpdateBuildModeCombo(); });
        app().projectEvents.opened.listen(listening_, [this] { UpdateBuildModeCombo(); });
        app().projectEvents.settingsChanged.listen(listening_, [this] { UpdateBuildModeCombo(); });
        UpdateBuildModeCombo();
    }

private:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // or a turn in passing would change the mode

    void UpdateBuildModeCombo() {
        const State state = app().session.state();
        setEnabled(isAtRest(state));
        if (app().project && state != State::noProject) setCurrentIndex(app().project->isDebug() ? 0 : 1);
    }

    Listening listening_;
};

// With a menu, the arrow beside the button opens that.
void addButton(QToolBar& bar, Command command, const Menu& entries = {}) {
    QAction* action = app().commands.action(command);
    bar.addAction(action);
    if (entries.empty()) return;
    auto* button = static_cast<QToolButton*>(bar.widgetForAction(action));
    button->setMenu(new QMenu(button));
    button->setPopupMode(QToolButton::MenuButtonPopup);
    app().commands.fill(*button->menu(), entries);
}

}

QToolBar* newToolBar(const QString& title) {
    auto* bar = new QToolBar(title);
    bar->setObjectName(title);
    bar->setIconSize({22, 22});
    bar->setAttribute(Qt::WA_ShowWithoutActivating); // floating, it would take the keys from the source
    return bar;
}

QToolBar* newProjectBar() {
    QToolBar* bar = newToolBar("Project Bar");
    addButton(*bar, newProject);
    addButton(*bar, openProject, {MenuEntry::recentProjects});
    addButton(*bar, saveAll);
    addButton(*bar, projectSettings);
    addButton(*bar, addNewFile, {addNewFile, addExistingFile, removeFile});
    bar->addSeparator();
    for (const Command command : {undo, redo, goBack, goForward})
        addButton(*bar, command);
    return bar;
}

QToolBar* newDebugBar() {
    QToolBar* bar = newToolBar("Debug Bar");
    addButton(*bar, selectTarget);
    addButton(*bar, build, {build, rebuildAll, buildAndUpload, rebuildAllAndUpload});
    addButton(*bar, restart);
    bar->addWidget(new BuildModeBox);
    for (const Command command : {run, Command::pause, stop})
        addButton(*bar, command);
    addButton(*bar, stepInto,
              {stepInto, stepOver, stepOut, {runToCursor, "Run To Cursor"}, {jumpToCursor, "Jump To Cursor"}});
    addButton(*bar, addToWatch, {addToWatch, removeFromWatch});
    return bar;
}

}
