#pragma once
// The types that the language chooses itself, where the model has no rule. A failure of the model is thrown.

#include "common/kpp/token.h"
#include "interfaces/modra.h"
#include "system/calls.h"

namespace kc {

inline ULONG_PTR sizeOf(IKvType& type) { return com::get(type, &IKvType::get_Size); }

// What `sizeof` gives. Of an array only the elements count, so that `sizeof a / sizeof a[0]` is their number also where
// BASIC has put a header before them.
ULONG_PTR SizeofType(IKvType& type);

// Of the first type that holds the number, unless the flags (EKvIntFlag) say long.
Ref<IKvValue> IntegerConstant(IKvConstMgr& constants, int64_t number, LONG flags = 0);
Ref<IKvValue> IntegerConstant(IKvConstMgr& constants, const kpp::TToken& token);

// Ends an enumeration whose highest member is that.
void CompleteEnumeration(IKvTypeMgr& types, IKvEnumType& enumeration, int64_t highest);

// `a ? b : c` has the CommonType of the BranchTypes of b and c.
Ref<IKvType> BranchType(IKvTypeMgr& types, IKvType& type, bool isConstant);
Ref<IKvType> CommonType(IKvTypeMgr& types, IKvType& first, IKvType& second);

}
