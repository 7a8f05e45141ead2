#pragma once
// Lists the lines of the project's files that hold a text, in the output window.

#include "common/look/form_dialog.h"
#include "vexa/editor/text/text_search.h"

namespace vexa {

class CUniqueComboBox;

class CFindInFilesDlg : public look::FormDialog {
public:
    static void RunFindInFilesDialog();
    // The patterns are like "*.kbs,*.kh". A full path names one file, an empty text all.
    static void Search(const std::string& text, TextSearch::Options options, const std::string& patterns);

private:
    CFindInFilesDlg();
    void accept() override;
    TextSearch::Options options() const;

    CUniqueComboBox *text_, *patterns_;
    QCheckBox *matchCase_, *wholeWord_;
};

}
