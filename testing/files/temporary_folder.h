#pragma once

#include "system/files.h"
#include "system/text.h"

#include <cstdlib>
#include <filesystem>
#include <string>

// A folder of its own for a test, gone with it.
class TemporaryFolder {
public:
    TemporaryFolder() {
        std::string name = files::knownFolder(files::KnownFolder::temporary) + "kavor-test-XXXXXX";
        path_ = std::string(mkdtemp(name.data())) + "/";
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path_); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    std::string operator/(std::string_view name) const { return path_ + std::string(name); }

private:
    std::string path_;
};
