#pragma once

#include "common/look/form_dialog.h"

namespace vexa {

// " 0x1A " is 26, nothing is 0.
std::optional<uint32_t> ParseHexField(const QString& text);

// Asks for an address and a length.
class CDumpMemoryDlg : public look::FormDialog {
public:
    CDumpMemoryDlg(uint32_t address, uint32_t length, const QString& title = "Dump Memory");

    uint32_t address() const;
    uint32_t length() const;
    void accept() override;

private:
    QLineEdit *address_, *length_;
};

void askForMemoryBreakpoint();

}
