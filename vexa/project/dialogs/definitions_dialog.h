#pragma once

#include "vexa/project/dialogs/project_dialog.h"
#include "vexa/project/platforms/definitions.h"

class QPlainTextEdit;
class QTreeWidget;
class QTreeWidgetItem;

namespace vexa {

// "Customize Project": the values of the platform's definitions, and the project's own definitions.
class CPlatformDefinesDlg : public ProjectDialog {
public:
    CPlatformDefinesDlg(const CPlatformDesc& platform, std::string_view definitions);
    std::string definitions() const;

private:
    void addControls();
    QTreeWidget* newList();
    void showPlatformValues();
    void editPlatformValue(QTreeWidgetItem& row);
    void addCustom();
    void editCustom(QTreeWidgetItem& row, bool atValue);
    void removeCustom();
    void putCustomRow(const QString& name, const QString& value);

    const CPlatformDesc& platform_;
    Definitions values_;               // of the platform's editable definitions
    std::vector<std::string> headers_; // as they were
    QTreeWidget *const platformList_, *const customList_;
    QPlainTextEdit* const summary_;
};

}
