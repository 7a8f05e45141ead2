#pragma once
// Owns the one open project, and takes the IDE from one project to the next.

#include "vexa/project/document/project_doc.h"
#include "vexa/shell/services.h"

#include <memory>

namespace vexa {

class CProgressWnd;

class CProjectDocTemplate : public Projects {
public:
    ~CProjectDocTemplate() override;

    CProjectDoc* document() const { return document_.get(); }

    bool OpenDocumentFile(const std::string& path) override;
    // In place of the open project, also if it is the same. Asks nothing, and saves nothing.
    bool replaceProject(const std::string& path, IPlixFile* predecessor = nullptr);
    bool isOpen(const std::string& path) const;
    void CloseProject() override;
    bool noticeOutsideChange() override;
    bool hasUnsavedSettings() override;
    bool ReloadProject() override;
    void keepProject() override;
    void SetItemLock(IPlixItem& item, bool lock) override;
    void setDebugMode(bool isDebug) override;

private:
    void open(const std::string& path, IPlixFile* predecessor, CProgressWnd& progress);
    void reopenDocuments(CProgressWnd& progress);
    void close(CProgressWnd& progress);

    std::unique_ptr<CProjectDoc> document_;
    bool isBusy_ = false;
};

}
