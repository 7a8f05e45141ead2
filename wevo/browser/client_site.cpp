#include "wevo/browser/client_site.h"

HRESULT CWevoClientSite::Install(IUnknown* browser) {
    const Ref<IHostedControl> control = Ref(browser).as<IHostedControl>();
    if (!control) return com::fail(E_NOINTERFACE);
    const Ref<IHostSite> self(this);
    Uninstall();
    control_ = control.get();
    previous_ = control->exchangeSite(self);
    return S_OK;
}

HRESULT CWevoClientSite::Uninstall() {
    if (!control_) return S_FALSE;
    const Ref<IHostSite> alive(this);
    const Ref<IHostSite> replaced = std::exchange(control_, nullptr)->exchangeSite(std::move(previous_));
    // One that was installed after this one is out of the control as well.
    if (replaced && replaced != alive) replaced->controlEnded();
    return S_OK;
}

void CWevoClientSite::controlEnded() {
    if (!std::exchange(control_, nullptr)) return;
    if (const Ref<IHostSite> previous = std::move(previous_)) previous->controlEnded();
}

HRESULT CWevoClientSite::GetExternal(IDispatch** external) {
    if (!external) return com::fail(E_POINTER);
    *external = Ref(external_).detach();
    return S_OK;
}
