#pragma once

#include "vexa/debugger/variables/variable_rows.h"

namespace vexa {

// The variables and arguments of a block and of those around it, by name.
class LocalRows : public VariableRows {
public:
    LocalRows(Core& core, IKvMemoryReader& reader) : VariableRows(core, reader, "Name", "", "") {}

    // The row of a variable that was there at the last stop stays, so that a change shows.
    void Fill(uint32_t codeAddress, const LanguageDefinition& language);
};

}
