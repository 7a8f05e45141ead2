#include "simulator/window/log_window.h"

#include "common/look/look.h"
#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QVBoxLayout>

LogWindow::LogWindow(QWidget* parent, Computer& computer)
    : QDialog(parent), reader_(computer.logFile()), lines_(new QListWidget),
      scrollToBottom_(new QCheckBox("Scroll to bottom")) {
    setWindowTitle("Log");
    lines_->setAccessibleName("Log");
    lines_->setFont(look::fixedFont({}, 9));
    lines_->setUniformItemSizes(true);
    resize(540, 340);
    scrollToBottom_->setChecked(true);
    auto* clear = new QPushButton("Clear");
    clear->setAutoDefault(false);
    connect(clear, &QPushButton::clicked, this, [&computer, this] {
        if (!look::attempt([&] { computer.clearLog(); })) return;
        lines_->clear();
        reader_ = LogReader(computer.logFile());
    });

    auto* bottom = new QHBoxLayout;
    bottom->addWidget(scrollToBottom_);
    bottom->addStretch();
    bottom->addWidget(clear);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(lines_);
    layout->addLayout(bottom);

    connect(&timer_, &QTimer::timeout, this, [this] { addNewLines(); });
}

// The log only grows, and every upload starts this program again: it is read only for somebody who looks.
void LogWindow::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    addNewLines();
    timer_.start(1000);
}

void LogWindow::hideEvent(QHideEvent* event) {
    QDialog::hideEvent(event);
    timer_.stop();
}

void LogWindow::addNewLines() {
    auto lines = reader_.newLines();
    for (const std::string& line : lines)
        lines_->addItem(toQt(line));
    if (!lines.empty() && scrollToBottom_->isChecked()) {
        lines_->setCurrentRow(lines_->count() - 1);
        lines_->scrollToBottom();
    }
}
