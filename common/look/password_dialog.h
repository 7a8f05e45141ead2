#pragma once
// Asks for a device's password.

#include "common/look/form_dialog.h"

#include <string>

class CPasswordDlg : public look::FormDialog {
public:
    CPasswordDlg(std::string_view password, bool shallSave);

    std::string password() const;
    bool shallSave() const;

private:
    QLineEdit* password_;
    QCheckBox* save_;
};
