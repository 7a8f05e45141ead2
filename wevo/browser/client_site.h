#pragma once
// Answers a browser control's questions about its host.

#include "interfaces/wevo.h"
#include "system/object.h"

struct IHostSite : Interface<IUnknown, "{3F9A6D18-C572-4B0E-8D41-7E2B50C8A9F6}"> {
    virtual Ref<IDispatch> external() const = 0;
    virtual LONG flags() const = 0;
    virtual bool hasContextMenu() const = 0;
    virtual void controlEnded() = 0;
};

// The control holds its site.
struct IHostedControl : Interface<IUnknown, "{D8405B6C-1E97-4A23-96FC-B04A7C35E281}"> {
    virtual Ref<IHostSite> exchangeSite(Ref<IHostSite> site) = 0;
};

class CWevoClientSite : public com::Object<IWevoClientSite, IHostSite> {
public:
    HRESULT Install(IUnknown* browser) override;
    HRESULT Uninstall() override;
    HRESULT GetOptionKeyPath(BSTR* path) override { return returnText(optionKeyPath_, path); }
    HRESULT SetOptionKeyPath(BSTR path) override { return storeValue(bstrView(path), optionKeyPath_); }
    HRESULT GetExternal(IDispatch** external) override;
    HRESULT SetExternal(IDispatch* external) override { return storeValue(external, external_); }
    HRESULT GetFlags(LONG* flags) override { return returnValue(flags_, flags); }
    HRESULT SetFlags(LONG flags) override { return storeValue(flags, flags_); }
    HRESULT EnableContextMenu(VARIANT_BOOL enable) override { return storeValue(enable, hasContextMenu_); }

    Ref<IDispatch> external() const override { return external_; }
    LONG flags() const override { return flags_; }
    bool hasContextMenu() const override { return hasContextMenu_; }
    void controlEnded() override;

private:
    IHostedControl* control_ = nullptr;
    Ref<IHostSite> previous_;
    Ref<IDispatch> external_;
    LONG flags_ = DOCHOSTUIFLAG_DIALOG | DOCHOSTUIFLAG_NO3DBORDER | DOCHOSTUIFLAG_SCROLL_NO;
    std::u16string optionKeyPath_;
    bool hasContextMenu_ = true;
};
