#pragma once
// The open project, as far as the whole IDE needs it.

#include "interfaces/plix.h"
#include "interfaces/sybra.h"

namespace vexa {

std::vector<Ref<IPlixItem>> itemsIn(IPlixFile& file);

class OpenProject {
public:
    struct Transport {
        std::string name, browseDialog, parameters;
    };

    virtual ~OpenProject() = default;
    virtual IPlixFile& file() const = 0;
    virtual Transport transport() const = 0;
    virtual Variant GetBrowseDialogInput() const = 0;

    // Of its platform.
    virtual std::string platformVersion() const = 0; // as it is shown: "SIMULATOR-3.60"
    virtual size_t maxCodeBreakpoints() const = 0;
    virtual uint64_t sectorSize() const = 0;
    virtual uint64_t ramSize() const = 0;

    virtual void SetModifiedFlag() = 0;
    virtual bool IsModified() const = 0;
    virtual bool SaveModified() = 0; // asks nothing; tells of a failure

    std::string path() const;
    std::string imagePath() const;
    void removeImage() const;               // so that the next Run builds again, also after the IDE was started anew
    std::string GetPlatformsFolder() const; // its own folder "Platforms"; empty when it has none
    bool isDebug() const;
    std::string GetTargetAddress() const;
    void setTargetAddress(std::string_view address);
    std::vector<Ref<IPlixItem>> items() const;
    Ref<IPlixItem> FindItem(std::string_view path) const; // by its file name; null when it is none of the project's
    // The same for a place that a tool names: a file that lies there is not taken for its namesake in another folder.
    Ref<IPlixItem> itemOfSource(std::string_view path) const;
};

std::string fullPathOf(IPlixItem& item);
std::string fileNameOf(IPlixItem& item);
std::string typeOf(IPlixItem& item);
int codePageOf(IPlixItem& item); // 0 when it names none
bool isLocked(IPlixItem& item);
bool isLibraryItem(IPlixItem& item);
bool isOwnItem(IPlixItem& item, std::string_view type); // and none of the source library
Ref<IKvBrowserFile> browserFileOf(IPlixItem& item);     // null for what is no source

}
