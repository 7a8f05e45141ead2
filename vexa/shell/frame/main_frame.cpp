#include "vexa/shell/frame/main_frame.h"

#include "common/look/qt_text.h"
#include "system/properties.h"
#include "vexa/shell/application.h"
#include "vexa/shell/bars/lock_keys.h"
#include "vexa/shell/bars/tool_bars.h"
#include "vexa/shell/documents/outside_changes.h"
#include "vexa/shell/frame/document_area.h"
#include "vexa/shell/help/splash_screen.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenu>
#include <QMimeData>
#include <QScreen>
#include <QSessionManager>
#include <QWindow>

namespace vexa {

CMainFrame::CMainFrame()
    : projectBar_(newProjectBar()), debugBar_(newDebugBar()), searchBar_(newToolBar("Search Bar")) {
    QApplication::setWindowIcon(applicationIcon()); // also for a message that comes while no window is active
    setAcceptDrops(true);
    setMenuBar(menus_);
    setStatusBar(status_);
    setCentralWidget(new DocumentArea);
    for (QToolBar* bar : {projectBar_, debugBar_, searchBar_})
        addToolBar(bar);
    searchBar_->setAllowedAreas(Qt::TopToolBarArea | Qt::BottomToolBarArea);
    addToolBar(Qt::BottomToolBarArea, keyBar_);
    panes_.emplace(*this);
    addCommands();
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &CMainFrame::focusMoved);
    const auto answerLogout = [this](QSessionManager& session) {
        const bool canAsk = session.allowsInteraction(), agrees = agreeToLogout(canAsk);
        if (canAsk) agrees ? session.release() : session.cancel();
    };
    connect(qApp, &QApplication::commitDataRequest, this, answerLogout, Qt::DirectConnection);

    CVEXAApp& application = app();
    application.session.stateChanged.listen(listening_, [this](State old) { stateChanged(old); });
    application.session.buildStarting.listen(listening_, [this] { panes_->showBuild(); });
    application.projectEvents.opened.listen(listening_, [this] { updateTitle(); });
    application.projectEvents.settingsChanged.listen(listening_, [this] { updateTitle(); });
    application.documents.activated.listen(listening_, [this](CVexaDocument*) { updateTitle(); });
    application.documents.titleChanged.listen(listening_, [this](CVexaDocument&) { updateTitle(); });
}

// The views go while the frame is still whole: they may ask for it.
CMainFrame::~CMainFrame() {
    qApp->removeEventFilter(this);
    listening_.end();
    hide();
    panes_->destroyViews();
}

std::vector<std::pair<Command, QWidget*>> CMainFrame::bars() const {
    return {{Command::projectBar, projectBar_},
            {Command::debugBar, debugBar_},
            {Command::searchBar, searchBar_},
            {Command::keyBar, keyBar_},
            {Command::statusBar, status_}};
}

void CMainFrame::addCommands() {
    CommandRouter& commands = app().commands;
    commands.takeKeys(*this);
    commands.on(Command::exit, [this] { close(); });
    commands.on(Command::resetLayout, [this] { resetLayout(); });
    for (const auto& [command, bar] : bars())
        commands.on(command, [bar = bar] { bar->setVisible(bar->isHidden()); }).checkedIf([bar = bar] {
            return !bar->isHidden();
        });
    connect(&pane(Command::chatPane), &QDockWidget::visibilityChanged, this, [this](bool isVisible) {
        if (isVisible) menus_->SetChatBadge(0);
    });
}

void CMainFrame::LoadFrame() {
    resize(screen()->availableSize() * 0.85);
    defaultLayout_ = saveState();
    const bool isKnown = settingsKey(layoutSection("Workspace")).exists();
    exchangeLayout(CSettingsHelper::load);
    // A maximized window has its normal size until it is on the screen, and large panes would shrink to that.
    layout()->setEnabled(!isMaximized());
    panes_->LoadPaneVisibility(Mode::noProject);
    stateChanged(State::noProject);
    if (isKnown)
        show();
    else
        showMaximized();
    for (const auto& [command, bar] : bars()) // a floating one came before this window, and would lie behind it
        if (bar->isWindow() && bar->isVisible()) bar->hide(), bar->show();
}

void CMainFrame::exchangeLayout(CSettingsHelper::Direction direction) {
    CSettingsHelper workspace(direction, settingsKey(layoutSection("Workspace")));
    std::string geometry = saveGeometry().toHex().toStdString(), state = saveState().toHex().toStdString();
    const std::string geometryNow = geometry, stateNow = state;
    // Qt may end the program over a layout that it has not written.
    const auto checkSum = [&] { return int(qChecksum(QByteArray::fromStdString(geometry + state))); };
    int storedSum = checkSum();
    workspace("Geometry", geometry);
    workspace("State", state);
    if (workspace.isLoading()) storedSum = checkSum(); // earlier versions didn't store one
    workspace("CheckSum", storedSum);
    bool wasMaximized = isMaximized();
    workspace("Maximized", wasMaximized);
    if (storedSum != checkSum()) geometry = geometryNow, state = stateNow;
    // Before the window is maximized: Qt would restore the state again when it has its size, and may end the program.
    if (state != stateNow) restoreState(QByteArray::fromHex(state.c_str()));
    const bool hasPlace = geometry == geometryNow || restoreGeometry(QByteArray::fromHex(geometry.c_str()));
    if (!hasPlace && wasMaximized) setWindowState(Qt::WindowMaximized); // on a much larger or smaller screen
    for (const auto& [command, bar] : bars()) {
        bool isShown = workspace.isLoading() || !bar->isHidden();
        workspace.subSection("_Bar_" + (bar == status_ ? "Statusbar" : fromQt(bar->windowTitle())))("Visible", isShown);
        bar->setVisible(isShown);
    }
    panes_->exchange(workspace);
}

void CMainFrame::resetLayout() {
    const QPointer former = QApplication::focusWidget();
    panes_->reset([this] { restoreState(defaultLayout_); });
    for (const auto& [command, bar] : bars())
        bar->show();
    panes_->LoadPaneVisibility(modeOf(app().session.state()));
    if (former && former->isVisible())
        focus(*former); // a pane that has docked has taken it
    else if (former)
        app().documents.FocusActiveView(); // it was in a pane that is hidden now
}

// What the user has chosen meanwhile stays: panes, the tabs in front and the focus.
void CMainFrame::restoreLargeLayout() {
    const QPointer former = focusWidget();
    panes_->noteTabs();
    restoreState(std::exchange(largeLayout_, {}));
    panes_->LoadPaneVisibility({});
    if (former) former->setFocus();
}

void CMainFrame::stateChanged(State old) {
    const State state = app().session.state();
    if (modeOf(old) != modeOf(state) && !isClosing_) {
        panes_->SavePaneVisibility(modeOf(old));
        panes_->LoadPaneVisibility(modeOf(state));
        centralWidget()->update();
    }
    if (std::string label = app().session.statusText().label; !label.empty()) label_ = std::move(label);
    updateTitle();
    if (old == State::running && IsStoppedState(state)) QApplication::alert(this, 1000);
}

// "demo (simulator) BREAK - VEXA - main"
void CMainFrame::updateTitle() {
    std::string title = "VEXA";
    if (app().project && app().session.state() != State::noProject) {
        IPlixFile& file = app().project->file();
        title = text::format("%s (%s) %s - %s", com::get(file, &IPlixFile::get_ProjectName),
                             com::get(file, &IPlixFile::get_PlatformName), label_, title);
    }
    if (const CVexaDocument* document = app().documents.GetActiveDocument()) title += " - " + document->title();
    setWindowTitle(toQt(title));
}

// Or a pane or a bar that floats.
bool CMainFrame::isActive() const {
    const QWidget* active = QApplication::activeWindow();
    return active == this || qobject_cast<const QDockWidget*>(active) || qobject_cast<const QToolBar*>(active);
}

void CMainFrame::focus(QWidget& part) {
    const bool wasActive = isActive();
    part.setFocus();
    if (asker_)
        asker_ = part.window()->windowHandle();
    else if (wasActive && hasKeysHere())
        part.activateWindow();
}

void CMainFrame::turnBack() {
    if (QGuiApplication::applicationState() != Qt::ApplicationActive) return; // the user is at another program
    if (QGuiApplication::focusWindow() == writtenIn_) return;                 // the next change is the user's
    asker_ = writtenIn_;
    forgetAsker();
    QTimer::singleShot(100, this, [this] {
        if (asker_ && hasDeviceKeys()) activateWindow(); // KDE may turn to one that has started meanwhile
    });
}

// The window manager may turn to another program, and the user to any window later.
void CMainFrame::forgetAsker() {
    QTimer::singleShot(500, this, [this] {
        if (!QGuiApplication::modalWindow()) asker_.clear();
    });
}

// Behind a dialog, window managers turn to a window of their choice, and the next key might change the source. They
// refuse to turn to another one before they have done that.
void CMainFrame::focusMoved(QWindow* now) {
    keyBar_->UpdateLabels({});                              // whoever has the keys now learns that they are released
    const bool isAsking = QGuiApplication::modalWindow();   // perhaps by a dialog of GNOME's, which is no window here
    if (now ? now->type() == Qt::Popup : !isAsking) return; // a menu, which may lead to a dialog, or another program
    if (isAsking || now->isModal())                         // or the help on it
        asker_ = asker_ ? asker_ : writtenIn_;
    else if (const QPointer<QWindow> asker = std::exchange(asker_, nullptr);
             asker && asker != now && asker->isVisible() && hasKeysHere())
        asker->requestActivate();
    else if (now == windowHandle() || now->type() != Qt::Window) // the help is only read
        writtenIn_ = now;
}

QWidget* CMainFrame::showButton(Command command) const {
    for (QToolBar* bar : {projectBar_, debugBar_})
        if (QWidget* button = bar->widgetForAction(app().commands.action(command))) return bar->show(), button;
    return nullptr;
}

QMenu* CMainFrame::createPopupMenu() {
    auto* menu = new QMenu(this);
    app().commands.fill(*menu, barsMenu());
    Q_EMIT menu->aboutToShow(); // Qt doesn't open one that is empty
    return menu;
}

bool CMainFrame::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::Move:
    case QEvent::Resize:
        if (!largeLayout_.isEmpty() && size() != normalGeometry().size()) restoreLargeLayout();
        app().attempt(moved);
        break;
    case QEvent::WindowActivate: QTimer::singleShot(0, this, [this] { activated(); }); break;
    case QEvent::WindowDeactivate: // whoever comes back wants to go on writing, not to choose from a menu
        if (QWidget* last = focusWidget() == menus_ ? app().commands.lastFocus() : nullptr) last->setFocus();
        break;
    case QEvent::WindowUnblocked: forgetAsker(); break;
    default: break;
    }
    return QMainWindow::event(event);
}

void CMainFrame::activated() {
    QTimer::singleShot(100, status_, &CVexaStatusBar::showLockKeys); // under Wayland the window has the focus first
    const bool mayAsk = app().preferences.TrackExternalChanges && !isClosing_ && !QApplication::activeModalWidget();
    if (mayAsk && !app().commands.runFirst(checkOutsideChanges)) // it must not reload what is being saved
        QTimer::singleShot(100, this, [this] { activated(); });
}

// Window managers don't know the window of a pane or a bar while it is dragged, and KDE's would never give that the
// keys later on; it may also lose one that is hidden and shown at once. So each part is shown again in a new one.
static void endFloatingWindow(QObject* watched) {
    const auto* part = qobject_cast<QWidget*>(watched);
    const bool canFloat = qobject_cast<const QDockWidget*>(part) || qobject_cast<const QToolBar*>(part);
    if (canFloat && part->isWindow() && part->windowHandle()) part->windowHandle()->destroy();
}

// Alt+1 is the key of the 1 also on keyboards that make one only with Shift, as in France and Czechia.
static Command commandOfDigitKey(const QKeyEvent& key) {
    const int digit = int(key.nativeScanCode()) - 9;
    if (key.modifiers() != Qt::AltModifier || digit < 1 || digit > 9 || key.key() == Qt::Key_0 + digit)
        return Command::none;
    return CommandRouter::commandOf(QKeyCombination(Qt::AltModifier, Qt::Key(Qt::Key_0 + digit)));
}

// A right click's menu opens at the press. Its release chooses nothing: the hand may have moved a little, or be on its
// way. Whoever holds the button, and lets go at an entry, takes longer.
bool CMainFrame::endsRightClick(const QObject& target, const QMouseEvent& event) {
    const bool isInMenu = qobject_cast<const QMenu*>(&target);
    if (event.type() == QEvent::MouseButtonPress && !isInMenu) {
        rightPress_ = event.globalPosition();
        rightPressTime_ = event.timestamp();
    }
    if (event.type() != QEvent::MouseButtonRelease || !isInMenu) return false;
    const bool isNear =
        (event.globalPosition() - rightPress_).manhattanLength() < 2 * QApplication::startDragDistance();
    return event.timestamp() - rightPressTime_ < quint64(QApplication::doubleClickInterval()) / (isNear ? 1 : 2);
}

// The modifier and lock keys, whichever window gets them, right clicks, and the end of the session.
bool CMainFrame::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Expose && watched == windowHandle() && !layout()->isEnabled()) {
        // KDE maximizes the window only after this, a slow desktop seconds later. After ten the layout is the user's.
        if (size() == normalGeometry().size()) largeLayout_ = saveState();
        QTimer::singleShot(10'000, this, [this] { largeLayout_.clear(); });
        layout()->setEnabled(true);
        panes_->LoadPaneVisibility({});
    }
    if (event->type() == QEvent::Hide && !event->spontaneous()) endFloatingWindow(watched); // not when minimized
    if (event->type() == QEvent::Hide && watched->isWindowType()) QTimer::singleShot(300, this, findKeys);
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease) {
        const auto& mouse = *static_cast<QMouseEvent*>(event);
        if (mouse.button() == Qt::RightButton && watched->isWidgetType() && endsRightClick(*watched, mouse))
            return true;
    }
    if (event->type() == QEvent::Quit) {
        isLoggedOut_ = hasAgreedToLogout_;
        return !close(); // Qt would close the windows in any order, and floating panes be stored as closed
    }
    if ((event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) || !watched->isWindowType())
        return false;
    // Another program has stopped the logout, and the user goes on.
    if (event->type() == QEvent::KeyPress) hasAgreedToLogout_ = false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    switch (key.key()) {
    case Qt::Key_Shift:
    case Qt::Key_Control:
    case Qt::Key_Alt:
    case Qt::Key_Meta:
        keyBar_->UpdateLabels(key.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier));
        break;
    case Qt::Key_CapsLock:
    case Qt::Key_NumLock: status_->showLockKeys(); break;
    }
    return event->type() == QEvent::KeyPress && isActive() && app().commands.run(commandOfDigitKey(key));
}

bool CMainFrame::mayClose() { return app().session.ConfirmStop() && app().SaveAllModified(); }

bool CMainFrame::agreeToLogout(bool canAsk) {
    hasAgreedToLogout_ = false;
    app().commands.attempt([&] { hasAgreedToLogout_ = canAsk ? mayClose() : app().SaveAll(); });
    return hasAgreedToLogout_;
}

void CMainFrame::closeEvent(QCloseEvent* event) {
    event->ignore();
    app().commands.attempt([&] {
        const bool canAsk = !std::exchange(isLoggedOut_, false);
        if (canAsk && !mayClose()) return;
        isClosing_ = true;
        event->accept();
        panes_->SavePaneVisibility(modeOf(app().session.state()));
        const std::string failure = storeSettings([this] { exchangeLayout(CSettingsHelper::save); });
        if (canAsk && !failure.empty())
            app().user.tell("The settings of VEXA can't be saved.\n" + failure, User::Sign::error);
        app().projects->CloseProject();
    });
}

static std::string droppedProject(const QDropEvent& event) {
    for (const QUrl& url : event.mimeData()->urls())
        if (url.isLocalFile() && url.fileName().endsWith(".kpr", Qt::CaseInsensitive)) return fromQt(url.toLocalFile());
    return {};
}

void CMainFrame::dragEnterEvent(QDragEnterEvent* event) { event->setAccepted(!droppedProject(*event).empty()); }

void CMainFrame::dropEvent(QDropEvent* event) {
    QTimer::singleShot(0, this, [path = droppedProject(*event)] {
        app().commands.attempt([&] { app().projects->OpenDocumentFile(path); });
    });
}

}
