// The simulated device on the user's desk. One process is one power cycle: a reset starts the next process, which waits
// until this one has ended.

#include "simulator/device/device_threads.h"
#include "simulator/host/computer.h"
#include "simulator/window/dialogs.h"
#include "simulator/window/main_window.h"
#include "system/errors.h"
#include "system/process.h"

#include <QApplication>
#include <QSocketNotifier>
#include <csignal>
#include <sys/signalfd.h>

namespace {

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

int run(QApplication& application, int endings) {
    process::NamedLock instance("17E659F1-0164-41BA-89EB-1E8808D834F7");
    if (application.arguments().contains("--restart")) {
        instance.acquire();
    } else if (!instance.tryAcquire()) {
        showInformation("KvOS Simulator may only run one instance at a time");
        return 0;
    }

    Computer computer;
    if (QString failure = prepare(computer); !failure.isEmpty()) {
        showError(failure);
        return 1;
    }
    computer.chooseTransport();
    Device device(computer);
    MainWindow window(device, computer);
    computer.endProcess = [&] {
        QMetaObject::invokeMethod(
            &window, [&] { window.close(); }, Qt::QueuedConnection);
    };
    QSocketNotifier ended(endings, QSocketNotifier::Read);
    QObject::connect(&ended, &QSocketNotifier::activated, &window, &QWidget::close);
    DeviceThreads threads(device);
    window.show();
    return application.exec();
}

}

int main(int argc, char** argv) {
    int endings = endSignals();
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") &&
        !qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen"); // the device runs without its window
    QApplication application(argc, argv);
    application.setApplicationName("KvOS Simulator");
    int result = 1;
    attempt([&] { result = run(application, endings); });
    return result;
}
