#pragma once
// How long a temporary keeps its room: until the last instruction that names it, or something inside it, is compiled.

#include "modra/codegen/value.h"

namespace modra {

// Made for one expression and known to nobody else. Members and elements have the kind Temp too, but are not.
inline bool isTemporary(const CKvVariable& variable) {
    return variable.variableKind == EKvVariable_Temp && !variable.isPart;
}
// It holds the address of what it stands for.
bool isReference(const CKvVariable& variable);
// BASIC passes arrays of other lengths than the parameter's, and of other rows and texts. Only the system knows those.
bool isPassedArray(const CKvVariable& variable);
// Also through a reference.
bool isBitField(const CKvVariable& variable);
// How A gets the address of what the variable stands for, and how A is stored into that.
inline EKvIndir addressMode(const CKvVariable& v) { return isReference(v) ? EKvIndir_Direct : EKvIndir_Immediate; }
inline EKvIndir valueMode(const CKvVariable& v) { return isReference(v) ? EKvIndir_Indirect : EKvIndir_Direct; }
// Whether they share a byte. References are not followed.
bool overlap(const CKvVariable& one, const CKvVariable& other);

// One instruction more, or less, names the variable.
void addUse(CKvVariable& variable);
void removeUse(CKvVariable& variable);

// The temporary in which a variable, or what it refers to, lies; or null.
CKvVariable* temporaryAround(CKvVariable& variable);
// The temporary into which a value points when it is taken as a pointer; or null.
CKvVariable* temporaryBehind(const Value& value);
// The temporary, if any, keeps its room as long as `user` is needed.
void keepFor(CKvVariable& user, CKvVariable* temporary);
// To the end of the function: `char* p = s + t;` has no last use that could be counted.
inline void keepForGood(CKvVariable& temporary) { addUse(temporary); }

}
