#pragma once
// What the BASIC compiler makes of constants: it computes in 64 bits, and the result must fit into 32.

#include "wexo/database.h"

namespace wexo {

// Null where an operand is no number.
Ref<IKvValue> foldBasic(const Database& database, EKvUnOp op, const Ref<IKvValue>& operand);
Ref<IKvValue> foldBasic(const Database& database, EKvBinOp op, const Ref<IKvValue>& left, const Ref<IKvValue>& right);
Ref<IKvValue> foldBasic(const Database& database, EKvRelOp op, const Ref<IKvValue>& left, const Ref<IKvValue>& right);

}
