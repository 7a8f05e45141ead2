#pragma once

#include "simulator/device/device.h"
#include "simulator/host/computer.h"
#include "simulator/window/face.h"
#include "simulator/window/log_window.h"

#include <QMainWindow>
#include <QTimer>

class MainWindow : public QMainWindow {
public:
    MainWindow(Device& device, Computer& computer, uint32_t old); // see showBehind(); 0: it takes the focus

    void leave(); // remembers where the windows are, and ends the event loop
    void hideLog() { log_->hide(); }
    bool wasClosed() const { return wasClosed_; } // the user wants the end, not a restart

protected:
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void addMenus();
    void restorePositions(uint32_t old);
    void savePositions();
    void setAlwaysOnTop(bool on);
    void showLog();

    Device& device_;
    Computer& computer_;
    Face* face_;
    LogWindow* log_;
    QTimer refresh_, rest_;
    bool wasClosed_ = false;
};
