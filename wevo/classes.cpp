#include "wevo/browser/browser.h"
#include "wevo/browser/client_site.h"
#include "wevo/browser/dialog.h"
#include "wevo/engine/script.h"
#include "wevo/templates/processor.h"

std::span<const com::ComponentClass> componentClasses() {
    static constexpr com::ComponentClass classes[] = {
        {CLSID_WevoProcessor, "Wevo.Processor", 1, "WevoProcessor Class", com::createObject<CWevoProcessor>},
        {CLSID_WevoDialog, "Wevo.Dialog", 1, "WevoDialog Class", com::createObject<CWevoCoDialog>},
        {CLSID_WevoClientSite, "Wevo.ClientSite", 1, "WevoClientSite Class", com::createObject<CWevoClientSite>},
        {CLSID_WevoScript, "Wevo.Script", 1, "WevoScript Class", com::createObject<CWevoScript>},
        {CLSID_WevoBrowser, "Wevo.Browser", 1, "WevoBrowser Class", com::createObject<CWevoBrowser>},
    };
    return classes;
}
