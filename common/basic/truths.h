#pragma once
// And, Or, Xor and Not take truths or bits. What stands beside them decides which.

#include "common/basic/operators.h"

namespace basic {

enum class Meaning {
    number,
    truth,   // a number that is 1 for True and 0 for False: True, 1 = 1, (a > 0) Xor flag
    boolean, // a Boolean, a comparison of variables, Not True
};

// "flag And count" asks whether both are true, and "Not True" is False; but "True And count" and "Not 1" take the bits.
constexpr bool asksForTruth(Operator operation, Meaning first) {
    switch (operation) {
    case Operator::bitAnd:
    case Operator::bitOr: return first == Meaning::boolean;
    case Operator::bitNot: return first != Meaning::number;
    default: return false;
    }
}

// The bits of two truths make another one, so that Not (a > 0 Xor b > 0) is true or false.
constexpr bool joinsTruths(Operator operation, Meaning left, Meaning right) {
    const Level level = levelOf(operation);
    return level > noLevel && level < comparisonLevel && left != Meaning::number && right != Meaning::number;
}

}
