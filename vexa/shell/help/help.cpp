#include "vexa/shell/help/help.h"

#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help_window.h"
#include "vexa/shell/help/splash_screen.h"

#include <QApplication>
#include <QKeyEvent>
#include <QShortcut>
#include <QUrl>

namespace vexa {

namespace {

// Over a modal dialog only a window that belongs to it can be used.
HelpWindow& openHelpWindow() {
    QWidget* owner = QApplication::activeModalWidget() ? QApplication::activeModalWidget() : &app().frame();
    QPointer<HelpWindow>& window = app().one<QPointer<HelpWindow>>();
    if (window && window->findChildren<QWidget*>().contains(owner))
        window.clear(); // the dialog has come up over the help, and would go with it
    else if (window && window->parentWidget() != owner)
        delete window;
    if (!window) {
        window = new HelpWindow(helpFolder(), owner);
        QObject::connect(window, &QDialog::finished, &app().frame(), &CMainFrame::turnBack);
    }
    window->show();
    window->raise();
    window->activateWindow();
    return *window;
}

// For what sets no topic: the explorer, which knows nothing of the manual, and the smaller dialogs. In the help itself
// the key may still be down from before.
class DialogHelp : public QObject {
public:
    DialogHelp() { qApp->installEventFilter(this); }

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::KeyPress ||
            static_cast<QKeyEvent*>(event)->keyCombination() != QKeyCombination(Qt::Key_F1) ||
            QApplication::activeWindow() == app().one<QPointer<HelpWindow>>())
            return false;
        const auto topic = app().session.isSelectingTarget() ? HelpTopic::deviceExplorer : HelpTopic::contents;
        app().attempt([=] { ShowPaneHelp(topic); });
        return true;
    }
};

}

std::string pageOf(HelpTopic topic) {
    constexpr const char* names[] = {
        "index",
        "pane_output",
        "device_explorer",
        "dialog_add_new_file",
        "dialog_add_existing_file",
        "dialog_change_type",
        "pane_watch",
        "pane_bookmarks",
        "pane_breakpoints",
        "pane_call_stack",
        "pane_project",
        "pane_locals",
        "dialog_condition",
        "pane_files",
        "dialog_new_project",
        "dialog_project_settings",
        "pane_file",
        "dialog_definitions",
        "forms",
    };
    return names[int(topic)] + std::string(".htm");
}

std::string& helpFolder() {
    static std::string folder = path::full(files::programFolder() + "../docs") + "/";
    return folder;
}

void ShowPaneHelp(HelpTopic topic) { openHelpWindow().showPage(toQt(pageOf(topic))); }

void ShowHelpKeyword(const std::string& keyword, EKvLang language) {
    if (keyword.empty())
        ShowPaneHelp(HelpTopic::contents);
    else
        openHelpWindow().showKeyword(toQt(keyword), codeLanguageOf(language) == EKvLang_C);
}

void setHelpTopic(QWidget* window, HelpTopic topic) {
    const auto show = [topic] { app().attempt([topic] { ShowPaneHelp(topic); }); };
    if (qobject_cast<QDialog*>(window))
        QObject::connect(new QShortcut(Qt::Key_F1, window), &QShortcut::activated, show);
    else
        app().commands.on(window, Command::contextHelp, show);
}

void installHelp(CVEXAApp& application) {
    CommandRouter& commands = application.commands;
    for (const Command command : {Command::manual, Command::contextHelp})
        commands.on(command, [] { ShowPaneHelp(HelpTopic::contents); });
    commands.on(Command::onlineSupport, [] { look::openOutside(QUrl(toQt(webSetting("SupportPage")))); }).enabledIf([] {
        return !webSetting("SupportPage").empty();
    });
    commands.on(Command::about, [] { CVexaSplashScreen(&app().frame()).exec(); });
    application.one<DialogHelp>();
}

}
