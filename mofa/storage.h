#pragma once
// A container on disk: read with its checks, written whole.

#include "common/container/file.h"

#include <string>

namespace mofa {

void load(container::File& file, const std::string& path);
void save(container::File& file, const std::string& path, MOFA_SAVE_OPTIONS options);

container::Kind kindOf(MOFA_SAVE_OPTIONS options);

}
