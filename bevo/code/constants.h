#pragma once
// The values of operands that are constants.

#include "bevo/code/operands.h"
#include "common/basic/constants.h"

basic::Constant ValueOf(const Operand& constant);
inline int64_t ConstantAsInteger(const Operand& constant) { return basic::ConstantAsInteger(ValueOf(constant)); }
inline double ConstantAsReal(const Operand& constant) { return basic::ConstantAsReal(ValueOf(constant)); }
