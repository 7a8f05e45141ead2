#pragma once
// A container on disk: read with its checks, written whole.

#include "common/container/file.h"

#include <string>

namespace mofa {

// A file's bytes. The messages of failures have "%s" for the path.
std::vector<uint8_t> readFile(const std::string& path, const char* readFailure);
void load(container::File& file, const std::string& path);
void save(container::File& file, const std::string& path, MOFA_SAVE_OPTIONS options);

container::Kind kindOf(MOFA_SAVE_OPTIONS options);

}
