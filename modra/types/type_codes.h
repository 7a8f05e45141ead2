#pragma once
// The codes by which an object file knows the kinds of type.

#include "interfaces/modra.h"
#include "interfaces/mofa.h"

#include <algorithm>

namespace modra {

inline constexpr BYTE fileTypeCodes[EKvType__Count] = {
    MOFA_TYPE_VOID,    MOFA_TYPE_BOOLEAN, MOFA_TYPE_CHAR,     MOFA_TYPE_BYTE,    MOFA_TYPE_SHORT,   MOFA_TYPE_WORD,
    MOFA_TYPE_LONG,    MOFA_TYPE_DWORD,   MOFA_TYPE_REAL,     MOFA_TYPE_STRING,  MOFA_TYPE_POINTER, MOFA_TYPE_REFERENCE,
    MOFA_TYPE_ARRAY_C, MOFA_TYPE_ARRAY,   MOFA_TYPE_BITFIELD, MOFA_TYPE_ENUM,    MOFA_TYPE_ENUM,    MOFA_TYPE_STRUCT_C,
    MOFA_TYPE_UNION,   MOFA_TYPE_STRUCT,  MOFA_TYPE_FUNCTION, MOFA_TYPE_PROPERTY};

constexpr BYTE GetFileTypeCode(EKvType kind) { return fileTypeCodes[kind]; }

// EKvType__Count for what is no code. An EnumH comes back as an Enum.
constexpr EKvType kindOfCode(BYTE code) { return EKvType(std::ranges::find(fileTypeCodes, code) - fileTypeCodes); }

}
