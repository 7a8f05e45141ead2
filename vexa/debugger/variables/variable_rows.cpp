#include "vexa/debugger/variables/variable_rows.h"

#include "vexa/debugger/variables/contexts.h"

namespace vexa {

VariableRows::VariableRows(Core& core, IKvMemoryReader& reader, const char* firstColumn, const char* unknownText,
                           const char* readingText)
    : CTreeListCtrlImpl({firstColumn, "Interpreted as", "Type", "Value"}), core(core), reader(reader),
      unknownText(unknownText), readingText(readingText) {}

CVariableContext& VariableRows::contextAt(const QModelIndex& cell) const {
    return static_cast<CVariableContext&>(itemAt(cell));
}

}
