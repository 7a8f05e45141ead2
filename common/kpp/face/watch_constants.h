#pragma once

#include "common/kpp/token.h"
#include "interfaces/modra.h"

namespace kpp {

// What a number or a literal in a watch stands for. An integer is the first of Int16, Int32 and UInt32 that holds it.
// Null for a literal that is too long for a string. A failure of the type manager is thrown.
Ref<IKvValue> MakeWatchConstant(IKvTypeMgr& types, const TToken& token);
Ref<IKvValue> MakeWatchTruth(IKvTypeMgr& types, bool truth);

}
