#pragma once
// Constant expressions with the values that the compiler gives them, and their way into the module and back.

#include "common/basic/constants.h"
#include "common/basic/truths.h"
#include "interfaces/modra.h"

namespace kb {

using basic::Meaning;

struct TConstant {
    basic::Constant value;
    Meaning meaning = Meaning::number;
};

// Empty for what is not constant, and for what the compiler refuses to fold: 1 / 0.
using TMaybeConstant = std::optional<TConstant>;

TMaybeConstant FoldUnary(basic::Operator operation, TMaybeConstant operand);
TMaybeConstant FoldBinary(basic::Operator operation, TMaybeConstant left, const TMaybeConstant& right);
TMaybeConstant FoldCall(std::string_view procedure, const TConstant& argument);

Ref<IKvValue> CreateValue(IKvConstMgr& constants, IKvTypeMgr& types, const TConstant& constant);
TMaybeConstant ConstantOf(IKvConstItem& item); // a truth is a number whose item has the type Bool

}
