#pragma once
// From nodes to instructions: all that needs no device is worked out here.

#include "wexo/names.h"
#include "wexo/programs.h"

namespace wexo {

struct Prepared {
    WatchValue result;
    Instructions instructions; // never empty; they leave the result, and nothing else, on the stack
};

Prepared prepare(const Nodes& nodes, const Database& database, const Names& names);

}
