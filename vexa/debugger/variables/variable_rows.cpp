#include "vexa/debugger/variables/variable_rows.h"

#include "common/look/look.h"
#include "vexa/debugger/variables/contexts.h"

namespace vexa {

VariableRows::VariableRows(Core& core, IKvMemoryReader& reader, const char* firstColumn, const char* unknownText,
                           const char* readingText)
    : CTreeListCtrlImpl({firstColumn, "Interpreted as", "Type", "Value"}), core(core), reader(reader),
      unknownText(unknownText), readingText(readingText) {}

std::vector<BYTE>& VariableRows::bytesBefore(const std::string& name, uint32_t address) {
    if (std::exchange(resumes_, core.session.resumes) != core.session.resumes) before_.clear();
    return before_[{name, address}];
}

CVariableContext& VariableRows::contextAt(const QModelIndex& cell) const {
    return static_cast<CVariableContext&>(itemAt(cell));
}

QVariant VariableRows::data(const QModelIndex& cell, int role) const {
    if (role == Qt::ForegroundRole && areOld) return look::colours::quietText;
    return CTreeListCtrlImpl::data(cell, role);
}

}
