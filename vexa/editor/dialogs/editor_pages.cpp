#include "vexa/editor/dialogs/editor_pages.h"

#include "common/look/qt_text.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/views/view_base.h"
#include "vexa/shell/application.h"
#include "vexa/shell/preferences/colours_page.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFontDatabase>
#include <QLineEdit>

namespace vexa {

namespace {

class CPreferencesPageEditor : public CPreferencesPageBase {
public:
    CPreferencesPageEditor() {
        QStringList sizes;
        for (int size = 6; size <= 24; ++size)
            sizes << QString::number(size);
        tabWidth_ = addField("Tab Size:", new QLineEdit, narrow);
        lineSpacing_ = addField("Line Spacing:", new QLineEdit, narrow);
        font_ = addField("Font:", newCombo(QFontDatabase::families()), wide);
        fontSize_ = addField("Font Size:", newCombo(sizes), narrow);
        transparency_ = addField("Excluded code transparency:", newCombo({"0", "45", "80", "95"}), narrow);
        currentLine_ = addCheckBox("Highlight the current line", false);
        matches_ = addCheckBox("Highlight search matches", false);
        guides_ = addCheckBox("Show indent guides", false);
        lineNumbers_ = addCheckBox("Display line numbers", false);
        braces_ = addCheckBox("Enable automatic brace completion", false);
        closer_ = addCheckBox("Highlight the nearest closing brace", false);
        tracking_ = addCheckBox("Track external changes", app().preferences.TrackExternalChanges);
        extensions_ = addCheckBox("Show file extension in tabs", app().preferences.FileExtensionInTab);
        showValues(GetSourceViewSettings(), app().preferences.font);
    }

    void showDefaults() override {
        showValues({}, {});
        tracking_->setChecked(true);
        extensions_->setChecked(false);
    }

    bool apply() override {
        CSourceViewSettings& settings = GetSourceViewSettings();
        CEditorFontSettings& font = app().preferences.font;
        if (!take(settings.TabWidth, tabWidth_->text(), 1, 100, "Tab width has to be between %d and %d") ||
            !take(settings.LineSpacing, lineSpacing_->text(), 0, 10, "Line spacing has to be between %d and %d") ||
            !take(font.EditorFontSize, fontSize_->currentText(), 0, INT_MAX, "Font size was not set") ||
            !take(font.ExcludedCodeTransparency, transparency_->currentText(), 0, INT_MAX,
                  "Excluded code transparency was not set"))
            return false;
        font.EditorFont = fromQt(font_->currentText());
        settings.HighlightCurrentLine = currentLine_->isChecked();
        settings.IdenticalWordHighlighting = matches_->isChecked();
        settings.IndentGuides = guides_->isChecked();
        settings.LineNumbers = lineNumbers_->isChecked();
        settings.BraceCompletion = braces_->isChecked();
        settings.BraceSkipHighlighting = closer_->isChecked();
        ApplyEditorSettingsToAllViews();
        app().preferences.TrackExternalChanges = tracking_->isChecked();
        app().documents.SetFileExtensionInTab(extensions_->isChecked());
        return true;
    }

private:
    static constexpr int narrow = 11, wide = 34; // in letters

    static QComboBox* newCombo(const QStringList& entries) {
        auto* combo = new QComboBox;
        combo->setEditable(true);
        combo->setInsertPolicy(QComboBox::NoInsert);
        combo->addItems(entries);
        return combo;
    }

    template <class Field> Field* addField(const QString& caption, Field* field, int width) {
        field->setFixedWidth(width * fontMetrics().horizontalAdvance('x'));
        addRow(caption, field);
        return field;
    }

    void showValues(const CSourceViewSettings& settings, const CEditorFontSettings& font) {
        const auto choose = [](QComboBox* combo, const QString& text) {
            combo->setCurrentIndex(combo->findText(text));
            combo->setEditText(text);
        };
        tabWidth_->setText(QString::number(settings.TabWidth));
        lineSpacing_->setText(QString::number(settings.LineSpacing));
        choose(font_, toQt(font.EditorFont));
        choose(fontSize_, QString::number(font.EditorFontSize));
        choose(transparency_, QString::number(font.ExcludedCodeTransparency));
        currentLine_->setChecked(settings.HighlightCurrentLine);
        matches_->setChecked(settings.IdenticalWordHighlighting);
        guides_->setChecked(settings.IndentGuides);
        lineNumbers_->setChecked(settings.LineNumbers);
        braces_->setChecked(settings.BraceCompletion);
        closer_->setChecked(settings.BraceSkipHighlighting);
    }

    static bool take(int& setting, const QString& typed, int least, int most, std::string_view refusal) {
        const auto number = numberIn(typed, least, most);
        if (!number) app().user.tell(text::format(refusal, least, most));
        setting = number.value_or(setting);
        return number.has_value();
    }

    QLineEdit *tabWidth_, *lineSpacing_;
    QComboBox *font_, *fontSize_, *transparency_;
    QCheckBox *currentLine_, *matches_, *guides_, *lineNumbers_, *braces_, *closer_, *tracking_, *extensions_;
};

class CPreferencesPageColorsEditor : public CPreferencesPageColors {
public:
    CPreferencesPageColorsEditor() : CPreferencesPageColors(items(), store) {}

private:
    static std::vector<Item> items() {
        const CSourceViewSettings factory;
        std::vector<Item> all;
        for (size_t index = 0; index < factory.Colors.size(); ++index)
            all.push_back({factory.colourNames[index], GetSourceViewSettings().Colors[index], factory.Colors[index]});
        return all;
    }
    static void store(const std::vector<QColor>& colours) {
        std::ranges::copy(colours, GetSourceViewSettings().Colors.begin());
        ApplyEditorSettingsToAllViews();
    }
};

}

void installEditorPages(CVEXAApp& application) {
    GetSourceViewSettings(); // from now on they are saved, also when no editor is opened
    application.preferencePages[PreferencesPage::editor] = [] { return new CPreferencesPageEditor; };
    application.preferencePages[PreferencesPage::editorColours] = [] { return new CPreferencesPageColorsEditor; };
}

}
