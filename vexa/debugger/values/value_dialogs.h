#pragma once
// They change the caller's bytes when the user says OK, and never talk to the device.

#include "common/look/form_dialog.h"
#include "interfaces/modra.h"

class QComboBox;

namespace vexa {

class CHexEditCtrl;

// For a number, or with a list for an enumeration.
class CModifyValueDlg : public look::FormDialog {
public:
    CModifyValueDlg(IKvType& type, std::vector<BYTE>& buffer);
    void accept() override;

private:
    void addMembers();

    const Ref<IKvType> type_;
    std::vector<BYTE>& buffer_;
    const QString presentText_;
    QLineEdit* edit_ = nullptr;
    QComboBox* list_ = nullptr;
};

class CModifyStringValueDlg : public look::FormDialog {
public:
    // What goes beyond the capacity is cut off.
    CModifyStringValueDlg(std::vector<BYTE>& buffer, size_t capacity);
    void accept() override;

private:
    std::vector<BYTE>& buffer_;
    const size_t capacity_;
    CHexEditCtrl* const editor_;
};

}
