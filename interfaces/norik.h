#pragma once
// Further faces of the device objects, and the device object for UDP.

#include "interfaces/norpak.h"

// A loader that sends only what has changed since its last upload.
struct IKvCachingLoader : Interface<IKvLoader, "{E22CA3CF-16C4-49F1-9884-799C0D298BF7}"> {
    virtual HRESULT get_CacheUnit(LONG* size) = 0; // bytes that are compared and sent as one
    virtual HRESULT put_CacheUnit(LONG size) = 0;  // rounded down to a multiple of 128; 0: send everything
    virtual HRESULT ClearCache() = 0;              // the next upload sends everything
};

struct IKvSendImmediate : Interface<IUnknown, "{537EB82F-583E-48E7-B5E2-254DBF3C1992}"> {
    virtual HRESULT SendImmediate(const BYTE* command, int length) = 0; // once, without waiting for a reply
};

constexpr CLSID CLSID_NorikUdpDevice{"{DAA96705-AD9B-4CF0-BBF9-D28C5FFB6C14}"}; // ProgID "Norik.UdpDevice"
