#include "vexa/debugger/variables/modifying.h"

#include "system/text.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/values/value_dialogs.h"
#include "vexa/debugger/variables/contexts.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

std::string refusalOf(const CVariableContext& row) {
    const EKvWatchValue source = row.target().kind;
    const EKvType kind = KindOf(row.type());
    if (row.IsCharacter()) return "Strings can only be modified as a whole";
    const bool isReadOnly = source == EKvWatchValue_Property && !row.target().setter;
    if (source == EKvWatchValue_Const || source == EKvWatchValue_Dynamic || isReadOnly)
        return "The value of this expression cannot be modified";
    if (kind != EKvType_Reference && !isArray(kind) && !IsStructure(kind)) return {};
    return text::format("'%s' cannot be modified as a whole.\nYou can only modify elements of '%s'.", row.typeText(),
                        row.name());
}

// A property's string passes through the exchange area, behind a pointer. A variable's capacity byte is anything before
// its Dim.
size_t capacityOf(const CVariableContext& string) {
    constexpr size_t exchangeSize = 257;
    if (string.target().kind == EKvWatchValue_Property)
        return exchangeSize - app().database.dataAddressSize() - headerSize;
    return std::min<size_t>(string.GetData()[1], string.capacityOf(string.GetData()));
}

}

// Behind the dialog the machine may go on and the row may go, so all that is needed of it is taken before.
void modifyValue(const VariableRows& rows, const CVariableContext& row, std::string_view caption) {
    if (const std::string refusal = refusalOf(row); !refusal.empty()) return app().user.tellUnder(caption, refusal);
    if (!row.type() || !row.isCurrent() || row.GetData().empty()) return;
    const std::weak_ptr<void> stop = rows.stop();
    const CVariableContext::Target target = row.target();
    const bool isString = KindOf(row.type()) == EKvType_String;
    std::vector<BYTE> bytes(row.GetData().begin(), row.GetData().end());
    const int answer =
        isString ? CModifyStringValueDlg(bytes, capacityOf(row)).exec() : CModifyValueDlg(*row.type(), bytes).exec();
    if (answer != QDialog::Accepted || stop.expired()) return;

    Session& session = app().session;
    if (target.kind == EKvWatchValue_Address) return session.WriteTargetMemory(target.address, std::move(bytes));
    if (target.kind != EKvWatchValue_Property || !target.setter) return;
    if (!isString) return session.WriteTargetProperty(*target.setter, std::move(bytes));
    bytes[1] = std::max(bytes[0], bytes[1]); // the capacity was that of the getter's result
    session.WriteTargetStringProperty(*target.setter, std::move(bytes));
}

}
