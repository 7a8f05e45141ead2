#pragma once
// Fixups: the places where an address is written, for the linker to mend. A program has more of them than of anything
// else, so neither they nor their lists are parts.

#include "modra/parts/part.h"

namespace modra {

struct Fixup {
    EKvFixup kind;   // which image holds the reference
    uint32_t offset; // where in it
};

// Of an address, or of a type with a run-time record.
class FixupList final : public Sequence<Fixup> {};

// A copy for the caller.
HRESULT giveFixup(Fixup fixup, IKvFixup** result);
// A list for the caller that shows these, also those that come later, and holds their owner.
HRESULT giveFixups(Owner& owner, const FixupList& fixups, IKvFixupList** result);

}
