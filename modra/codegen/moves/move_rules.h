#pragma once
// What may be assigned to what. Both types count as they do for an operand: a reference as what it refers to, a
// property as its value, an enumeration or a bit field as its integer.

#include "modra/types/type.h"

namespace modra {

EKvCanMove canMove(CKvTypeRoot& target, CKvTypeRoot& source);
// Whether a reference of the target's type may be bound to a variable of the source's.
EKvCanMoveRef canMoveRef(CKvTypeRoot& target, CKvTypeRoot& source);

// The kinds of type that conversions tell apart.
enum class Sort { integer, real, string, pointer, array, structure, other };
Sort sortOf(const CKvTypeRoot& type);
// switch (pairOf(from, to)) { case pairOf(Sort::integer, Sort::real): ... }
constexpr int pairOf(Sort first, Sort second) { return int(first) << 3 | int(second); }
inline int pairOf(const CKvTypeRoot& first, const CKvTypeRoot& second) { return pairOf(sortOf(first), sortOf(second)); }

}
