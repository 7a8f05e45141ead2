// The simulated device on the user's desk. One run of the program is one power cycle: after a reset the next run takes
// its place in the same process, so that a signal ends the device however often it restarts.

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "simulator/device/device_threads.h"
#include "simulator/host/computer.h"
#include "simulator/window/behind.h"
#include "simulator/window/dialogs.h"
#include "simulator/window/main_window.h"
#include "system/errors.h"
#include "system/process.h"
#include "system/rights.h"

#include <QApplication>
#include <QSocketNotifier>
#include <QThread>
#include <csignal>
#include <optional>
#include <sys/signalfd.h>

namespace {

constexpr char lockOption[] = "--lock";       // the device starts again: with the number of the lock that it has kept
constexpr char rebootOption[] = "--reboot";   // with it: the application has asked for the restart
constexpr char socketOption[] = "--socket";   // with it: the number of the socket where requests have waited meanwhile
constexpr char requestOption[] = "--request"; // with it: which request has led to the restart
constexpr char behindOption[] = "--behind";   // with it: the user works elsewhere; the old window, still there

// The text when the storage can't be prepared; else nothing.
QString prepare(Computer& computer) {
    try {
        computer.openLog();
    } catch (const errors::SystemError& error) {
        return QString("Failed to create log file: %1").arg(error.code());
    }
    auto prepared = [&](void (Computer::*chip)()) {
        try {
            (computer.*chip)();
            return true;
        } catch (const errors::SystemError& error) {
            computer.LogMessage(error.what());
            return false;
        }
    };
    if (!prepared(&Computer::prepareEeprom)) return "Failed to initialize EEPROM";
    if (!prepared(&Computer::prepareFlashDisk)) return "Failed to initialize Flash Disk";
    prepared(&Computer::prepareFlash); // the device works with an empty one too
    return {};
}

// Readable when the user or the system asks the program to end. Threads that start later ignore these endings too.
int endSignals() {
    sigset_t endings;
    sigemptyset(&endings);
    for (int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&endings, signal);
    sigprocmask(SIG_BLOCK, &endings, nullptr);
    return signalfd(-1, &endings, SFD_CLOEXEC);
}

// The program's exit code, unless the device is to start again.
struct Ending {
    int exitCode = 0;
    std::optional<RestartCause> restart{};
    std::unique_ptr<MainWindow> window{}; // when the user works elsewhere: stays until the next run has its own
    int lock = -1, socket = -1;
    uint64_t request = 0;
};

Ending runPowerCycle(QApplication& application) {
    const auto valueOf = [options = application.arguments()](const char* option, const char* otherwise) {
        const auto place = options.indexOf(option);
        return place < 0 ? otherwise : options.value(place + 1);
    };
    process::NamedLock instance(simulator::instanceLock, valueOf(lockOption, "-1").toInt());
    if (!instance.tryAcquire()) {
        showMessage(look::Sign::information, "KvOS Simulator may only run one instance at a time.\n"
                                             "Its window may lie behind others: try Alt+Tab.");
        return {};
    }

    Computer computer;
    if (QString failure = prepare(computer); !failure.isEmpty()) {
        showMessage(look::Sign::error, failure);
        return {.exitCode = 1};
    }
    computer.chooseTransport(valueOf(socketOption, "-1").toInt());
    Device device(computer);
    device.monitor.restartRequest = valueOf(requestOption, "0").toULongLong();
    if (application.arguments().contains(rebootOption)) device.lastRestart = RestartCause::application;
    const uint32_t old = valueOf(behindOption, "0").toUInt();
    auto ownWindow = std::make_unique<MainWindow>(device, computer, old);
    MainWindow& window = *ownWindow;
    Ending ending;
    computer.endPowerCycle = [&](RestartCause cause) {
        bool isByDevice = QThread::currentThread() != window.thread(); // after each upload, for one
        auto end = [&, cause, isByDevice] {
            ending.restart = cause;
            window.setWindowTitle("KvOS Simulator - Restarting"); // KDE would number two of the same name
            if (isByDevice && !QApplication::activeWindow()) ending.window = std::move(ownWindow);
            window.leave();
        };
        QMetaObject::invokeMethod(&window, end, Qt::QueuedConnection);
    };
    DeviceThreads threads(device);
    old ? showBehind(old, window) : window.show();
    ending.exitCode = application.exec();
    if (ending.window) ending.window->hideLog(); // KDE may have it at the back, and would put the next window below it
    if (window.wasClosed()) ending.restart.reset();
    if (ending.restart) {
        ending.socket = computer.keepSocket();
        ending.lock = instance.keep();
    }
    ending.request = device.monitor.restartRequest;
    return ending;
}

void startAgain(const Ending& ending) {
    std::vector<std::string> options{lockOption, std::to_string(ending.lock)};
    if (ending.restart == RestartCause::application) options.push_back(rebootOption);
    if (ending.window) options.insert(options.end(), {behindOption, std::to_string(ending.window->winId())});
    if (ending.socket >= 0) options.insert(options.end(), {socketOption, std::to_string(ending.socket)});
    if (ending.request) options.insert(options.end(), {requestOption, std::to_string(ending.request)});
    process::startAgain(options, {ending.lock, ending.socket, ending.window ? desktopConnection() : -1});
}

}

int main(int argc, char** argv) {
    rights::shareCapture(false);
    int endings = endSignals();
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        look::fallBackTo("offscreen"); // the device runs without its window
    look::adaptEnvironment();
    QApplication application(argc, argv);
    application.setApplicationName("KvOS Simulator");
    look::apply();
    QSocketNotifier ended(endings, QSocketNotifier::Read);
    QObject::connect(&ended, &QSocketNotifier::activated, &application, &QApplication::closeAllWindows);
    try {
        Ending ending = runPowerCycle(application);
        if (ending.restart) startAgain(ending);
        return ending.exitCode;
    } catch (const errors::SystemError& error) {
        showMessage(look::Sign::error, toQt(error.what()));
        return 1;
    }
}
