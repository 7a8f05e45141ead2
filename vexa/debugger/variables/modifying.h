#pragma once

#include <string_view>

namespace vexa {

class CVariableContext;
class VariableRows;

// Asks for the row's new value and writes it, or tells under the caption why that can't be done.
void modifyValue(const VariableRows& rows, const CVariableContext& row, std::string_view caption);

}
