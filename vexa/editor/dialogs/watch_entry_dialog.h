#pragma once
// Asks for what is to be watched, in an editor that completes the platform's names.

#include "common/look/form_dialog.h"

#include <optional>

namespace vexa {

class CSourceEditCtrl;

class CWatchEntryDlg : public look::FormDialog {
public:
    enum class Form { add, edit };

    // The text as it was typed; none when the user cancels.
    static std::optional<std::string> ask(Form form, std::string_view text = {});

private:
    CWatchEntryDlg(Form form, std::string_view text);
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    CSourceEditCtrl* const editor_;
};

}
