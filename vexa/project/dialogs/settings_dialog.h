#pragma once

#include "vexa/project/dialogs/combo_boxes.h"
#include "vexa/project/dialogs/project_dialog.h"
#include "vexa/project/document/project_file.h"

namespace vexa {

// Until the user enters an address, the dialog shows the one that is stored for the chosen platform and transport.
class CProjectSettingsDlg : public ProjectDialog {
public:
    CProjectSettingsDlg(ProjectSettings settings, std::string projectFolder);

    const ProjectSettings& settings() const { return settings_; } // after OK
    std::string address() const;

private:
    bool takeInput() override;
    void addRows();
    QLabel* addHint(const QString& words, const QString& title, const QString& reason, const char* icon);

    void platformChanged();
    void transportChanged();
    void describeTransport();
    void showAddress(const std::string& unlessStored);
    void addressEntered();
    void markChangedTarget(bool isChanged);

    void selectTarget();
    void browseOutput();
    void customize();

    ProjectSettings settings_;
    const std::string projectFolder_;
    std::map<std::pair<std::string, std::string>, std::string> addresses_; // by platform and transport
    std::string firstAddress_;
    bool isAddressEntered_ = false;

    CPlatformComboBox* const platform_ = new CPlatformComboBox;
    CPlatformTransportComboBox* const transport_ = new CPlatformTransportComboBox;
    CSrcLibVersionComboBox* const librarySet_ = new CSrcLibVersionComboBox;
    QComboBox* const buildMode_ = new QComboBox;
    QLineEdit *const address_, *const output_;
    QPushButton *const customize_, *const select_;
    QLabel *addressCaption_, *targetChanged_, *notSelected_;
};

}
