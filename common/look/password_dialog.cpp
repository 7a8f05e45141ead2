#include "common/look/password_dialog.h"

#include "common/look/qt_text.h"

#include <QCheckBox>
#include <QLineEdit>

CPasswordDlg::CPasswordDlg(std::string_view password, bool shallSave) : FormDialog("Enter Device Password") {
    password_ = addTextField("Password:", toQt(password));
    addShowBox("Show password", {password_});
    save_ = addCheckBox("Save password for this Device", shallSave);
}

std::string CPasswordDlg::password() const { return fromQt(password_->text()); }
bool CPasswordDlg::shallSave() const { return save_->isChecked(); }
