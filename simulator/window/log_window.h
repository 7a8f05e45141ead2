#pragma once

#include "simulator/host/computer.h"
#include "simulator/host/log_reader.h"

#include <QCheckBox>
#include <QDialog>
#include <QListWidget>
#include <QTimer>

class LogWindow : public QDialog {
public:
    LogWindow(QWidget* parent, Computer& computer);

private:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void addNewLines();

    LogReader reader_;
    QListWidget* lines_;
    QCheckBox* scrollToBottom_;
    QTimer timer_;
};
