#pragma once
// Where the platforms lie. All folders end with "/".

#include "system/path.h"

namespace vexa {

class CPlatformPaths {
public:
    void SetConfigured(std::string_view folder) { configured_ = asFolder(folder); }
    const std::string& GetConfigured() const { return configured_; }

    // The configured folder, or the open project's own.
    void SetCurrent(std::string_view folder) { current_ = asFolder(folder); }
    void ResetCurrent() { current_ = configured_; }
    const std::string& GetCurrent() const { return current_; }
    std::string GetSourceLibraryFolder() const { return current_ + "src/"; }
    std::string GetConfiguratorsFolder() const { return current_ + "configurators/"; }

    static std::string asFolder(std::string_view folder) {
        std::string full = path::full(folder);
        return full.ends_with('/') ? full : full + '/';
    }

private:
    std::string configured_, current_;
};

}
