#pragma once
// The preferences: a tree of pages, with OK, Cancel and Apply.

#include "vexa/shell/preferences/page.h"

#include <QDialog>

class QLabel;
class QPushButton;
class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;

namespace vexa {

class CVEXAApp;

class CPreferencesDlg : public QDialog {
public:
    explicit CPreferencesDlg(PreferencesPage first);

    void showPage(PreferencesPage page);
    bool apply(); // the pages that were opened; the first that refuses is shown

private:
    void fillTree();
    void turnPage(int step); // from the last to the first, too
    void watchControls(CPreferencesPageBase& page);

    QTreeWidget* tree_;
    QLabel* heading_;
    QStackedWidget* stack_;
    QPushButton* apply_;
    std::map<PreferencesPage, QTreeWidgetItem*> rows_;
    std::map<PreferencesPage, CPreferencesPageBase*> opened_;
};

void showPreferences(PreferencesPage page);

// The command, and the pages of the shell's own settings.
void installPreferences(CVEXAApp& application);

}
