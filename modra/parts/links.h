#pragma once
// A client may name a part that an owner can't hold, and that may thus go sooner: one of a module that imports the
// owner's, or of the super-module. No link to it is ever made.

#include "modra/parts/part.h"

namespace modra {

// For a part that is there already, perhaps an imported one: it stays as it is.
template <class T> void relink(Owner& owner, T*& link, T* part) {
    if (!part || owner.hold(part->owner())) link = part;
}

// For what can't be made without the part: E_INVALIDARG. Null passes.
template <class T> T* held(Owner& owner, T* part) {
    if (part && !owner.hold(part->owner())) throw com::ComError(E_INVALIDARG);
    return part;
}

}
