#pragma once
// Writes tables back into the sections of their container.

#include "mofa/model/model.h"

namespace mofa {

// Also starts SYMBOLS anew. An image gets only the directories of its files.
void writeTables(const Model& model, container::Kind kind);

}
