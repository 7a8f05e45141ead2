#pragma once
// An operand of a watch's expression, while that is lowered.

#include "common/model/integers.h"
#include "wexo/database.h"
#include "wexo/programs.h"
#include "wexo/watch_value.h"

namespace wexo {

// Only a Dynamic one has instructions. If its type is a reference, they leave that on the stack, still to be read.
struct Operand : WatchValue {
    Operand(WatchValue value = {}) : WatchValue(std::move(value)) {}
    Operand(Ref<IKvType> type, Instructions code)
        : WatchValue{EKvWatchValue_Dynamic, std::move(type)}, code(std::move(code)) {}

    bool is(EKvWatchValue wanted) const { return kind == wanted; }
    bool isFunctionOrObject() const { return is(EKvWatchValue_Function) || is(EKvWatchValue_Object); }
    bool liesInMemory() const { return is(EKvWatchValue_Address) || (is(EKvWatchValue_Dynamic) && isReference(type)); }
    // The type of what is read through it.
    Ref<IKvType> valueType() const {
        return type ? modified(type, EKvModifyType_GetProperty | EKvModifyType_Dereference) : nullptr;
    }
    EKvType valueKind() const { return KindOf(valueType()); }

    Instructions code;
    std::vector<WatchValue> meanings = {};  // of a name, while there are several
    Ref<IKvType> registerType = {};         // of a computed integer, where BASIC has another one than the model
    UpperHalf upperHalf = UpperHalf::zeros; // of a computed integer
    bool isDecision = false; // a constant like Not True, behind which BASIC's And and Or ask for truths, not for bits
};

}
