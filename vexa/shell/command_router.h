#pragma once
// Who carries a command out: the widget that last had the focus or one around it, else the active document's view, else
// the application. Whoever handles a command also says whether it is enabled.
//   app().commands.on(this, Command::copy, [this] { Copy(); }).enabledIf([this] { return hasSelection(); });

#include "vexa/core/commands.h"

#include <QKeySequence>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <functional>
#include <map>

class QAction;
class QMenu;

namespace vexa {

class Core;

class CommandRouter : public QObject {
public:
    class Handler {
    public:
        Handler& enabledIf(std::function<bool()> condition);
        Handler& byState(); // as the session says for this command
        Handler& checkedIf(std::function<bool()> condition);
        Handler& named(std::function<std::string()> text);

    private:
        friend CommandRouter;
        std::function<void()> run_;
        std::function<bool()> isEnabled_, isChecked_;
        std::function<std::string()> text_;
        bool followsState_ = false;
    };

    explicit CommandRouter(Core& core);

    Handler& on(Command command, std::function<void()> run) { return on(nullptr, command, std::move(run)); }
    // For as long as the widget lives.
    Handler& on(QWidget* context, Command command, std::function<void()> run);
    void setActiveView(QWidget* view);
    QWidget* lastFocus() const; // menus, bars and dialogs only borrow it; null when it can't be seen any more

    // `from` stands in for the widget with the focus.
    bool isEnabled(Command command, QWidget* from = nullptr) const;
    bool run(Command command, QWidget* from = nullptr); // unless it is disabled; a failure is told
    void post(Command command);
    // What may ask the user or wait for a form's page. A second click that was made before is dropped meanwhile.
    void attempt(const std::function<void()>& work);
    // For a click, which may be such a second one: false when it is dropped.
    bool runFirst(const std::function<void()>& work);

    // Menus ask the handlers when they open.
    void fill(QMenu& menu, const Menu& entries, QWidget* from = nullptr);
    void showContextMenu(QWidget* from, const Menu& entries, QPoint onScreen);
    // Gives a menu the entries that change.
    std::function<void(QMenu&, MenuEntry::Filling)> addChangingEntries;

    // For bars. These are asked again after `update`, which a change of state, focus or document calls by itself.
    QAction* action(Command command);
    void update();

    // The window gives every key of the table to its command; that of a disabled one does nothing. A widget that needs
    // one for itself accepts its ShortcutOverride event.
    void takeKeys(QWidget& window);
    bool exists(Command command) const; // in this mode
    static QList<QKeySequence> keysOf(Command command);
    static Command commandOf(const QKeySequence& key);

private:
    const Handler* find(Command command, QWidget* from) const;
    bool isEnabled(Command command, const Handler* handler) const;
    QAction* newAction(Command command, QWidget* from, QObject* parent);
    void refresh(QAction& action, Command command, const char* ownText, QWidget* from) const;
    void addEntries(QMenu& menu, const Menu& entries, QWidget* from);
    void noteFocus(QWidget* widget);

    Core& core_;
    std::map<const QWidget*, std::map<Command, Handler>> handlers_;
    std::map<Command, QAction*> actions_;
    QPointer<QWidget> lastFocus_, activeView_;
    QPointer<QMenu> contextMenu_;
    QTimer updateTimer_;
    bool isRunning_ = false;
};

}
