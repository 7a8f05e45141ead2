#include "vexa/debugger/machine/register_view.h"

#include "common/look/form_dialog.h"
#include "common/look/qt_text.h"
#include "system/calls.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/values/value_dialogs.h"
#include "vexa/shell/application.h"

#include <QCheckBox>

namespace vexa {

namespace {

class CModifyFlagsDlg : public look::FormDialog {
public:
    explicit CModifyFlagsDlg(uint32_t flags) : FormDialog("Modify Flags") {
        for (const char* name : {"ZF (Zero Flag)", "CF (Carry Flag)", "OF (Overflow Flag)"})
            boxes_.push_back(addCheckBox(name, flags >> boxes_.size() & 1));
    }

    uint32_t flags() const {
        return uint32_t(boxes_[0]->isChecked() | boxes_[1]->isChecked() << 1 | boxes_[2]->isChecked() << 2);
    }

private:
    std::vector<QCheckBox*> boxes_;
};

std::optional<uint32_t> askFlags(uint32_t present) {
    CModifyFlagsDlg dialog(present);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.flags()) : std::nullopt;
}

std::optional<uint32_t> askNumber(uint32_t present, unsigned size) {
    if (!app().database) return std::nullopt;
    const Ref<IKvTypeMgr> types = com::get(*app().database.module(), &IKvModule::get_TypeMgr);
    const Ref<IKvType> type = com::call(*types, &IKvTypeMgr::GetSimpleType, size > 2 ? EKvType_UInt32 : EKvType_UInt16);
    std::vector<BYTE> bytes(sizeOf(type.get()));
    storeNumber(present, bytes);
    if (CModifyValueDlg(*type, bytes).exec() != QDialog::Accepted) return std::nullopt;
    return numberOf(std::span(bytes).first(size));
}

template <size_t count> const char* nameIn(const char* const (&names)[count], LONG value) {
    return size_t(value) < count ? names[value] : "?";
}

std::string statusOf(const KAVOR_PCODE_MACHINE_STATE& machine) {
    constexpr const char* modes[] = {"DISCONNECTED", "FILE ERROR",        "RUN", "RUN/TRACE", "STOPPED/IDLE",
                                     "STOPPED/BUSY", "STOPPED/BUSY/TRACE"};
    constexpr const char* stopCodes[] = {"OK",  "BREAK", "DIV0", "OF/UF", "OUM", "OPM",
                                         "SOF", "DOEV",  "SCL",  "TDLF",  "OOR", "FPERR"};
    const bool hasCode = machine.m_Mode == KPCM_MODE_STOPPED_IDLE || machine.m_Mode == KPCM_MODE_STOPPED_BUSY;
    return text::format(hasCode ? "%s [%s]" : "%s", nameIn(modes, machine.m_Mode), nameIn(stopCodes, machine.m_lError));
}

}

CRegisterView::CRegisterView() : RowList({"register", "value"}, {}) {
    useFixedFont();
    setColumnWidth(0, fontMetrics().horizontalAdvance('0') * 15);
    rememberColumns("Registers");
    setRowCount(rowCount);
    app().session.machineChanged.listen(listening_, [this] { rowsChanged(); });
    app().session.sessionChanged.listen(listening_, [this](bool) { rowsChanged(); });
}

std::string CRegisterView::valueOf(Row row, const KAVOR_PCODE_MACHINE_STATE& machine, bool stands) {
    if (row == status) return statusOf(machine);
    if (!stands) return "?";
    if (const DWORD ticks = machine.m_dwTickCount; row == timer)
        return ticks == 0xFFFF ? ">655.35 sec" : text::format("%d.%02d sec", ticks / 100, ticks % 100);
    const DWORD value = machine.m_Registers[row - a];
    if (row == flags) return {value & 1 ? 'Z' : '-', value & 2 ? 'C' : '-', value & 4 ? 'O' : '-'};
    return text::format("0x%08x / %d", value, int32_t(value));
}

unsigned CRegisterView::sizeOf(Row row) {
    const ProgramDatabase& database = app().database;
    return !database || row == sp ? 2 : row == pc ? database.codeAddressSize() : database.dataAddressSize();
}

QString CRegisterView::textOf(int row, int column) const {
    constexpr const char* names[] = {"STATUS", "A", "B", "PC", "SP", "FLAGS", "TIMER"};
    const Session& session = app().session;
    const bool hasSession = isDebugging(session.state());
    if (column)
        return toQt(valueOf(Row(row), hasSession ? session.machine() : KAVOR_PCODE_MACHINE_STATE(),
                            isMachineStanding(session.state())));
    return hasSession && row >= a && row <= pc ? QString("%1 (%2-bit)").arg(names[row]).arg(8 * sizeOf(Row(row)))
                                               : names[row];
}

void CRegisterView::activate(int row) {
    Session& session = app().session;
    if (!isMachineStanding(session.state()) || row == status || row == timer) return;
    const KAVOR_PCODE_MACHINE_STATE before = session.machine();
    const auto which = Register(row - a);
    const uint32_t present = before.m_Registers[which];
    const std::optional<uint32_t> value = row == flags ? askFlags(present) : askNumber(present, sizeOf(Row(row)));
    // The device may have gone on behind the dialog.
    if (value && isMachineStanding(session.state()) && session.machine() == before)
        session.SetRegisterValue(which, *value);
}

}
