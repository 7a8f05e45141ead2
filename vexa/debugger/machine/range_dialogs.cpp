#include "vexa/debugger/machine/range_dialogs.h"

#include "vexa/shell/application.h"

#include <QComboBox>
#include <QLineEdit>

namespace vexa {

std::optional<uint32_t> ParseHexField(const QString& text) {
    bool isNumber = text.trimmed().isEmpty();
    const uint32_t value = isNumber ? 0 : text.toUInt(&isNumber, 16);
    return isNumber ? std::optional(value) : std::nullopt;
}

CDumpMemoryDlg::CDumpMemoryDlg(uint32_t address, uint32_t length, const QString& title)
    : FormDialog(title), address_(addTextField("Address (hex):", QString::asprintf("%04x", address))),
      length_(addTextField("Length (hex):", QString::number(length, 16))) {}

uint32_t CDumpMemoryDlg::address() const { return ParseHexField(address_->text()).value_or(0); }
uint32_t CDumpMemoryDlg::length() const { return ParseHexField(length_->text()).value_or(0); }

void CDumpMemoryDlg::accept() {
    for (QLineEdit* field : {address_, length_}) {
        if (ParseHexField(field->text())) continue;
        app().user.tell("Invalid hex number");
        field->selectAll();
        return field->setFocus();
    }
    FormDialog::accept();
}

namespace {

class CMemoryBreakpointDlg : public CDumpMemoryDlg {
public:
    explicit CMemoryBreakpointDlg(const KAVOR_MEMORY_BREAKPOINT& last)
        : CDumpMemoryDlg(last.m_dwAddress, last.m_dwLength, "Memory Breakpoint") {
        access_->addItems({"Accessed for Reading", "Accessed for Writing", "Accessed for either Reading or Writing"});
        access_->setCurrentIndex(std::clamp(last.m_Type, KMBP_READ, KMBP_READ_WRITE));
        add("Break if address range is:", access_);
    }

    KAVOR_MEMORY_BREAKPOINT breakpoint() const {
        return {KAVOR_MEMORY_BREAKPOINT_TYPE(access_->currentIndex()), address(), length()};
    }

private:
    QComboBox* access_ = new QComboBox;
};

void exchange(CSettingsHelper::Direction direction, KAVOR_MEMORY_BREAKPOINT& breakpoint) {
    CSettingsHelper stored(direction, settingsKey("vexa-memorybp"));
    stored("addr", breakpoint.m_dwAddress);
    stored("length", breakpoint.m_dwLength);
    stored("type", breakpoint.m_Type);
}

}

void askForMemoryBreakpoint() {
    if (!app().session.hasRoomForMemoryBreakpoint()) return;
    KAVOR_MEMORY_BREAKPOINT breakpoint{KMBP_WRITE, 0, 1};
    exchange(CSettingsHelper::load, breakpoint);
    CMemoryBreakpointDlg dialog(breakpoint);
    if (dialog.exec() != QDialog::Accepted) return;
    breakpoint = dialog.breakpoint();
    storeSettings([&] { exchange(CSettingsHelper::save, breakpoint); });
    app().session.AddMemoryBreakpoint(breakpoint);
}

}
