// Somebody who has no idea what they are doing uses the whole IDE, while files change outside and the device comes and
// goes. RANDOM_USE_SECONDS and RANDOM_USE_SEED make another or a longer run of it, RANDOM_USE_LOG tells each step.

#include "testing/devices/simulator_process.h"
#include "vexa/random_use/file_witness.h"
#include "vexa/rooms.h"
#include "vexa/testing/ide.h"

#include <QAbstractScrollArea>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QWindow>
#include <random>
#include <sys/mount.h>

using namespace vexa;

namespace {

int fromEnvironment(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? atoi(getenv(name)) : usual;
}

// These would leave the IDE, or start something beside it.
constexpr Command shunned[] = {Command::exit,          Command::startSimulator, Command::openProjectFolder,
                               Command::onlineSupport, Command::openWithEditor, Command::checkForUpdates};
// Without more of these nothing would ever run.
constexpr Command favoured[] = {Command::run,     Command::run,     Command::stepInto,         Command::stepOver,
                                Command::stepOut, Command::pause,   Command::toggleBreakpoint, Command::addToWatch,
                                Command::undo,    Command::saveAll, Command::goToDefinition,   Command::showCallTree};
constexpr Qt::Key keys[] = {Qt::Key_Up,     Qt::Key_Down,   Qt::Key_Down,     Qt::Key_Left,      Qt::Key_Right,
                            Qt::Key_Home,   Qt::Key_End,    Qt::Key_PageDown, Qt::Key_PageUp,    Qt::Key_Return,
                            Qt::Key_Delete, Qt::Key_Insert, Qt::Key_Tab,      Qt::Key_Backspace, Qt::Key_Space,
                            Qt::Key_F2,     Qt::Key_Escape};
constexpr Qt::KeyboardModifiers modifiers[] = {Qt::ShiftModifier, Qt::ShiftModifier, Qt::ControlModifier,
                                               Qt::ShiftModifier | Qt::AltModifier}; // selects a column
constexpr const char* words[] = {"sys.", "display.print(", "number", "watch.", "If ", "Sub x()", "{", "\"", "'",
                                 "12",   "#if 0",          "<?",     "a",      ")",   "=",       "*"};

// From then on the folder's path leads to the copy, for this thread and whatever it starts.
bool coverWithCopy(const std::string& folder, const std::string& copy) {
    std::filesystem::copy(folder, copy, std::filesystem::copy_options::recursive);
    return !unshare(CLONE_NEWNS) && !mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) &&
           !mount(copy.c_str(), folder.c_str(), nullptr, MS_BIND, nullptr);
}

class RandomUser {
public:
    RandomUser(Ide& ide, SimulatorProcess& simulator, unsigned seed) : ide_(ide), simulator_(simulator), random_(seed) {
        for (const char* sample : {"counter", "stopwatch", "page"}) {
            const std::string project = ide.copyOf(std::string("samples/") + sample);
            std::string text = files::readText(project);
            text.replace(text.find("debug=off"), 9, "debug=on");
            text += "[address1]\nplatform=simulator\ntransport=UDP\naddress=" + simulator.mac() + "\n";
            files::replace(project, text);
            projects_.push_back(project);
            for (const std::string& name : files::list(path::folderOf(project), "*.*"))
                if (const std::string file = path::join(path::folderOf(project), name); files::isFile(file))
                    originals_.emplace_back(file, files::readText(file));
        }
        for (const char* library : {"src/1.0/dates.kbs", "src/1.0/dates.kbh", "simulator/simulator.kph"}) {
            const std::string file = sourcePath("platforms/") + library;
            originals_.emplace_back(file, files::readText(file));
        }
        restoreFiles();
        // A step may open a dialog, and return only when later steps have closed it.
        timer_.callOnTimeout([this] { QTimer::singleShot(0, &timer_, [this] { step(); }); });
    }

    void work(std::chrono::seconds time) {
        end_.setRemainingTime(time);
        timer_.start(3);
        while (!end_.hasExpired() || QApplication::activeModalWidget() || QApplication::activePopupWidget())
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        timer_.stop();
    }

    const std::vector<std::string>& projects() const { return projects_; }
    int steps = 0, stepsInDebugger = 0;
    FileWitness witness;

private:
    bool chance(unsigned percent) { return random_() % 100 < percent; }
    template <class List> auto oneOf(const List& list) { return list[random_() % std::size(list)]; }
    void note(const std::string& what) const {
        if (isLogged_) text::print("%d %s\n", steps, what), fflush(stdout);
    }

    void step() {
        QWidget* const top = QApplication::activePopupWidget() ?: QApplication::activeModalWidget();
        if (!top && isDragging_) return drop();
        if (!top && (depth_ > 0 || end_.hasExpired())) return; // the IDE is waiting for something
        witness.look();
        if (testing::Test::HasFailure()) end_.setRemainingTime(0);
        ++steps, ++depth_;
        stepsInDebugger += app().session.state() == State::stopped;
        if (top)
            useUntilClosed(*top);
        else
            useFrame();
        --depth_;
    }

    // Dialogs that name places on this computer are only looked at.
    void useUntilClosed(QWidget& window) {
        const bool leadsOutside = qobject_cast<QFileDialog*>(&window) || window.inherits("QPrintDialog");
        if (!leadsOutside && !end_.hasExpired() && depth_ < 5 && chance(88)) return useWidgetIn(window);
        note("close " + window.windowTitle().toStdString());
        window.close();
    }

    void useFrame() {
        const unsigned dice = random_() % 1000;
        if (dice < 5 || (app().documents.all().empty() && chance(10)))
            startAfresh();
        else if (dice < 7)
            changeFileOutside();
        else if (dice < 8)
            restartDevice();
        else if (dice < 14)
            resizeFrame();
        else if (dice < 18)
            QApplication::clipboard()->setMimeData(new QMimeData); // the program that it came from has ended
        else if (dice < 100)
            run(oneOf(allCommands()).command);
        else if (dice < 300)
            run(oneOf(favoured));
        else
            useWidgetIn(chance(90) ? app().frame() : *oneOf(QApplication::topLevelWidgets()));
    }

    void run(Command command) {
        if (std::ranges::count(shunned, command)) return;
        note(std::string("command ") + infoOf(command).text);
        ide_.user.answers = {chance(75)};
        Ide::run(command);
    }

    void startAfresh() {
        note("afresh");
        app().session.Stop();
        ide_.user.answers = {true, true, true};
        Ide::run(Command::closeProject);
        restoreFiles();
        app().attempt([this] {
            if (!Ide::open(oneOf(projects_))) return;
            for (const Ref<IPlixItem>& item : app().project->items()) // it comes back as it was left
                if (app().documents.all().empty()) app().documents.OpenItem(*item);
        });
        if (chance(70) && !app().documents.all().empty()) reachBreakpoint(*app().documents.all().front());
    }

    void restoreFiles() {
        for (const auto& [file, content] : originals_)
            writeOutside(file, content);
    }

    void writeOutside(const std::string& file, const std::optional<std::string>& content) {
        witness.look();
        if (content)
            files::replace(file, *content);
        else
            files::remove(file);
        const bool isWrittenWithoutDocument =
            file.ends_with(".kpr") || file.ends_with(".kprusr") || file.ends_with(".kpc");
        if (!isWrittenWithoutDocument) witness.changedOutside(file);
    }

    // For once with some patience.
    void reachBreakpoint(CVexaDocument& source) {
        for (int count = 0; count < 5; ++count)
            app().breakpoints.toggle(source.item(), int(random_() % 60));
        Ide::run(Command::run);
        eventually([] { return !IsOperationState(app().session.state()); });
        const QDeadlineTimer limit(std::chrono::seconds(1));
        eventually([&] { return app().session.state() == State::stopped || limit.hasExpired(); });
    }

    void changeFileOutside() {
        const auto [file, content] = oneOf(originals_);
        note("outside " + file);
        const bool mayGo = !file.ends_with(".kph"); // without which no project opens
        writeOutside(file, mayGo && chance(20) ? std::nullopt : std::optional(content + (chance(50) ? "\n" : "")));
        for (const QEvent::Type type : {QEvent::ApplicationDeactivate, QEvent::ApplicationActivate}) {
            QEvent event(type);
            QApplication::sendEvent(qApp, &event);
        }
    }

    void restartDevice() {
        note("device");
        simulator_.kill();
        simulator_.start();
    }

    void resizeFrame() {
        QWidget& frame = app().frame();
        note("resize");
        frame.showNormal();
        frame.resize(200 + int(random_() % 1500), 150 + int(random_() % 900));
    }

    void useWidgetIn(QWidget& window) {
        QList<QWidget*> widgets = window.findChildren<QWidget*>() << &window;
        widgets.removeIf([&](QWidget* widget) {
            const auto* field = qobject_cast<QLineEdit*>(widget);
            return !widget->isVisible() || !widget->isEnabled() || widget->size().isEmpty() ||
                   widget->window() != &window || qobject_cast<QMenuBar*>(widget) ||
                   (widget->focusPolicy() == Qt::NoFocus && !qobject_cast<QAbstractButton*>(widget) &&
                    widget != &window) ||
                   (field && field->text().startsWith('/'));
        });
        if (widgets.empty()) return;
        QWidget* widget = oneOf(widgets);
        for (int tries = &window == &app().frame() ? 8 : 0; tries && qobject_cast<QAbstractButton*>(widget); --tries)
            widget = oneOf(widgets); // the frame has far more buttons than views
        const std::string name =
            text::format("%s '%s' in '%s'", widget->metaObject()->className(), widget->accessibleName().toStdString(),
                         window.windowTitle().toStdString());
        if (chance(50) && widget != &app().frame()) return note("keys to " + name), type(widget);
        note("mouse on " + name);
        const auto* area = qobject_cast<QAbstractScrollArea*>(widget);
        useMouse(area ? area->viewport() : widget);
    }

    void type(const QPointer<QWidget>& widget) {
        widget->setFocus();
        if (chance(80)) return press(widget, oneOf(keys), chance(30) ? oneOf(modifiers) : Qt::NoModifier, "");
        for (const char c : std::string_view(oneOf(words)))
            press(widget, QChar(c).toUpper().unicode(), Qt::NoModifier, QChar(c));
    }

    // Qt Test's own keys and clicks go on with a widget that the first half of them has destroyed.
    static void press(const QPointer<QWidget>& widget, int key, Qt::KeyboardModifiers modifiers, const QString& text) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, modifiers, text);
            if (widget) QApplication::sendEvent(widget, &event);
        }
    }

    void useMouse(const QPointer<QWidget>& widget) {
        if (widget->size().isEmpty()) return;
        const QPoint at(int(random_() % unsigned(std::min(widget->width(), 300))),
                        int(random_() % unsigned(widget->height())));
        const auto send = [&](QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held) {
            if (widget) sendMouse(*widget, at, type, button, held);
        };
        send(QEvent::MouseMove, Qt::NoButton, Qt::NoButton);
        if (widget && chance(10)) {
            QContextMenuEvent event(QContextMenuEvent::Mouse, at, widget->mapToGlobal(at));
            return void(QApplication::sendEvent(widget, &event));
        }
        if (chance(10)) return drag(widget, at);
        for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick}) {
            send(type, Qt::LeftButton, Qt::LeftButton);
            send(QEvent::MouseButtonRelease, Qt::LeftButton, Qt::NoButton);
            if (chance(65)) break;
        }
    }

    // Also out of the widget, and of the window.
    void drag(const QPointer<QWidget>& widget, QPoint at) {
        const QScopedValueRollback dragging(isDragging_, true);
        const auto send = [&](QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held) {
            if (widget) sendMouse(*widget, at, type, button, held);
        };
        send(QEvent::MouseButtonPress, Qt::LeftButton, Qt::LeftButton);
        for (int moves = int(random_() % 8); moves > 0; --moves) {
            at += QPoint(int(random_() % 401) - 200, int(random_() % 401) - 200);
            send(QEvent::MouseMove, Qt::NoButton, Qt::LeftButton);
        }
        send(QEvent::MouseButtonRelease, Qt::LeftButton, Qt::NoButton);
    }

    // What can be dropped elsewhere is out of the widget's hands: Qt waits for the window's own events.
    void drop() {
        QWindow& frame = *app().frame().windowHandle();
        const QPoint at(int(random_() % unsigned(frame.width())), int(random_() % unsigned(frame.height())));
        sendMouse(frame, at, QEvent::MouseMove, Qt::NoButton, Qt::LeftButton);
        sendMouse(frame, at, QEvent::MouseButtonRelease, Qt::LeftButton, Qt::NoButton);
    }

    static void sendMouse(auto& target, QPoint at, QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons held) {
        QMouseEvent event(type, at, target.mapToGlobal(at), button, held, Qt::NoModifier);
        QApplication::sendEvent(&target, &event);
    }

    Ide& ide_;
    SimulatorProcess& simulator_;
    std::mt19937 random_;
    std::vector<std::string> projects_;
    std::vector<std::pair<std::string, std::string>> originals_;
    QTimer timer_;
    QDeadlineTimer end_;
    int depth_ = 0;
    bool isDragging_ = false;
    const bool isLogged_ = fromEnvironment("RANDOM_USE_LOG", 0);
};

}

TEST(RandomUse, EndsWithoutHarm) {
    if (!hasOwnNetwork()) GTEST_SKIP() << "the device explorer would reach real devices";
    const unsigned seed = fromEnvironment("RANDOM_USE_SEED", 1);
    SimulatorProcess simulator;
    const TemporaryFolder platforms;
    if (!coverWithCopy(sourcePath("platforms"), platforms / ""))
        GTEST_SKIP() << "the editor would change the platforms";
    Ide ide({allRooms().begin(), allRooms().end()},
            {.isAdvanced = seed % 2 == 0, .platformsFolder = "", .project = ""});

    RandomUser user(ide, simulator, seed);
    user.work(std::chrono::seconds(fromEnvironment("RANDOM_USE_SECONDS", 4)));
    text::print("%d steps, %d of them in the debugger; %d files saved\n", user.steps, user.stepsInDebugger,
                user.witness.saves);

    ide.user.answers.clear();
    ide.quit();
    ide.start();
    for (const std::string& project : user.projects())
        EXPECT_TRUE(!files::exists(project) || Ide::open(project)) << project;
}
