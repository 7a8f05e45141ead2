#pragma once
// Conversions of constants, with the results that the device would compute.

#include "modra/items/value.h"

namespace modra {

// A truth value, or a bit field of that type, gets 1 from whatever is wider than itself and not 0: a flag in the upper
// byte isn't lost.
bool becomesTruth(CKvTypeRoot& source, CKvTypeRoot& target);

// Fails with "cannot cast values". A string's type has room for its characters only, whatever `type` is.
Constant cast(const Constant& constant, CKvTypeRoot& type);

// These two give 0 for what is no number.
int32_t toLong(const Constant& constant);
float toFloat(const Constant& constant);
// Of a string, or of a literal without its last zero; at most 255. Anything else fails like `cast`.
std::string_view charactersOf(const Constant& constant);

}
