#pragma once

#include "vexa/core/page_setup.h"

#include <QDialog>

class QGridLayout;

namespace vexa {

// Works on a copy.
class CPageSetupDlg : public QDialog {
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
