#pragma once

#include "vexa/panes/hex/hex_edit.h"

#include <QDialog>

class QBoxLayout;
class QCheckBox;
class QRadioButton;

namespace vexa {

class CHexFindDlg : public QDialog {
public:
    explicit CHexFindDlg(CHexEditCtrl& target) : CHexFindDlg(target, "Find HEX data") {}

protected:
    CHexFindDlg(CHexEditCtrl& target, const QString& title);
    void showEvent(QShowEvent* event) override;
    CHexEditCtrl* addField(const QString& caption);
    void addButton(const QString& text, std::function<void()> action);
    void takePattern();
    void findNext();
    bool isUpwards() const;

    CHexEditCtrl& target_;

private:
    QBoxLayout *fields_, *buttons_;
    CHexEditCtrl* pattern_;
    QCheckBox* matchCase_;
    QRadioButton* up_;
};

class CHexReplaceDlg : public CHexFindDlg {
public:
    explicit CHexReplaceDlg(CHexEditCtrl& target);
};

// With the last pattern; tells the user when it is not there.
void findAgain(CHexEditCtrl& target, bool forwards);

}
