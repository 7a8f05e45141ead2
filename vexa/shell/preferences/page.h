#pragma once
// A page of the preferences. It lies in the room whose settings it edits, and is made when the user first opens it.

#include <QWidget>
#include <functional>
#include <map>
#include <optional>

class QCheckBox;
class QFormLayout;

namespace vexa {

// In the order of the sheet's tree.
enum class PreferencesPage {
    general,
    projectBrowser,
    fileBrowser,
    watch,
    compiler,
    debugger,
    editor,
    basicAssistance,
    cAssistance,
    output,
    outputColours,
    editorColours,
    shownLast,
};

// Its constructor shows the present values. The sheet adds the button "Defaults", and notices by itself when one of the
// usual controls is changed.
class CPreferencesPageBase : public QWidget {
public:
    virtual void showDefaults() = 0;
    // Checks, stores and puts into effect; false, after a message, keeps the page open.
    virtual bool apply() = 0;

    std::function<void()> markModified = [] {};

protected:
    // For pages that are one column of controls.
    QCheckBox* addCheckBox(const QString& text, bool isChecked);
    void addRow(const QString& caption, QWidget* field); // side by side
    void addRow(QWidget* control);

private:
    QFormLayout& form();
};

// What a field holds, if that is a whole number within the limits.
std::optional<int> numberIn(const QString& text, int least, int most);

using PreferencePages = std::map<PreferencesPage, std::function<CPreferencesPageBase*()>>;

}
