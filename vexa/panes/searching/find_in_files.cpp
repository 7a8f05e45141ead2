#include "vexa/panes/searching/find_in_files.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/core/code_pages.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/searching/abort_watch.h"
#include "vexa/panes/searching/file_search.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/widgets/history_box.h"

#include <QCheckBox>
#include <QLineEdit>

namespace vexa {

namespace {

constexpr std::string_view section = "FindInFiles";
const char* const textKey = "search_pattern";
const char* const patternsKey = "file_pattern";

void exchange(TextSearch::Options& options, CSettingsHelper::Direction direction) {
    CSettingsHelper settings(direction, settingsKey(section));
    settings("MatchCase", options.matchCase);
    settings("MatchWholeWord", options.wholeWord);
}

void addDefaultPatterns(CUniqueComboBox& box) {
    for (const char* patterns :
         {"*.*", "*.kbs,*.kbh,*.kc,*.kh,*.htm,*.html", "*.htm,*.html", "*.kh", "*.kc", "*.kbh", "*.kbs", "*.txt"})
        box.AddToHistory(patterns);
    box.setEditText("*.*");
}

// What its editor shows, or would show. A file of another kind ends at its first zero byte.
std::string textOf(IPlixItem& item) {
    if (const CSourceEditCtrlBase* editor = editorOf(app().documents.documentOf(item))) return editor->GetText();
    try {
        const std::string bytes = files::readText(fullPathOf(item));
        const bool hasText = app().documents.GetTemplateByKind(typeOf(item)).hasText();
        return hasText ? decodeText(bytes, codePageOf(item)) : bytes.c_str();
    } catch (const errors::SystemError&) {
        return {};
    }
}

// These two give the number of lines that they have printed.
int SearchFile(IPlixItem& item, const TextSearch& search, OutputCategory category, AbortWatch& watch) {
    const std::string path = fullPathOf(item);
    int count = 0;
    searchLines(textOf(item), search, [&](int number, std::string_view line) {
        app().output->Print(text::format("  %s(%d):  %s\n", path, number, line), category);
        ++count;
        return !watch.CheckUserAbort();
    });
    return count;
}

int searchProject(const TextSearch& search, const std::vector<std::string>& patterns) {
    AbortWatch watch;
    int total = 0;
    bool isSecondGroup = false;
    for (const Ref<IPlixItem>& item : app().project->items()) {
        if (watch.CheckUserAbort()) break;
        if (!MatchesFilePattern(fullPathOf(*item), patterns)) continue;
        const int count =
            SearchFile(*item, search, isSecondGroup ? OutputCategory::match2 : OutputCategory::match1, watch);
        if (count) isSecondGroup = !isSecondGroup;
        total += count;
    }
    return total;
}

}

CFindInFilesDlg::CFindInFilesDlg()
    : FormDialog("Find in Files"), text_(new CUniqueComboBox), patterns_(new CUniqueComboBox) {
    TextSearch::Options stored;
    exchange(stored, CSettingsHelper::load);
    nameAcceptButton("Find");
    add("Find what:", text_);
    add("In file types:", patterns_);
    matchCase_ = addCheckBox("Match &case", stored.matchCase);
    wholeWord_ = addCheckBox("&Whole words only", stored.wholeWord);

    text_->LoadHistory(section, textKey);
    if (const std::string word = GetEditorSelectionOrWord(); !word.empty()) text_->setEditText(toQt(word));
    text_->lineEdit()->selectAll();
    patterns_->setMinimumContentsLength(38);
    patterns_->LoadHistory(section, patternsKey);
    if (patterns_->count() == 0) addDefaultPatterns(*patterns_);
}

TextSearch::Options CFindInFilesDlg::options() const {
    return {.matchCase = matchCase_->isChecked(), .wholeWord = wholeWord_->isChecked()};
}

void CFindInFilesDlg::accept() {
    if (text_->currentText().isEmpty()) return text_->setFocus();
    storeSettings([chosen = options()]() mutable { exchange(chosen, CSettingsHelper::save); });
    for (const auto& [box, key] : {std::pair(text_, textKey), std::pair(patterns_, patternsKey)}) {
        box->AddCurrentText();
        box->SaveHistory(section, key);
    }
    FormDialog::accept();
}

void CFindInFilesDlg::RunFindInFilesDialog() {
    if (CFindInFilesDlg dialog; dialog.exec())
        Search(fromQt(dialog.text_->currentText()), dialog.options(), fromQt(dialog.patterns_->currentText()));
}

void CFindInFilesDlg::Search(const std::string& text, TextSearch::Options options, const std::string& patterns) {
    Output& output = *app().output;
    if (app().preferences.CanClearOutput) {
        output.Clear();
        app().documents.ClearJumpMarkers();
    }
    app().frame().pane(Command::outputPane).ShowPane(true, true);
    output.Print(text::format("%sSearching for '%s' in %s...\n", output.IsEmpty() ? "" : "\n", text,
                              patterns.empty() ? "all files" : patterns));
    const int total = app().project ? searchProject(TextSearch(text, options), parseFilePatterns(patterns)) : 0;
    output.Print(total ? text::format("Found %d matching line(s). To open locations, double-click on results or press "
                                      "F4 to advance through the list.\n",
                                      total)
                       : "No matches found.\n");
}

}
