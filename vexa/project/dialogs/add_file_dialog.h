#pragma once

#include "vexa/project/dialogs/combo_boxes.h"
#include "vexa/project/dialogs/project_dialog.h"

namespace vexa {

class CVexaDocTemplate;

// "a.kbs; b.kbs, c.txt". A name of a file in the folder may have a comma itself.
std::vector<std::string> splitFileList(std::string_view list, const std::string& folder);

// Asks for the names of files, their kind and its format.
class CAddFileToProjectDlg : public ProjectDialog {
public:
    enum Form { newFile, existingFiles, changeType };
    explicit CAddFileToProjectDlg(Form form, std::string_view names = {});

    void SetKind(const CVexaDocTemplate& kind);
    void setFormat(std::string_view format);
    void setLocation(std::string_view location);

    // For the forms that can't do without a kind.
    bool runUntilKindIsChosen();

    std::string names() const;
    CVexaDocTemplate* kind() const; // null when several files take theirs one by one
    std::string format() const { return format_->GetSelectedName(); }
    std::string location() const; // "project" or "commonlib"

private:
    bool takeInput() override;
    void addLocations();
    void addTypes();
    void namesChanged();
    void refreshFormats();
    void browse();

    QLineEdit* const names_;
    NamedComboBox* const type_ = new NamedComboBox;
    NamedComboBox* const format_ = new NamedComboBox;
    NamedComboBox* location_ = nullptr;            // only for existing files
    const CVexaDocTemplate* chosenKind_ = nullptr; // by the user, for pages of both languages end in .html
    bool areNamesUnchecked_ = true;
};

}
