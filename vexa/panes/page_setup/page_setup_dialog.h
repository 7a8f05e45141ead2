#pragma once

#include "common/look/form_dialog.h"
#include "vexa/core/page_setup.h"

class QGridLayout;

namespace vexa {

// Works on a copy.
class CPageSetupDlg : public look::FormDialog {
public:
    explicit CPageSetupDlg(const PageSetup& setup);
    const PageSetup& setup() const { return setup_; }

private:
    QWidget* newMargins();
    void addLine(QGridLayout& grid, const QString& name, PageSetup::Line& line);

    PageSetup setup_;
};

void runPageSetup();

}
