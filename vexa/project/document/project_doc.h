#pragma once
// The open project: its file, tied to its platform, the device object and the code browser.

#include "vexa/core/notification.h"
#include "vexa/core/open_project.h"
#include "vexa/project/document/project_file.h"
#include "vexa/project/document/project_lock.h"
#include "vexa/shell/documents/known_file.h"

#include <stdexcept>

namespace vexa {

// Why a project can't be opened or changed, in words that need no others around them.
struct ProjectRefusal : std::runtime_error {
    using runtime_error::runtime_error;
};

class CProjectDoc : public OpenProject {
public:
    // Throws; DeleteContents takes away whatever was done by then. `predecessor` is the same project before a reload.
    void OnOpenDocument(const std::string& path, IPlixFile* predecessor);
    void DeleteContents();
    size_t sourceCount() const { return sourceCount_; } // that opening has given to the code browser

    // Of the addresses only the one for the settings' platform and transport is taken. A refusal changes nothing.
    void apply(const ProjectSettings& settings, const std::string& address);
    void tellOfFallback(); // if the transport that was asked for would not work
    void tellLeftOutFiles();

    std::string saveUserFile(); // gives why marks of the user's would be lost
    bool noticeOutsideChange();
    void forgetFileTime() { knownFile_.forget(); }
    bool hasUnsavedContent() const { return contentOf(*file_) != stored_; }

    const CPlatformDesc& platform() const { return platform_; }
    IPlixFile& file() const override { return *file_; }
    Transport transport() const override { return {transport_.name, transport_.browseDialog, transport_.parameters}; }
    Variant GetBrowseDialogInput() const override;
    std::string platformVersion() const override { return platform_.version; }
    size_t maxCodeBreakpoints() const override { return size_t(platform_.maxCodeBreakpoints); }
    uint64_t sectorSize() const override { return platform_.sector; }
    uint64_t ramSize() const override { return platform_.ram.value_or(0); }
    void SetModifiedFlag() override;
    bool IsModified() const override { return isModified_; }
    bool SaveModified() override;

private:
    void load(const std::string& path);
    void choosePlatformsFolder();
    void takePlatform(const std::string& name, const std::string& transport);
    const CPlatformTransport& SelectTransport(const CPlatformDesc& platform, const std::string& name);
    void UpdateBrowser();
    void parseChangedSources(); // those that another program has written
    void removeHeader();
    void aimDevice();
    void changeLibrarySet(const std::string& name);
    void StoreOpenState();

    Ref<IPlixFile> file_;
    ProjectContent stored_;   // what the file on the disk says, unless the user did not want that
    ProjectContent repaired_; // the same as the IDE has completed it
    KnownFile knownFile_;
    std::string storedMarks_;   // what the per-user file says of them
    bool areMarksLost_ = false; // which the user has been told
    bool isModified_ = false;
    ProjectLock lock_;

    CPlatformDesc platform_;
    CPlatformTransport transport_;
    bool hasFallenBack_ = false;
    Ref<IKvBrowserFile> header_;
    size_t sourceCount_ = 0;
    std::map<std::string, std::optional<int64_t>> sourceChanges_; // when each was last touched
    Listening listening_;
};

// What a transport's browse dialog starts from.
Variant browseDialogInput(const std::string& address, const CPlatformTransport& transport);

}
