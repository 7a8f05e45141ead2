#include "vexa/panes/output/output_pages.h"

#include "vexa/panes/output/output_window.h"
#include "vexa/shell/application.h"
#include "vexa/shell/preferences/colours_page.h"

#include <QCheckBox>

namespace vexa {

namespace {

class CPreferencesPageOutput : public CPreferencesPageBase {
public:
    void showDefaults() override {
        for (QCheckBox* box : {shortPaths_, colouring_, clears_})
            box->setChecked(true);
    }

    bool apply() override {
        OutputSettings settings = outputWindow().settings();
        settings.showsShortPaths = shortPaths_->isChecked();
        settings.isColoured = colouring_->isChecked();
        outputWindow().apply(settings);
        app().preferences.CanClearOutput = clears_->isChecked();
        return true;
    }

private:
    QCheckBox* shortPaths_ = addCheckBox("Display short path names", outputWindow().settings().showsShortPaths);
    QCheckBox* colouring_ = addCheckBox("Enable color highlighting", outputWindow().settings().isColoured);
    QCheckBox* clears_ = addCheckBox("Clear for each build or \"find in files\" ", app().preferences.CanClearOutput);
};

class CPreferencesPageColorsOutput : public CPreferencesPageColors {
public:
    CPreferencesPageColorsOutput() : CPreferencesPageColors(items(), store) {}

private:
    static std::vector<Item> items() {
        std::vector<Item> items;
        for (const auto& [name, factoryColour] : OutputSettings::colourSlots)
            items.push_back({name, outputWindow().settings().colours[items.size()], factoryColour});
        return items;
    }

    static void store(const std::vector<QColor>& colours) {
        OutputSettings settings = outputWindow().settings();
        std::ranges::copy(colours, settings.colours.begin());
        outputWindow().apply(settings);
    }
};

}

void addOutputPages(PreferencePages& pages) {
    pages[PreferencesPage::output] = [] { return new CPreferencesPageOutput; };
    pages[PreferencesPage::outputColours] = [] { return new CPreferencesPageColorsOutput; };
}

}
