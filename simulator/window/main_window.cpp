#include "simulator/window/main_window.h"

#include "common/look/link.h"
#include "common/look/qt_text.h"
#include "simulator/window/behind.h"
#include "simulator/window/dialogs.h"
#include "simulator/window/settings_dialog.h"
#include "system/errors.h"

#include <QGuiApplication>
#include <QHBoxLayout>
#include <QMenuBar>
#include <QPainter>
#include <QScreen>
#include <QWindow>

namespace {

constexpr int refreshPeriod = 30; // ms

QIcon deviceIcon() {
    QPixmap picture(64, 64);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(64, 70, 78));
    painter.drawRoundedRect(4, 8, 56, 48, 8, 8);
    painter.setBrush(QColor(74, 163, 223));
    painter.drawRect(10, 15, 30, 24);
    painter.setBrush(QColor(0, 255, 0));
    painter.drawEllipse(46, 15, 7, 7);
    painter.setBrush(QColor(255, 0, 0));
    painter.drawEllipse(46, 27, 7, 7);
    painter.setBrush(QColor(176, 184, 194));
    for (int i = 0; i < 4; ++i)
        painter.drawRect(10 + i * 12, 45, 8, 5);
    return picture;
}

// A word in the menu bar about what the device lacks. A click tells the rest.
QWidget* lackLink(const QString& word, const QString& tip, const QString& explanation) {
    auto* link = new look::Link(word);
    link->setFocusPolicy(Qt::NoFocus);
    link->setToolTip(tip + " Click to see why.");
    QObject::connect(link, &QAbstractButton::clicked, link,
                     [explanation] { showMessage(look::Sign::information, explanation); });
    auto* corner = new QWidget;
    auto* layout = new QHBoxLayout(corner);
    layout->setContentsMargins(0, 0, 8, 0);
    layout->addWidget(link);
    return corner;
}

QWidget* lackOf(const Computer& computer) {
    if (computer.isOutOfReach())
        return lackLink("Out of reach", "The IDE can't reach this device.",
                        "Another program has the computer's UDP port 65535, perhaps the simulator of another user. "
                        "End it, and then press RST here.");
    if (computer.networkObstacle().empty()) return nullptr;
    return lackLink("No network", "The device's sockets don't work.",
                    toQt(computer.networkObstacle() +
                         ".\n\nThe IDE reaches the device all the same, but its sockets don't work. \"./run echo\", or "
                         "\"launch --network\" with your own application, starts the simulator with a network."));
}

// What is stored is the window without its frame, whose size nobody knows before the window is shown. False: there is
// no place to go back to.
bool restorePlace(QWidget& window, settings::Key& settings, const std::string& name) {
    auto stored = [&](const char* part) { return int(settings.number(name + part).value_or(-1)); };
    QPoint place(stored("PosLeft"), stored("PosTop"));
    QSize size(stored("Width"), stored("Height"));
    const QScreen* screen = QGuiApplication::screenAt(place);
    if (place.x() == -1 || place.y() == -1 || !screen) return false; // it may have gone
    if (size.isEmpty()) size = window.testAttribute(Qt::WA_Resized) ? window.size() : window.sizeHint();
    const QRect room = screen->availableGeometry();
    // Only a window that nobody has placed yet is where its caption belongs: its device has restarted at once, or had
    // no display. One that comes from a larger screen leaves room for the caption too.
    if (place.y() < room.top() + 10 || size != size.boundedTo(room.size())) {
        window.resize(size.boundedTo(room.size() * 9 / 10));
        return true;
    }
    place.rx() = std::min(place.x(), room.right() + 1 - size.width());
    place.ry() = std::min(place.y(), room.bottom() + 1 - size.height());
    window.setGeometry({place, size});
    return true;
}

void savePlace(const QWidget& window, settings::Key& settings, const std::string& name) {
    QRect place = window.geometry();
    settings.set(name + "PosLeft", int32_t(place.x()));
    settings.set(name + "PosTop", int32_t(place.y()));
    settings.set(name + "Width", int32_t(place.width()));
    settings.set(name + "Height", int32_t(place.height()));
}

}

MainWindow::MainWindow(Device& device, Computer& computer, uint32_t old)
    : device_(device), computer_(computer),
      face_(new Face(device.panel, [this] { device_.restart(RestartCause::user); })),
      log_(new LogWindow(this, computer)) {
    setWindowTitle("KvOS Simulator");
    setWindowIcon(deviceIcon());
    setCentralWidget(face_);
    addMenus();
    setAttribute(Qt::WA_ShowWithoutActivating, old);
    restorePositions(old);
    connect(&refresh_, &QTimer::timeout, face_, [this] { face_->refresh(); });
    refresh_.start(refreshPeriod);
    rest_.setSingleShot(true);
    connect(&rest_, &QTimer::timeout, this, &MainWindow::savePositions);
}

void MainWindow::addMenus() {
    auto add = [this](QMenu* menu, const char* text, auto action) {
        QAction* entry = menu->addAction(text);
        connect(entry, &QAction::triggered, this, action);
        return entry;
    };
    QMenu* simulator = menuBar()->addMenu("&Simulator");
    QAction* onTop = add(simulator, "&Always On Top", [this](bool on) { setAlwaysOnTop(on); });
    onTop->setCheckable(true);
    onTop->setChecked(computer_.settings.number("AlwaysOnTop").value_or(0));
    if (onTop->isChecked()) setWindowFlag(Qt::WindowStaysOnTopHint);
    add(simulator, "Show &Log Window", [this] { showLog(); });
    simulator->addSeparator();
    add(simulator, "&Settings...", [this] {
        if (SettingsDialog(computer_.settings).exec() == QDialog::Accepted) computer_.restart(RestartCause::user);
    });
    simulator->addSeparator();
    add(simulator, "E&xit", [this] { close(); });

    QMenu* device = menuBar()->addMenu("&Device");
    add(device, "Clear the &LCD", [this] { device_.panel.clearLcd(); });
    add(device, "Reset &Keypad Labels", [this] { device_.panel.resetKeypadLabels(); });
    device->addSeparator();
    auto reset = [&](const char* text, const char* message, const char* file) {
        add(device, text, [this, message, file] {
            computer_.LogMessage(message);
            computer_.resetBackingFile(file);
        });
    };
    reset("Clear the &Program Flash", "Resetting flash file...", "flash");
    reset("Clear the &EEPROM (stor.)", "Resetting EEPROM file...", "eeprom");
    reset("Clear the &Data Flash (fd.)", "Resetting FD file...", "fd");

    QMenu* help = menuBar()->addMenu("&Help");
    add(help, "Online &Manual", [] { openManual("simulator"); })->setShortcut(Qt::Key_F1);
    help->addSeparator();
    add(help, "&About", [] { showMessage(look::Sign::information, "KvOS Simulator\nVersion 1.0.0 (x86)", "About"); });
    if (QWidget* lack = lackOf(computer_)) menuBar()->setCornerWidget(lack);
}

void MainWindow::setAlwaysOnTop(bool on) {
    look::attempt([&] { computer_.settings.set("AlwaysOnTop", int32_t(on)); });
    overrideWindowFlags(windowFlags().setFlag(Qt::WindowStaysOnTopHint, on)); // setWindowFlag() would make a new window
    windowHandle()->setFlag(Qt::WindowStaysOnTopHint, on);
}

// Beside this window: on the left, or on the right when there is no room. On a narrow screen this one moves aside.
void MainWindow::showLog() {
    if (!log_->isVisible()) {
        constexpr int gap = 20;
        int left = frameGeometry().left() - gap - log_->frameGeometry().width();
        QRect room = screen()->availableGeometry();
        if (left < room.left()) {
            int right = frameGeometry().right() + gap;
            int aside = std::max(0, std::min(right + log_->width() - room.right(), x() - room.left()));
            move(x() - aside, y());
            left = right - aside;
        }
        log_->move(left, frameGeometry().top());
        log_->show();
    }
    log_->raise();
}

void MainWindow::restorePositions(uint32_t old) {
    settings::Key& settings = computer_.settings;
    restorePlace(*this, settings, "Window");
    if (settings.number("IsWindowMaximized").value_or(0)) setWindowState(Qt::WindowMaximized);
    log_->setAttribute(Qt::WA_ShowWithoutActivating);
    if (!settings.number("IsLogWindowVisible").value_or(0) || !restorePlace(*log_, settings, "LogWindow")) return;
    const auto show = [this, old] { old ? showBehind(old, *log_) : log_->show(); };
    QMetaObject::invokeMethod(log_, show, Qt::QueuedConnection); // after this one, to which it belongs
}

void MainWindow::savePositions() try {
    if (isMinimized()) return;
    settings::together([&] {
        settings::Key& settings = computer_.settings;
        settings.set("IsWindowMaximized", int32_t(isMaximized()));
        if (!isMaximized()) savePlace(*this, settings, "Window"); // else it keeps the one that it will go back to
        settings.set("IsLogWindowVisible", int32_t(log_->isVisible()));
        if (log_->isVisible()) savePlace(*log_, settings, "LogWindow");
    });
} catch (const errors::SystemError& error) {
    computer_.LogMessage(error.what());
}

void MainWindow::leave() {
    savePositions();
    QGuiApplication::exit();
}

// Some window managers enlarge a window before they call it maximised, so its place counts once it has come to rest.
bool MainWindow::event(QEvent* event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize) rest_.start(500);
    return QMainWindow::event(event);
}

void MainWindow::closeEvent(QCloseEvent*) {
    wasClosed_ = true;
    leave();
}
