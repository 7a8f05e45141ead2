#include "devra/explorer_window.h"

#include "common/look/look.h"
#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "devra/device_view.h"
#include "devra/progress_dialogs.h"
#include "devra/settings_dialog.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>

// One line, which ends in dots where the window is too narrow for it.
class StatusLabel : public QLabel {
public:
    StatusLabel() {
        setAccessibleName("Status");
        setTextFormat(Qt::PlainText);
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    }

private:
    void paintEvent(QPaintEvent*) override {
        QPainter(this).drawText(rect(), Qt::AlignVCenter, fontMetrics().elidedText(text(), Qt::ElideRight, width()));
    }
};

namespace {

constexpr int margin = 12;
constexpr int longestStatus = 259;

}

ExplorerWindow::ExplorerWindow(ExplorerMemory& memory, const Equipment& equipment, const std::string& currentMac,
                               bool isStandalone)
    : QDialog(look::frontWindow()), DialogQuestions(equipment), memory_(memory), hasCurrentDevice_(!currentMac.empty()),
      isStandalone_(isStandalone), explorer_(*this, memory, equipment, currentMac) {
    setWindowTitle("Device Explorer");
    setWindowIcon(look::icon("preferences-system-network"));

    view_ = new DeviceView(explorer_.list, [this] { editSettings(); });
    auto showSelection = [this] {
        showStatus(explorer_.list.selectionSummary());
        updateEnabling();
    };
    connect(view_, &QTreeWidget::itemSelectionChanged, this, showSelection);
    connect(view_, &QTreeWidget::itemClicked, this, showSelection);
    connect(view_, &QTreeWidget::itemDoubleClicked, this, [this] { select(); });

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    auto* body = new QHBoxLayout;
    layout->addLayout(body);
    body->setContentsMargins(margin, margin, margin, margin);
    body->setSpacing(margin);
    body->addWidget(view_, 1);
    body->addLayout(makeButtons());
    layout->addWidget(makeStatusBar());
    resize(sizeHint().boundedTo(screen()->availableSize())); // Qt would take two thirds of the screen at most

    run(ExplorerCommand::refresh);
    view_->setFocus();
}

// The view goes before the list that it shows.
ExplorerWindow::~ExplorerWindow() {
    view_->disconnect(this);
    delete view_;
}

QBoxLayout* ExplorerWindow::makeButtons() {
    auto* column = new QVBoxLayout;
    column->setSpacing(6);
    addButton(*column, "&Refresh", "view-refresh", ExplorerCommand::refresh);
    column->addSpacing(margin);
    addButton(*column, "&Buzz", "flashlight-on", ExplorerCommand::buzz);
    addButton(*column, "Reb&oot", "system-shutdown", ExplorerCommand::reboot);
    upload_ = addButton(*column, "&Upload...", "cloud-upload", [this] { openUploadMenu(); });
    addButton(*column, "Set &Password...", "lock", ExplorerCommand::setPassword);
    addButton(*column, "Change &MAC...", "document-edit", ExplorerCommand::changeMac);
    addButton(*column, "Change IP...", "document-edit", ExplorerCommand::changeIp)->hide();
    column->addSpacing(margin);
    addButton(*column, "&Abort", "process-stop", ExplorerCommand::abort);
    addButton(*column, "Se&ttings...", "configure", [this] { editSettings(); });
    column->addSpacing(margin);
    column->addStretch();
    select_ = addButton(*column, "&Select", nullptr, [this] { select(); });
    select_->setDefault(true);
    if (isStandalone_) select_->hide();
    addButton(*column, "&Close", nullptr, [this] { reject(); });
    return column;
}

QPushButton* ExplorerWindow::addButton(QBoxLayout& column, const QString& text, const char* icon,
                                       std::function<void()> action) {
    auto* button = new QPushButton(text, this);
    if (icon) button->setIcon(look::icon(icon));
    connect(button, &QPushButton::clicked, this, [action = std::move(action)] { look::attempt(action); });
    column.addWidget(button);
    return button;
}

QPushButton* ExplorerWindow::addButton(QBoxLayout& column, const QString& text, const char* icon,
                                       ExplorerCommand command) {
    QPushButton* button = addButton(column, text, icon, [this, command] { explorer_.run(command); });
    commandButtons_.emplace_back(button, command);
    return button;
}

QWidget* ExplorerWindow::makeStatusBar() {
    auto* bar = new QWidget;
    bar->setAutoFillBackground(true);
    bar->setBackgroundRole(QPalette::Midlight);
    status_ = new StatusLabel;
    progressBar_ = makeProgressBar("Progress");
    progressBar_->setFixedWidth(20 * fontMetrics().averageCharWidth());
    auto* layout = new QHBoxLayout(bar);
    layout->setContentsMargins(margin, 5, margin, 5);
    layout->addWidget(status_, 1);
    layout->addWidget(progressBar_);
    return bar;
}

void ExplorerWindow::run(ExplorerCommand command) {
    look::attempt([&] { explorer_.run(command); });
}

void ExplorerWindow::openUploadMenu() {
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto add = [&](const QString& text, ExplorerCommand command) {
        QAction* action = menu->addAction(text);
        action->setEnabled(explorer_.isEnabled(command));
        connect(action, &QAction::triggered, this, [this, command] { run(command); }, Qt::QueuedConnection);
    };
    add("Load Firmware Through the Network", ExplorerCommand::networkFirmware);
    add("Load Application Through the Network", ExplorerCommand::networkApplication);
    menu->addSeparator();
    add("Load Firmware Through the Serial Port (XModem)", ExplorerCommand::xmodemFirmware);
    menu->addSeparator();
    add("Load Firmware Through the Debug Serial Port", ExplorerCommand::serialFirmware);
    add("Load Application Through the Debug Serial Port", ExplorerCommand::serialApplication);
    menu->popup(upload_->mapToGlobal(QPoint(upload_->width() - menu->sizeHint().width(), upload_->height())));
}

void ExplorerWindow::editSettings() {
    CSettindgsDlg dialog(memory_.settings, memory_.passwords, equipment_.canCapture, hasCurrentDevice_);
    if (dialog.exec()) explorer_.settingsChanged();
}

void ExplorerWindow::select() {
    auto address = explorer_.choice();
    if (isStandalone_ || !address) return;
    chosenAddress_ = *address;
    accept();
}

void ExplorerWindow::showStatus(std::string_view text) {
    status_->setText(toQt(text).left(longestStatus).simplified());
}

void ExplorerWindow::showFileProgress(int percentage) {
    if (progress_)
        progress_->showFileProgress(percentage);
    else
        showInStatusBar(percentage);
}

void ExplorerWindow::showOverallProgress(int percentage) {
    if (progress_)
        progress_->showOverallProgress(percentage);
    else
        showInStatusBar(percentage);
}

void ExplorerWindow::showInStatusBar(int percentage) {
    progressBar_->setValue(percentage);
    progressBar_->setVisible(percentage > 0);
}

void ExplorerWindow::showNoDevices(bool isShown) { view_->showNoDevices(isShown); }

void ExplorerWindow::updateEnabling() {
    bool becomesFree = explorer_.isFree() && !view_->isEnabled();
    view_->setEnabled(explorer_.isFree());
    if (becomesFree) view_->setFocus(); // the button that had it was disabled
    for (auto [button, command] : commandButtons_)
        button->setEnabled(explorer_.isEnabled(command));
    upload_->setEnabled(explorer_.isFree());
    select_->setEnabled(explorer_.choice().has_value());
}

void ExplorerWindow::openProgress(const ProgressTexts& texts) {
    progress_ = new CProgressDlg(this, texts);
    connect(progress_, &QDialog::rejected, this, [this] { run(ExplorerCommand::abort); });
    progress_->show();
}

void ExplorerWindow::relabelProgress(std::string_view fileLabel) {
    if (progress_) progress_->setFileLabel(toQt(fileLabel));
}

void ExplorerWindow::closeProgress() {
    CProgressDlg* dialog = std::exchange(progress_, nullptr);
    if (!dialog) return;
    dialog->hide();
    dialog->deleteLater();
}
