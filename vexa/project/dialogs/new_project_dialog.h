#pragma once

#include "vexa/project/dialogs/combo_boxes.h"
#include "vexa/project/dialogs/project_dialog.h"
#include "vexa/project/platforms/templates.h"

class QListWidget;

namespace vexa {

// Makes a project of a platform's template.
class CNewProjectDlg : public ProjectDialog {
public:
    CNewProjectDlg();
    std::string projectFile() const { return project_.projectFile(); } // after OK

private:
    void showEvent(QShowEvent* event) override;
    void done(int result) override;
    bool takeInput() override;

    void platformChanged();
    void transportChanged();
    void fillTemplates();
    void browseLocation();
    void selectTarget();
    QWidget* missingField() const;

    CPlatformComboBox* const platform_ = new CPlatformComboBox;
    CSrcLibVersionComboBox* const librarySet_ = new CSrcLibVersionComboBox;
    CPlatformTransportComboBox* const transport_ = new CPlatformTransportComboBox;
    QListWidget* const templateList_;
    QLineEdit *const name_, *const location_, *const address_;
    QPushButton *const browse_, *const select_;

    std::vector<ProjectTemplate> templates_;
    NewProject project_; // its transport is the one that the address field is about
};

}
