#include "wevo/browser/dialog.h"

#include "common/look/message_boxes.h"
#include "system/dual.h"
#include "wevo/browser/profiles.h"

HRESULT CWevoCoDialog::get_External(IDispatch** external) {
    if (!external) return com::fail(E_POINTER);
    *external = Ref(properties_.external).detach();
    return S_OK;
}

HRESULT CWevoCoDialog::DoModal(LONG* code) {
    if (!code) return com::fail(E_POINTER);
    if (window_) return com::fail(E_FAIL, u"The dialog is open already.");
    const Ref<IWevoDialog> alive(this);
    return com::guard([&] {
        startWebEngine();
        window_ = new CWevoDialog(properties_, look::frontWindow());
        *code = CWevoDialog::run(window_);
    });
}

std::span<const com::Member<CWevoCoDialog>> CWevoCoDialog::members() {
    using Self = CWevoCoDialog;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Self::get_Html>(0x301),          com::setter<Self, &Self::put_Html>(0x301),
        com::getter<Self, &Self::get_Caption>(0x302),       com::setter<Self, &Self::put_Caption>(0x302),
        com::getter<Self, &Self::get_Width>(0x303),         com::setter<Self, &Self::put_Width>(0x303),
        com::getter<Self, &Self::get_Height>(0x304),        com::setter<Self, &Self::put_Height>(0x304),
        com::getter<Self, &Self::get_IsCentered>(0x305),    com::setter<Self, &Self::put_IsCentered>(0x305),
        com::getter<Self, &Self::get_IsResizable>(0x306),   com::setter<Self, &Self::put_IsResizable>(0x306),
        com::getter<Self, &Self::get_IsScrollable>(0x307),  com::setter<Self, &Self::put_IsScrollable>(0x307),
        com::getter<Self, &Self::get_HasClientEdge>(0x308), com::setter<Self, &Self::put_HasClientEdge>(0x308),
        com::getter<Self, &Self::get_External>(0x309),      com::setter<Self, &Self::put_External>(0x309),
        com::method<Self, &Self::DoModal>(0x30A),           com::method<Self, &Self::EndDialog>(0x30B),
    };
    return table;
}
