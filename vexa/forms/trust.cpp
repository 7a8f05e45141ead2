#include "vexa/forms/trust.h"

#include "system/files.h"
#include "vexa/core/agreements.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

constexpr char question[] = "This project has forms of its own. Their scripts can read and change all your files.\n"
                            "With \"No\" their files open as text.\n\n"
                            "Do you trust the folder in which they lie?";

const Agreements trustedFolders("TrustedPlatforms");

// A link must not lend its name to another folder later.
std::string realPath(const std::string& folder) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(folder, error);
    return error ? folder : real.string();
}

}

HandlerTrust::HandlerTrust() {
    app().projectEvents.closed.listen(listening_, [this] { refused_.clear(); });
}

bool HandlerTrust::mayRun() {
    const CPlatformPaths& platforms = app().preferences.platforms;
    const std::string folder = realPath(platforms.GetCurrent());
    if (folder == realPath(platforms.GetConfigured()) || trustedFolders.contains(folder)) return true;
    if (folder == refused_) return false;
    refused_ = folder; // also while the question is open
    if (!app().user.askForTrust(question, folder)) return false;
    refused_.clear();
    trustedFolders.add(folder);
    return true;
}

}
