#include "modra/codegen/temporaries.h"

#include "modra/module/module.h"
#include "modra/types/derived_types.h"

namespace modra {

bool isReference(const CKvVariable& variable) { return required(variable.type).kind == EKvType_Reference; }

bool isPassedArray(const CKvVariable& variable) {
    return isReference(variable) && required(variable.type).modify(EKvModifyType_Dereference).kind == EKvType_ArrayB &&
           (variable.variableKind == EKvVariable_Arg || variable.isPassedElement);
}

bool isBitField(const CKvVariable& variable) {
    return required(variable.type).modify(EKvModifyType_FullDereference).kind == EKvType_BitField;
}

bool overlap(const CKvVariable& one, const CKvVariable& other) {
    if (&one == &other) return true;
    if (!one.address || !other.address) return false;
    const auto rootOf = [](const CKvAddress* address) { return address->parent ? address->parent : address; };
    const auto offsetOf = [](const CKvAddress* address) { return address->parent ? int32_t(address->value) : 0; };
    const int64_t distance = int64_t(offsetOf(other.address)) - offsetOf(one.address);
    return rootOf(one.address) == rootOf(other.address) && distance < one.type->size && -distance < other.type->size;
}

// However often a variable is named, it counts once for the temporary that it keeps.
void addUse(CKvVariable& variable) {
    if (variable.tacRefCount++ == 0 && variable.keptTemporary) addUse(*variable.keptTemporary);
}

void removeUse(CKvVariable& variable) {
    if (--variable.tacRefCount != 0 || variable.variableKind != EKvVariable_Temp) return;
    variable.module().variables.free(variable);
    if (variable.keptTemporary) removeUse(*variable.keptTemporary);
}

CKvVariable* temporaryAround(CKvVariable& variable) {
    return isTemporary(variable) && !isReference(variable) ? &variable : variable.keptTemporary;
}

CKvVariable* temporaryBehind(const Value& value) {
    CKvVariable* variable = value.variable();
    if (!variable || variable->variableKind != EKvVariable_Temp) return nullptr;
    if (isTemporary(*variable) && required(value.type).kind == EKvType_Pointer) return variable->keptTemporary;
    const EKvType kind = required(value.type).modify(EKvModifyType_Move).kind;
    return kind == EKvType_String || CKvArrayType::covers(kind) ? temporaryAround(*variable) : nullptr;
}

static bool keeps(const CKvVariable* keeper, const CKvVariable& variable) {
    while (keeper && keeper != &variable)
        keeper = keeper->keptTemporary;
    return keeper;
}

// A variable keeps only one; `c ? &f().x : &g().x` points into either of two.
void keepFor(CKvVariable& user, CKvVariable* temporary) {
    if (!temporary || user.keptTemporary == temporary) return;
    if (user.variableKind != EKvVariable_Temp || user.keptTemporary || keeps(temporary, user))
        return keepForGood(*temporary);
    user.keptTemporary = temporary;
    if (user.tacRefCount) addUse(*temporary);
}

}
