#include "vexa/shell/command_router.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/core/core.h"

#include <QApplication>
#include <QDialog>
#include <QMenu>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QToolBar>

namespace vexa {

using Handler = CommandRouter::Handler;

Handler& Handler::enabledIf(std::function<bool()> condition) {
    isEnabled_ = std::move(condition);
    return *this;
}

Handler& Handler::byState() {
    followsState_ = true;
    return *this;
}

Handler& Handler::checkedIf(std::function<bool()> condition) {
    isChecked_ = std::move(condition);
    return *this;
}

Handler& Handler::named(std::function<std::string()> text) {
    text_ = std::move(text);
    return *this;
}

CommandRouter::CommandRouter(Core& core) : core_(core) {
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { noteFocus(now); });
    updateTimer_.setSingleShot(true);
    updateTimer_.callOnTimeout([this] {
        for (const auto& [command, action] : actions_)
            refresh(*action, command, nullptr, nullptr);
    });
}

// Menus, buttons of bars and dialogs only borrow the focus.
void CommandRouter::noteFocus(QWidget* widget) {
    if (!widget || qobject_cast<QMenu*>(widget) || qobject_cast<QMenuBar*>(widget) ||
        qobject_cast<QDialog*>(widget->window()))
        return;
    if (qobject_cast<QToolBar*>(widget->parentWidget()) && !handlers_.contains(widget)) return;
    lastFocus_ = widget;
    update();
}

QWidget* CommandRouter::lastFocus() const { return lastFocus_ && lastFocus_->isVisible() ? lastFocus_ : nullptr; }

void CommandRouter::setActiveView(QWidget* view) {
    activeView_ = view;
    update();
}

Handler& CommandRouter::on(QWidget* context, Command command, std::function<void()> run) {
    if (context && !handlers_.contains(context))
        connect(context, &QObject::destroyed, this, [this, context] { handlers_.erase(context); });
    Handler& handler = handlers_[context][command] = {};
    handler.run_ = std::move(run);
    return handler;
}

const Handler* CommandRouter::find(Command command, QWidget* from) const {
    const auto handlerOf = [&](const QWidget* context) -> const Handler* {
        const auto handlers = handlers_.find(context);
        return handlers != handlers_.end() && handlers->second.contains(command) ? &handlers->second.at(command)
                                                                                 : nullptr;
    };
    if (!from) from = lastFocus();
    for (const QWidget* widget = from; widget; widget = widget->parentWidget())
        if (const Handler* handler = handlerOf(widget)) return handler;
    // The view, or the part of it that takes its focus.
    for (const QWidget* widget = activeView_; widget; widget = widget->focusProxy())
        if (const Handler* handler = handlerOf(widget)) return handler;
    return handlerOf(nullptr);
}

bool CommandRouter::isEnabled(Command command, const Handler* handler) const {
    if (!handler || (handler->followsState_ && !core_.session.isEnabled(command))) return false;
    try {
        return !handler->isEnabled_ || handler->isEnabled_();
    } catch (const com::ComError&) {
        return false;
    }
}

bool CommandRouter::isEnabled(Command command, QWidget* from) const { return isEnabled(command, find(command, from)); }

bool CommandRouter::run(Command command, QWidget* from) {
    const Handler* handler = find(command, from);
    if (!handler) return false;
    const Handler held = *handler; // it may close its own window
    if (!isEnabled(command, &held)) return false;
    attempt(held.run_);
    update();
    return true;
}

void CommandRouter::attempt(const std::function<void()>& work) {
    const QScopedValueRollback running(isRunning_, true);
    core_.attempt(work);
}

bool CommandRouter::runFirst(const std::function<void()>& work) {
    if (isRunning_) return false;
    attempt(work);
    return true;
}

void CommandRouter::post(Command command) {
    QTimer::singleShot(0, this, [this, command] { run(command); });
}

void CommandRouter::update() {
    if (!updateTimer_.isActive()) updateTimer_.start(0);
}

bool CommandRouter::exists(Command command) const {
    return !infoOf(command).isAdvanced || core_.preferences.isAdvanced;
}

QList<QKeySequence> CommandRouter::keysOf(Command command) {
    QList<QKeySequence> keys;
    for (const QString& key : QString(infoOf(command).keys).split(';', Qt::SkipEmptyParts))
        keys.append(QKeySequence(key, QKeySequence::PortableText));
    return keys;
}

Command CommandRouter::commandOf(const QKeySequence& key) {
    static const auto commands = [] {
        std::map<QKeySequence, Command> all;
        for (const CommandInfo& info : allCommands())
            for (const QKeySequence& own : keysOf(info.command))
                all[own] = info.command;
        return all;
    }();
    const auto found = commands.find(key);
    return found == commands.end() ? Command::none : found->second;
}

void CommandRouter::takeKeys(QWidget& window) {
    for (const CommandInfo& info : allCommands()) {
        if (!*info.keys || !exists(info.command)) continue;
        auto* shortcut = new QShortcut(&window);
        shortcut->setKeys(keysOf(info.command));
        connect(shortcut, &QShortcut::activated, this, [this, &info] { run(info.command); });
    }
}

// "F11, F8"
static QString keysText(Command command) { return QString(infoOf(command).keys).replace(";", ", "); }

static QIcon iconOf(const CommandInfo& info) {
    switch (info.command) {
    case Command::run: return look::icon(info.icon, look::colours::good);
    case Command::pause: return look::icon(info.icon, look::colours::waiting);
    case Command::stop:
    case Command::toggleBreakpoint: return look::icon(info.icon, look::colours::bad);
    default: return *info.icon ? look::icon(info.icon) : QIcon();
    }
}

QAction* CommandRouter::newAction(Command command, QWidget* from, QObject* parent) {
    const CommandInfo& info = infoOf(command);
    auto* action = new QAction(iconOf(info), info.text, parent);
    action->setData(int(command));
    action->setStatusTip(info.hint);
    if (*info.keys) action->setToolTip(QString("%1 (%2)").arg(action->toolTip(), keysText(command)));
    connect(action, &QAction::triggered, this, [this, command, from = QPointer(from)] {
        if (!isRunning_) run(command, from);
    });
    return action;
}

void CommandRouter::refresh(QAction& action, Command command, const char* ownText, QWidget* from) const {
    const Handler* handler = find(command, from);
    action.setCheckable(handler && handler->isChecked_);
    if (action.isCheckable()) action.setChecked(handler->isChecked_());
    QString text = ownText ? ownText : infoOf(command).text;
    if (handler && handler->text_) text = toQt(handler->text_());
    const bool isInMenu = qobject_cast<QMenu*>(action.parent());
    action.setText(isInMenu && *infoOf(command).keys ? text + '\t' + keysText(command) : text);
    action.setEnabled(isEnabled(command, handler));
}

QAction* CommandRouter::action(Command command) {
    QAction*& action = actions_[command];
    if (!action) action = newAction(command, nullptr, this);
    update();
    return action;
}

void CommandRouter::addEntries(QMenu& menu, const Menu& entries, QWidget* from) {
    for (const MenuEntry& entry : entries) {
        if (entry.command != Command::none) {
            if (!exists(entry.command)) continue;
            menu.addAction(newAction(entry.command, from, &menu));
            refresh(*menu.actions().back(), entry.command, entry.text, from);
        } else if (entry.text) {
            fill(*menu.addMenu(entry.text), entry.entries, from);
        } else if (entry.filling) {
            if (addChangingEntries) addChangingEntries(menu, entry.filling);
        } else {
            menu.addSeparator();
        }
    }
}

void CommandRouter::fill(QMenu& menu, const Menu& entries, QWidget* from) {
    connect(&menu, &QMenu::aboutToShow, this, [this, &menu, entries, from = QPointer(from)] {
        qDeleteAll(menu.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
        menu.clear();
        core_.attempt([&] { addEntries(menu, entries, from); });
    });
}

void CommandRouter::showContextMenu(QWidget* from, const Menu& entries, QPoint onScreen) {
    // Until the next one: left to deleteLater, it would go with the first event that its own command lets in.
    delete contextMenu_;
    contextMenu_ = new QMenu(from->window()); // which outlives a view that the command closes
    fill(*contextMenu_, entries, from);
    contextMenu_->popup(onScreen);
}

}
