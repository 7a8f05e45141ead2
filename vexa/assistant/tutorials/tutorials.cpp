#include "vexa/assistant/tutorials/tutorials.h"

#include "vexa/assistant/answers/web_search.h"
#include "vexa/assistant/chat/chat.h"
#include "vexa/core/agreements.h"
#include "vexa/core/recent_projects.h"
#include "vexa/project/dialogs/new_project_events.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QApplication>
#include <QScreen>

namespace vexa {
namespace {

using namespace std::chrono_literals;

namespace step {
constexpr const char *newProject = "new_project", *deviceExplorer = "device_explorer", *runProject = "run_project",
                     *tip = "tip";
}

bool isDone(const char* step) { return settingsKey("tutorials").number(step).value_or(0) != 0; }

void markDone(std::initializer_list<const char*> steps) {
    storeSettings([&] {
        for (const char* step : steps)
            settingsKey("tutorials").set(step, 1);
    });
}

// On a small screen a dialog covers what the assistant says about it.
void moveDialogOffTheChat() {
    QWidget* dialog = QApplication::activeModalWidget();
    const QRect chat(assistant().mapToGlobal(QPoint()), assistant().size());
    if (!dialog || !dialog->frameGeometry().intersects(chat)) return;
    const int left = chat.left() - dialog->frameGeometry().width() - dialog->fontMetrics().height();
    if (left >= dialog->screen()->availableGeometry().left()) dialog->move(left, dialog->y());
}

}

CChatTutorials::CChatTutorials() : overlay_(*new CChatOverlay(app().frame())) {
    Start();
    tipTimer_.callOnTimeout([this] { showTip(); });
    app().started.listen(listening_, [this] { ShowNewProjectStep(); });
    app().projectEvents.ready.listen(listening_, [this] {
        overlay_.Hide();
        OnProjectCreated();
        if (!ShowDeviceExplorerStep()) OnProjectReady();
    });
    Session& session = app().session;
    session.selectingTarget.listen(listening_, [this] {
        overlay_.Hide();
        ShowSelectDeviceHint();
    });
    session.targetSelected.listen(listening_, [this](bool isChosen) {
        if (isChosen) OnProjectReady();
    });
    session.runStarting.listen(listening_, [this] { overlay_.Hide(); });
    session.uploadEnded.listen(listening_, [this](bool succeeded) {
        if (succeeded) OnFirstRun();
    });
    followIntoNewProjectDialog();
}

// Who has a recent project is no newcomer.
void CChatTutorials::Start() {
    if (!recentProjects().empty() && !isDone(step::newProject))
        markDone({step::newProject, step::deviceExplorer, step::runProject});
}

void CChatTutorials::ShowNewProjectStep() {
    if (isDone(step::newProject)) return showTip();
    isAwaited_ = true;
    say("<i>New here?<br>Here is how you create a project:<br></i><ol><li>Open the New Project dialog</li>"
        "<li>Select a platform</li><li>Select a template</li><li>Set a project name (and directory)</li>"
        "<li>Click <b>OK</b></li></ol>",
        Command::newProject);
}

void CChatTutorials::OnProjectCreated() {
    if (isDone(step::newProject)) return;
    markDone({step::newProject});
    if (isAwaited_) say("<i>Well done!</i>");
    tipTimer_.start(20min);
}

bool CChatTutorials::ShowDeviceExplorerStep() {
    if (isDone(step::deviceExplorer) || isChosenTarget(app().project->GetTargetAddress())) return false;
    say("<i>In order to test and debug your project you need to set the target device.</i><br><br>",
        Command::selectTarget);
    return true;
}

void CChatTutorials::ShowSelectDeviceHint() {
    if (isDone(step::deviceExplorer)) return;
    markDone({step::deviceExplorer});
    say("<i>In the Device Explorer:<i><ol><li>Click your target device in the list</li><li>Click "
        "<b>Select</b></li></ol>");
    QTimer::singleShot(0, &assistant(), moveDialogOffTheChat); // once the explorer is there
}

void CChatTutorials::OnProjectReady() {
    if (isDone(step::runProject)) return;
    say("<i>Now you can compile, upload, and run your project on the target device!</i><br><br>", Command::run);
}

void CChatTutorials::OnFirstRun() {
    if (isDone(step::runProject)) return;
    markDone({step::runProject, step::deviceExplorer});
    say("<i>No device to be seen? The simulated one may lie behind this window.</i>");
    if (hasSearchService())
        say("<i>That was simple, right?<br><br>You can ask me questions - type them below and press <b>Enter</b>."
            "<br><br>For example, search for </i><b>Integer</b>.");
    else
        say("<i>That was simple, right?<br><br>You can ask me for a sum - type it below and press <b>Enter</b>.<br><br>"
            "For example, </i><b>24 * 60</b>.<br><br><i>To read about a word in your program, or a message "
            "in Output, press <b>F1</b> on it.</i>");
}

// Unlike a step, it does not open the pane.
void CChatTutorials::showTip() {
    tipTimer_.stop();
    if (isDone(step::tip)) return;
    markDone({step::tip});
    assistant().queueMessage("<i>By the way, you can ask me to calculate expressions for you.<br><br>"
                             "Try these: </i><b>2+2</b><i> or </i><b>0x123 to decimal</b>.");
}

void CChatTutorials::say(const char* html, Command showMe) {
    ChatText text(html);
    if (showMe != Command::none)
        text << ActionLink{
            .type = ActionLink::custom, .text = "Show me", .run = [this, showMe] { pointAtButton(showMe); }};
    ShowAssistantPane(false);
    assistant().queueMessage(std::move(text));
}

void CChatTutorials::pointAtButton(Command command) {
    QWidget* button = overlay_.IsActive() ? nullptr : app().frame().showButton(command);
    if (!button) return;
    overlay_.PointAtWindow(*button);
    overlay_.Show();
}

void CChatTutorials::followIntoNewProjectDialog() {
    NewProjectEvents& events = app().one<NewProjectEvents>();
    events.shown.listen(listening_, [this](QWidget& dialog, std::vector<QWidget*> controls) {
        if (!overlay_.IsActive()) return;
        overlay_.Hide();
        dialogOverlay_ = new CChatOverlay(dialog);
        dialogOverlay_->PointAt(std::move(controls));
    });
    events.covered.listen(listening_, [this](bool isCovered) {
        if (dialogOverlay_) dialogOverlay_->SetVisible(!isCovered);
    });
    events.ended.listen(listening_, [this] {
        if (dialogOverlay_) dialogOverlay_->Hide();
    });
}

}
