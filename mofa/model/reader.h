#pragma once
// Reads a container's sections into tables.

#include "mofa/model/model.h"

namespace mofa {

// Refuses a file whose entries don't fit together; messages name it as `path`.
Model readTables(std::shared_ptr<container::File> file, const std::string& path);

}
