#pragma once
// What the user looks at while a device is busy.

#include "devra/explorer/user.h"

#include <QDialog>

class QLabel;
class QProgressBar;

QProgressBar* makeProgressBar(const QString& name);

// Modal as soon as it is shown. "Cancel" rejects it.
class CProgressDlg : public QDialog {
public:
    CProgressDlg(QWidget* parent, const ProgressTexts& texts);

    void setFileLabel(const QString& text);
    void showFileProgress(int percentage);
    void showOverallProgress(int percentage);

private:
    QLabel* fileLabel_;
    QProgressBar* file_;
    QProgressBar* overall_ = nullptr;
};

// Closes itself after the delay.
class CDelayDlg : public QDialog {
public:
    CDelayDlg(const QString& text, std::chrono::milliseconds delay);
    void done(int result) override;
};
