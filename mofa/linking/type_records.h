#pragma once
// Run-time type records: what the device knows about arrays and structures.

#include "mofa/model/model.h"

namespace mofa {

// Stores the records of all types that the program refers to in RDATA.
void writeTypeRecords(Model& model);

}
