#include "vexa/editor/dialogs/replace_dialog.h"

#include "common/look/alt_keys.h"
#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/widgets/history_box.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace vexa {

namespace {

using Editor = CSourceEditCtrlBase;

class CReplaceDlg : public QDialog {
public:
    CReplaceDlg() : QDialog(&app().frame()) {
        setWindowTitle("Replace");
        auto* layout = new QHBoxLayout(this);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        layout->setContentsMargins(16, 16, 16, 16);
        layout->setSpacing(16);
        layout->addLayout(newFields());
        layout->addLayout(newButtons());
        look::giveAltKeys(*this);
        exchangeSettings(CSettingsHelper::load);
    }
    ~CReplaceDlg() override {
        if (isVisible()) exchangeSettings(CSettingsHelper::save);
    }

    void showForActiveEditor() {
        if (const std::string text = GetEditorSelectionOrWord(); !text.empty()) wanted_->setEditText(toQt(text));
        const Editor* editor = GetActiveEditor();
        (editor && editor->SelectionSpansLines() ? inSelection_ : inFile_)->setChecked(true);
        // In the middle it would hide the matches, which come there from further away.
        if (const QRect frame = app().frame().geometry(); editor && !isVisible())
            setGeometry({{frame.right() - sizeHint().width(), editor->mapToGlobal(QPoint()).y()}, sizeHint()});
        show();
        raise();
        activateWindow();
        wanted_->setFocus();
        wanted_->lineEdit()->selectAll();
    }

    void done(int result) override {
        storeSettings([this] { exchangeSettings(CSettingsHelper::save); });
        QDialog::done(result);
    }

private:
    QLayout* newFields() {
        auto* fields = new QVBoxLayout;
        fields->setSpacing(4);
        for (const auto& [caption, box] : {std::pair("Find what:", wanted_), {"Replace with:", replacement_}}) {
            box->setAccessibleName(caption);
            box->setMinimumWidth(50 * fontMetrics().horizontalAdvance('x'));
            auto* label = new QLabel(caption);
            label->setBuddy(box);
            fields->addWidget(label);
            fields->addWidget(box);
            fields->addSpacing(6);
        }
        auto* options = new QVBoxLayout;
        options->addWidget(wholeWord_);
        options->addWidget(matchCase_);
        options->addStretch();
        auto* scope = new QGroupBox("Replace in");
        auto* choices = new QVBoxLayout(scope);
        choices->addWidget(inSelection_);
        choices->addWidget(inFile_);
        auto* below = new QHBoxLayout;
        below->addLayout(options);
        below->addWidget(scope);
        fields->addLayout(below);
        return fields;
    }

    QLayout* newButtons() {
        auto* column = new QVBoxLayout;
        column->setSpacing(6);
        const auto add = [&](const char* text, std::function<void()> press) {
            auto* button = new QPushButton(text);
            connect(button, &QPushButton::clicked, this, [press] { app().attempt(press); });
            column->addWidget(button);
            return button;
        };
        QPushButton* find = add("Find Next", [this] { findNext(); });
        QPushButton* replace = add("Replace", [this] { replaceOne(); });
        add("Replace All", [this] { replaceAll(); });
        add("Cancel", [this] { reject(); });
        column->addStretch();
        find->setDefault(true);
        for (QPushButton* button : {find, replace})
            connect(inSelection_, &QRadioButton::toggled, button, &QWidget::setDisabled);
        return column;
    }

    void exchangeSettings(CSettingsHelper::Direction direction) {
        CSettingsHelper section(direction, settingsKey("Replace"));
        for (const auto& [name, box] : {std::pair("MatchCase", matchCase_), {"MatchWholeWord", wholeWord_}}) {
            bool isChecked = box->isChecked();
            section(name, isChecked);
            box->setChecked(isChecked);
        }
        for (const auto& [key, box] : {std::pair("search_pattern", wanted_), {"replace_pattern", replacement_}}) {
            if (section.isLoading())
                box->LoadHistory("Replace", key);
            else
                box->SaveHistory("Replace", key);
        }
    }

    void findNext() {
        Editor* editor = editorToSearch();
        if (!editor) return;
        if (editor->FindNext(wanted(), options()))
            wanted_->AddCurrentText();
        else
            tellNotFound();
    }

    void replaceOne() {
        Editor* editor = editorToSearch();
        const auto step = editor ? editor->FindNextForReplace(wanted(), replacement(), options()) : std::nullopt;
        if (!step || step == Editor::ReplaceStep::selected) return;
        if (step == Editor::ReplaceStep::notFound) return tellNotFound();
        rememberTexts();
        if (step == Editor::ReplaceStep::replacedLast)
            tellOfText("Could not find any more occurrences of the following text:");
    }

    void replaceAll() {
        Editor* editor = editorToSearch();
        const auto count =
            editor ? editor->ReplaceAll(wanted(), replacement(), options(), inSelection_->isChecked()) : std::nullopt;
        if (!count) return;
        if (count == 0) return tellNotFound();
        rememberTexts();
        tellOfText(text::format("%d occurrence%s of the following text %s found and replaced:", *count,
                                count > 1 ? "s" : "", count > 1 ? "were" : "was"));
    }

    Editor* editorToSearch() {
        if (wanted().empty()) {
            wanted_->setFocus();
            return nullptr;
        }
        if (!GetActiveEditor()) tell("No document is currently open.");
        return GetActiveEditor();
    }

    std::string wanted() const { return fromQt(wanted_->currentText()); }
    std::string replacement() const { return fromQt(replacement_->currentText()); }
    TextSearch::Options options() const { return {matchCase_->isChecked(), wholeWord_->isChecked()}; }

    void rememberTexts() {
        wanted_->AddCurrentText();
        replacement_->AddCurrentText();
    }

    void tell(const std::string& message) { look::tell(look::Sign::information, windowTitle(), toQt(message)); }
    void tellOfText(const std::string& message) { tell(message + "\n\n\"" + wanted() + "\""); }
    void tellNotFound() { tellOfText("Could not find the following text:"); }

    CUniqueComboBox* const wanted_ = new CUniqueComboBox;
    CUniqueComboBox* const replacement_ = new CUniqueComboBox;
    QCheckBox* const wholeWord_ = new QCheckBox("Whole words only");
    QCheckBox* const matchCase_ = new QCheckBox("Match case");
    QRadioButton* const inSelection_ = new QRadioButton("Selection");
    QRadioButton* const inFile_ = new QRadioButton("Whole file");
};

}

void ShowReplaceDialog() { app().one<CReplaceDlg>().showForActiveEditor(); }

}
