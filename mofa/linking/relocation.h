#pragma once
// Turns what was linked into a program: places code and data in the device's memory and patches every reference.

#include "mofa/model/model.h"

namespace mofa {

void relocate(Model& model);

// Refuses more code than its addresses reach. `copies`: how much of it the linker has repeated
void checkCodeSize(const Model& model, uint64_t size, uint64_t copies = 0);

}
