#include "vexa/forms/trust.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "system/files.h"
#include "system/text.h"
#include "vexa/shell/application.h"

#include <QMessageBox>

namespace vexa {

namespace {

constexpr char question[] = "This project has forms of its own, which lie in the folder\n%s\n\n"
                            "Their scripts can read and change all your files. Do you trust this folder?\n"
                            "With \"No\" their files open as text.";

settings::Key trustedFolders() { return settingsKey("TrustedPlatforms"); }

bool isTrusted(const std::string& folder) {
    const settings::Key folders = trustedFolders();
    return std::ranges::any_of(folders.values(), [&](const std::string& name) { return folders.text(name) == folder; });
}

// The names of values don't regard case, as folders do.
void trust(const std::string& folder) {
    storeSettings([&] {
        settings::Key folders = trustedFolders();
        int number = 1;
        while (folders.text(std::to_string(number)))
            ++number;
        folders.set(std::to_string(number), folder);
    });
}

bool userTrusts(const std::string& folder) {
    QMessageBox box(QMessageBox::Warning, "VEXA", toQt(text::format(question, folder)),
                    QMessageBox::Yes | QMessageBox::No, look::frontWindow());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}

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
    if (folder == realPath(platforms.GetConfigured()) || isTrusted(folder)) return true;
    if (folder == refused_) return false;
    refused_ = folder; // also while the question is open
    if (!userTrusts(folder)) return false;
    refused_.clear();
    trust(folder);
    return true;
}

}
