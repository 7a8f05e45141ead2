#include "vexa/editor/dialogs/assistance_pages.h"

#include "vexa/shell/application.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

namespace vexa {

namespace {

class CPreferencesPageCodeAssist : public CPreferencesPageBase {
public:
    explicit CPreferencesPageCodeAssist(EKvLang language) : language_(language) {
        delimiters_->addItems({"Always", "Never", "Smart"});
        addRow("Procedure Delimiters:", delimiters_);
        note_->setWordWrap(true);
        note_->setForegroundRole(QPalette::PlaceholderText);
        addRow(note_);
        connect(completes_, &QCheckBox::toggled, [this] { updateDependents(); });
        connect(delimiters_, &QComboBox::currentIndexChanged, [this] { updateDependents(); });
        display(app().preferences.codeAssist(language));
    }

    void showDefaults() override { display({}); }

    bool apply() override {
        const auto delimiters = CodeAssistSettings::Delimiters(delimiters_->currentIndex());
        app().preferences.codeAssist(language_) = {.QuickInfo = tips_->isChecked(),
                                                   .ArgumentHint = arguments_->isChecked(),
                                                   .AutoComplete = completes_->isChecked(),
                                                   .AutoCompleteOverwrite = overwrites_->isChecked(),
                                                   .Snippets = snippets_->isChecked(),
                                                   .ProcedureDelimiters = delimiters};
        com::check(app().browser->put_DoDetectDelimiterComments(language_,
                                                                variantBool(delimiters == CodeAssistSettings::smart)));
        com::check(app().browser->InvalidateAllFiles());
        return true;
    }

private:
    void display(const CodeAssistSettings& settings) {
        completes_->setChecked(settings.AutoComplete);
        overwrites_->setChecked(settings.AutoCompleteOverwrite);
        arguments_->setChecked(settings.ArgumentHint);
        tips_->setChecked(settings.QuickInfo);
        snippets_->setChecked(settings.Snippets);
        delimiters_->setCurrentIndex(std::clamp<int>(settings.ProcedureDelimiters, 0, delimiters_->count() - 1));
        updateDependents();
    }

    void updateDependents() {
        overwrites_->setEnabled(completes_->isChecked());
        note_->setVisible(delimiters_->currentIndex() == CodeAssistSettings::smart);
    }

    const EKvLang language_;
    QCheckBox* completes_ = addCheckBox("Show auto completion lists", true);
    QCheckBox* overwrites_ = addCheckBox("Overwrite after selecting from the list", true);
    QCheckBox* arguments_ = addCheckBox("Show argument hints", true);
    QCheckBox* tips_ = addCheckBox("Show tooltips", true);
    QCheckBox* snippets_ = addCheckBox("Automatically insert code snippets", true);
    QComboBox* delimiters_ = new QComboBox;
    QLabel* note_ = new QLabel("Show delimiters except when they are manually drawn as comment lines of three or more "
                               "repeating characters, i.e. '----------'.");
};

}

void installAssistancePages(CVEXAApp& application) {
    PreferencePages& pages = application.preferencePages;
    pages[PreferencesPage::basicAssistance] = [] { return new CPreferencesPageCodeAssist(EKvLang_Basic); };
    pages[PreferencesPage::cAssistance] = [] { return new CPreferencesPageCodeAssist(EKvLang_C); };
}

}
