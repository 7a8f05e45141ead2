#pragma once
// The generator's enumerations as P-code, and as listings show them.

#include "common/pcode/instructions.h"
#include "interfaces/modra.h"

namespace modra {

// A client's argument; E_INVALIDARG when it is none of its enumeration.
EKvJmp checked(EKvJmp jump);
EKvReg checked(EKvReg reg);
EKvIndir checked(EKvIndir mode);

BYTE JumpOpcode(EKvJmp jump);
// Taken when the other is not. E_INVALIDARG for the jump that is always taken.
EKvJmp inverse(EKvJmp jump);
constexpr BYTE IndirBits(EKvIndir mode) { return BYTE(mode * pcode::Indirect); }

// Null for loads, stores and system calls.
const char* ListingName(BYTE opcode);
const char* RegisterName(EKvReg reg);
const char* IndirName(EKvIndir mode);

}
