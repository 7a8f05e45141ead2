#include "simulator/window/main_window.h"

#include "simulator/window/dialogs.h"
#include "simulator/window/settings_dialog.h"
#include "system/errors.h"

#include <QGuiApplication>
#include <QMenuBar>
#include <QPainter>
#include <QScreen>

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

std::optional<QPoint> position(settings::Key& settings, const std::string& window) {
    auto left = settings.number(window + "PosLeft").value_or(-1), top = settings.number(window + "PosTop").value_or(-1);
    QPoint place{int(left), int(top)};
    bool isReachable = left != -1 && top != -1 && QGuiApplication::screenAt(place); // the screen may have gone
    return isReachable ? std::optional(place) : std::nullopt;
}

}

MainWindow::MainWindow(Device& device, Computer& computer)
    : device_(device), computer_(computer), face_(new Face(device.panel, [this] { device_.restart(); })),
      log_(new LogWindow(this, computer)) {
    setWindowTitle("KvOS Simulator");
    setWindowIcon(deviceIcon());
    setCentralWidget(face_);
    addMenus();
    restorePositions();
    connect(&refresh_, &QTimer::timeout, face_, [this] { face_->refresh(); });
    refresh_.start(refreshPeriod);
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
        if (SettingsDialog(this, computer_.settings).exec() == QDialog::Accepted) computer_.restart();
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
    add(help, "&About", [] { showInformation("KvOS Simulator\nVersion 1.0.0 (x86)", "About"); });
}

void MainWindow::setAlwaysOnTop(bool on) {
    attempt([&] { computer_.settings.set("AlwaysOnTop", int32_t(on)); });
    setWindowFlag(Qt::WindowStaysOnTopHint, on);
    show(); // a change of the flags hides the window
}

// Beside this window: on the left, or on the right when there is no room.
void MainWindow::showLog() {
    if (!log_->isVisible()) {
        constexpr int gap = 20;
        int left = frameGeometry().left() - gap - log_->frameGeometry().width();
        if (left < screen()->availableGeometry().left()) left = frameGeometry().right() + gap;
        log_->move(left, frameGeometry().top());
        log_->show();
    }
    log_->raise();
}

void MainWindow::restorePositions() {
    if (auto place = position(computer_.settings, "Window")) move(*place);
    auto place = position(computer_.settings, "LogWindow");
    if (place && computer_.settings.number("IsLogWindowVisible").value_or(0)) {
        log_->move(*place);
        log_->show();
    }
}

void MainWindow::savePositions() {
    if (isMinimized()) return;
    settings::together([&] {
        settings::Key& settings = computer_.settings;
        settings.set("WindowPosLeft", int32_t(pos().x()));
        settings.set("WindowPosTop", int32_t(pos().y()));
        settings.set("IsLogWindowVisible", int32_t(log_->isVisible()));
        if (!log_->isVisible()) return;
        settings.set("LogWindowPosLeft", int32_t(log_->pos().x()));
        settings.set("LogWindowPosTop", int32_t(log_->pos().y()));
    });
}

void MainWindow::closeEvent(QCloseEvent*) {
    try {
        savePositions();
    } catch (const errors::SystemError& error) {
        computer_.LogMessage(error.what());
    }
    QGuiApplication::quit();
}
