#include "devra/progress_dialogs.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"

#include <QBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

namespace {

QVBoxLayout* makeLayout(QDialog& dialog) {
    auto* layout = new QVBoxLayout(&dialog);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(8);
    return layout;
}

QLabel* addLabel(QBoxLayout& layout, const QString& text) {
    auto* label = new QLabel(text);
    label->setAlignment(Qt::AlignCenter);
    layout.addWidget(label);
    return label;
}

}

QProgressBar* makeProgressBar(const QString& name) {
    auto* bar = new QProgressBar;
    bar->setAccessibleName(name);
    bar->setTextVisible(false);
    bar->setFixedHeight(8);
    bar->setValue(0);
    return bar;
}

CProgressDlg::CProgressDlg(QWidget* parent, const ProgressTexts& texts) : QDialog(parent) {
    setWindowTitle(toQt(texts.title));
    setModal(true);
    QVBoxLayout* layout = makeLayout(*this);
    layout->addStrut(56 * fontMetrics().horizontalAdvance('x'));
    fileLabel_ = addLabel(*layout, toQt(texts.fileLabel));
    layout->addWidget(file_ = makeProgressBar("File"));
    layout->addSpacing(8);
    if (!texts.overallLabel.empty()) {
        addLabel(*layout, toQt(texts.overallLabel));
        layout->addWidget(overall_ = makeProgressBar("Overall"));
        layout->addSpacing(8);
    }
    auto* cancel = new QPushButton("Cancel");
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    layout->addWidget(cancel, 0, Qt::AlignHCenter);
}

void CProgressDlg::setFileLabel(const QString& text) { fileLabel_->setText(text); }
void CProgressDlg::showFileProgress(int percentage) { file_->setValue(percentage); }

void CProgressDlg::showOverallProgress(int percentage) {
    if (overall_) overall_->setValue(percentage);
}

CDelayDlg::CDelayDlg(const QString& text, std::chrono::milliseconds delay) : QDialog(look::frontWindow()) {
    setWindowTitle("Device Explorer");
    addLabel(*makeLayout(*this), text);
    constexpr std::chrono::milliseconds longestTimer(INT_MAX);
    QTimer::singleShot(std::min(delay, longestTimer), Qt::PreciseTimer, this, &QDialog::reject);
}

// Some window managers would turn to the device's window, which has come back meanwhile.
void CDelayDlg::done(int result) {
    const bool isInFront = isActiveWindow();
    QDialog::done(result);
    if (isInFront && parentWidget()) parentWidget()->activateWindow();
}
