#pragma once
// Constant expressions with the values that the compiler gives them, and their way into the module and back.

#include "common/basic/constants.h"
#include "interfaces/modra.h"

namespace kb {

struct TConstant {
    enum EMeaning {
        plain,
        truth,   // True, False or a comparison: Not makes a boolean of it, where it would invert a plain number's bits
        boolean, // also makes And and Or logical
    };
    basic::Constant value;
    EMeaning meaning = plain;
};

// Empty for what is not constant, and for what the compiler refuses to fold: 1 / 0.
using TMaybeConstant = std::optional<TConstant>;

TMaybeConstant FoldUnary(basic::Operator operation, TMaybeConstant operand);
TMaybeConstant FoldBinary(basic::Operator operation, TMaybeConstant left, const TMaybeConstant& right);
TMaybeConstant FoldCall(std::string_view procedure, const TConstant& argument);

Ref<IKvValue> CreateValue(IKvConstMgr& constants, IKvTypeMgr& types, const TConstant& constant);
TMaybeConstant ConstantOf(IKvConstItem& item); // a truth is a number whose item has the type Bool

}
