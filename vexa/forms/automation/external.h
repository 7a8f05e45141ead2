#pragma once
// `external`: the IDE as a handler's script, its page and its dialogs see it. They may hold it for longer than their
// document is open.

#include "interfaces/wevo.h"
#include "system/events.h"
#include "system/text.h"
#include "vexa/forms/automation/base_folder.h"
#include "vexa/forms/automation/interfaces.h"
#include "vexa/forms/handlers.h"

#include <QPointer>
#include <set>

namespace vexa {

class CXTextDoc;

// What a form and its dialogs are about.
struct XTextFile {
    std::string path;
    XTextHandler handler;
    Variant data;
    // Neither is there when the file is only read for another one's script.
    Ref<IPlixItem> item;
    QPointer<CXTextDoc> document;
};

class CVexaXTextExternal
    : public com::Dispatch<CVexaXTextExternal, IVexaXTextExternal, com::ConnectionPoints, IWevoEventSource> {
public:
    explicit CVexaXTextExternal(std::shared_ptr<XTextFile> file);
    static std::span<const com::Member<CVexaXTextExternal>> members();

    IDispatch* dispatch() { return this; }
    bool watches(const std::string& fileName) const { return watchedNames_.contains(fileName); }
    void fire(DISPID event, std::initializer_list<Variant> arguments) const { sinks_.fire(event, arguments); }
    void close(); // ends its dialog, and lets go of all that scripts have handed in

    HRESULT get_IsNewFile(VARIANT_BOOL* isNew) override;
    HRESULT get_Data(VARIANT* data) override { return returnVariant(file_->data, data); }
    HRESULT LoadXText(BSTR fileName, VARIANT* data) override;
    HRESULT XTextFiles(BSTR handler, IVexaFileNameList** names) override;
    HRESULT put_Modified(VARIANT_BOOL isModified) override;
    HRESULT ShowDialog(BSTR page, BSTR caption, VARIANT arguments, LONG* code) override;
    HRESULT get_DialogArguments(VARIANT* arguments) override { return returnVariant(dialogArguments_, arguments); }
    HRESULT put_DialogArguments(VARIANT arguments) override;
    HRESULT CloseDialog(LONG code) override;
    HRESULT CreateObject(BSTR progId, IDispatch** object) override;
    HRESULT get_FileName(BSTR* name) override;
    HRESULT get_FilePath(BSTR* path) override { return returnText(file_->path, path); }
    HRESULT get_WatchedFiles(BSTR* names) override { return returnText(watchedFiles_, names); }
    HRESULT put_WatchedFiles(BSTR names) override;
    HRESULT get_Project(IPlixFile** project) override;
    HRESULT get_ProjectItem(IPlixItem** item) override { return returnObject(file_->item.get(), item); }
    HRESULT DeleteOutputFile() override;
    HRESULT Print(BSTR text, VARIANT data) override;
    HRESULT ClearOutput() override;
    HRESULT get_FileManager(IVexaFileMgr** manager) override;
    HRESULT get_FileDialog(IVexaFileDlg** dialog) override;

    HRESULT FindEvent(BSTR name, GUID* events, DISPID* event) override;

private:
    // Made for the first dialog, and used for all.
    struct Dialogs {
        Ref<CVexaXTextExternal> external;
        Ref<IWevoDialog> window;
        Ref<IWevoProcessor> processor;
    };
    Dialogs createDialogs() const;
    std::shared_ptr<XTextBaseFolder> baseFolder();

    const std::shared_ptr<XTextFile> file_;
    com::SinkList sinks_{_IVexaXTextExternalEvents::iid};
    std::string watchedFiles_;
    std::set<std::string, text::NameOrder> watchedNames_;

    std::optional<Dialogs> dialogs_;
    Ref<IWevoDialog> owningDialog_; // while this object serves a dialog's page
    Variant dialogArguments_;
    bool isClosed_ = false;

    std::shared_ptr<XTextBaseFolder> baseFolder_;
    Ref<IVexaFileMgr> fileManager_;
    Ref<IVexaFileDlg> fileDialog_;
};

}
