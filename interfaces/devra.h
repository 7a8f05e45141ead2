#pragma once
// The device explorer: a modal dialog that lists the devices on the network, administers them and lets the user choose
// one.

#include "system/automation.h"

enum DV170_BROWSE_DLG_FLAGS : LONG { DBDF_STANDALONE_MODE = 1 }; // nothing is to be chosen

struct IKvDialog : Interface<IDispatch, "{4A5FC17D-7ADC-4DD3-8173-2815888EDCED}"> {
    virtual HRESULT get_Flags(LONG* flags) = 0; // DISPID 0x78
    virtual HRESULT put_Flags(LONG flags) = 0;
    // 0x7A: the current device's MAC address, as a text or as the first of an array of two texts or more
    virtual HRESULT get_Input(VARIANT* input) = 0;
    virtual HRESULT put_Input(VARIANT input) = 0;
    virtual HRESULT get_Output(VARIANT* output) = 0; // 0x7B: the chosen device's MAC address; empty until then
    virtual HRESULT DoModal(LONG* result) = 0;       // 0x79: 1 when a device was chosen, 2 when it was closed
};

constexpr CLSID CLSID_Dv170BrowseDlg{"{44679E5D-ABE5-49AB-9F98-DE0FE160EBDF}"}; // ProgID "Devra.BrowseDlg"
