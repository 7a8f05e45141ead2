// Is preloaded into a program, which then takes SIGUSR1 for the end of the desktop's session.

#include <QApplication>
#include <QTimer>
#include <csignal>

static volatile std::sig_atomic_t isDue = false;

static void listen() {
    std::signal(SIGUSR1, [](int) { isDue = true; });
    auto* timer = new QTimer(qApp);
    timer->callOnTimeout([] {
        if (!isDue) return;
        isDue = false;
        QEvent end(QEvent::Quit); // as Qt sends it then, from wherever it waits
        QApplication::sendEvent(qApp, &end);
    });
    timer->start(1);
}
Q_COREAPP_STARTUP_FUNCTION(listen)

// The address sanitizer wants to be the first library.
extern "C" const char* __asan_default_options() { return "verify_asan_link_order=0"; }
