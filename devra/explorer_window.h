#pragma once
// The explorer's window: the list, a column of buttons and a status line.

#include "devra/explorer/explorer.h"
#include "devra/questions.h"

#include <QDialog>

class CProgressDlg;
class DeviceView;
class QBoxLayout;
class QProgressBar;
class StatusLabel;

class ExplorerWindow : public QDialog, private DialogQuestions {
public:
    // Starts a refresh. A standalone one has no "Select".
    ExplorerWindow(ExplorerMemory& memory, const Equipment& equipment, const std::string& currentMac,
                   bool isStandalone);
    ~ExplorerWindow() override;

    const std::string& chosenAddress() const { return chosenAddress_; }

private:
    QBoxLayout* makeButtons();
    QPushButton* addButton(QBoxLayout& column, const QString& text, const char* icon, std::function<void()> action);
    QPushButton* addButton(QBoxLayout& column, const QString& text, const char* icon, ExplorerCommand command);
    QWidget* makeStatusBar();

    void run(ExplorerCommand command);
    void openUploadMenu();
    void editSettings();
    void select();

    void showStatus(std::string_view text) override;
    void showFileProgress(int percentage) override;
    void showOverallProgress(int percentage) override;
    void showNoDevices(bool isShown) override;
    void updateEnabling() override;
    void openProgress(const ProgressTexts& texts) override;
    void relabelProgress(std::string_view fileLabel) override;
    void closeProgress() override;
    void showInStatusBar(int percentage);

    ExplorerMemory& memory_;
    const bool hasCurrentDevice_;
    const bool isStandalone_;
    Explorer explorer_;
    std::string chosenAddress_;

    DeviceView* view_;
    std::vector<std::pair<QPushButton*, ExplorerCommand>> commandButtons_;
    QPushButton* upload_;
    QPushButton* select_;
    StatusLabel* status_;
    QProgressBar* progressBar_;
    CProgressDlg* progress_ = nullptr; // while it is open
};
