#pragma once
// Elements and members whose place is known while compiling.

#include "modra/items/value.h"

namespace modra {

struct Element {
    CKvTypeRoot& type;
    size_t offset;
};

// Of a pointer or an array; of a structure or union, the member at that position, as a list of initialisers counts.
Element elementAt(CKvTypeRoot& whole, size_t index);
// From an address, the reference to what lies that far behind it; from an array or structure, a copy of those bytes.
Constant constantAt(const Constant& whole, Element part);

}
