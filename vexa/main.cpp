#include "common/look/look.h"
#include "vexa/rooms.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QSocketNotifier>
#include <QThread>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace {

int answers = 0; // events of the main thread that are being answered, one within the other

void end();

class Program : public QApplication {
public:
    using QApplication::QApplication;

private:
    bool notify(QObject* receiver, QEvent* event) override {
        if (QThread::currentThread() != thread()) return QApplication::notify(receiver, event);
        if (event->type() == QEvent::Quit && answers > 1) return end(), true; // a logout
        const QScopedValueRollback answering(answers, answers + 1);
        return QApplication::notify(receiver, event);
    }
};

int endings[2]; // a pipe; readable when somebody wants the program to end

void noteEnding(int) { (void)!write(endings[1], "", 1); }

// A second signal, while the first is being answered, ends the program at once.
void listenForEndings() {
    struct sigaction action{};
    action.sa_handler = noteEnding;
    action.sa_flags = int(SA_RESTART | SA_RESETHAND);
    for (const int signal : {SIGINT, SIGTERM})
        sigaction(signal, &action, nullptr);
}

// What waits for the user, a page or a search still needs the project. It goes on first, as if the user had closed the
// question or pressed Escape.
void end() {
    if (answers == 1) {
        QApplication::quit();
        return listenForEndings();
    }
    QWidget* menu = QApplication::activePopupWidget();
    if (QWidget* question = menu ? menu : QApplication::activeModalWidget()) {
        question->close();
    } else {
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(qApp, &escape);
    }
    QTimer::singleShot(20, end);
}

// Whoever ends the program from outside ends it as the user does, who may still have to save. That the terminal where
// it was started closes is no reason to end.
void answerEndings(QSocketNotifier& ended) {
    if (pipe2(endings, O_CLOEXEC | O_NONBLOCK) != 0) return;
    std::signal(SIGHUP, [](int) {}); // unlike SIG_IGN this is not inherited by the programs that it starts
    listenForEndings();
    ended.setSocket(endings[0]);
    ended.setEnabled(true);
    QObject::connect(&ended, &QSocketNotifier::activated, [] {
        for (char byte; read(endings[0], &byte, 1) > 0;) {
        }
        end();
    });
}

// The web engine comes with the first form, and complains that this is late. It works all the same.
void passMessage(QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.contains("AA_ShareOpenGLContexts") && !text.startsWith("No suitable graphics backend"))
        std::fprintf(stderr, "%s\n", qPrintable(text));
}

}

int main(int count, char** arguments) {
    look::adaptEnvironment();
    qInstallMessageHandler(passMessage);
    Program qt(count, arguments);
    QApplication::setApplicationName("VEXA");
    const std::vector<std::string> given(arguments + 1, arguments + count);
    vexa::CVEXAApp application(vexa::parseStartOptions(given), vexa::userAtTheWindows());
    if (!application.attempt([&] { application.InitInstance(vexa::allRooms()); })) return 1;
    QSocketNotifier ended(QSocketNotifier::Read);
    answerEndings(ended);
    QTimer::singleShot(0, &application.commands, [&] { application.openFirstProject(); });
    return QApplication::exec();
}
