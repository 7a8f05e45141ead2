#include "simulator/window/log_window.h"

#include "simulator/window/dialogs.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QVBoxLayout>

LogWindow::LogWindow(QWidget* parent, Computer& computer)
    : QDialog(parent), reader_(computer.logFile()), lines_(new QListWidget),
      scrollToBottom_(new QCheckBox("Scroll to bottom")) {
    setWindowTitle("Log");
    resize(460, 340);
    scrollToBottom_->setChecked(true);
    auto* clear = new QPushButton("Clear");
    clear->setAutoDefault(false);
    connect(clear, &QPushButton::clicked, this, [&computer, this] {
        if (attempt([&] { computer.clearLog(); })) lines_->clear();
    });

    auto* bottom = new QHBoxLayout;
    bottom->addWidget(scrollToBottom_);
    bottom->addStretch();
    bottom->addWidget(clear);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(lines_);
    layout->addLayout(bottom);

    connect(&timer_, &QTimer::timeout, this, [this] { addNewLines(); });
    timer_.start(1000);
    addNewLines();
}

void LogWindow::addNewLines() {
    auto lines = reader_.newLines();
    for (const std::string& line : lines)
        lines_->addItem(QString::fromStdString(line));
    if (!lines.empty() && scrollToBottom_->isChecked()) {
        lines_->setCurrentRow(lines_->count() - 1);
        lines_->scrollToBottom();
    }
}
