#pragma once
// Further faces of the device objects, the objects that find devices, and the classes for UDP and serial ports. MAC
// addresses are written as "0.1.2.3.4.200".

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

// Finds the devices of one kind. A device keeps its key and its information object until it is removed.
struct IKvRefresh : Interface<IUnknown, "{34BA7B52-4C96-49AE-9627-3ECD539B335B}"> {
    virtual HRESULT Refresh() = 0; // no event comes before it returns; one that runs starts anew, with one completion
    virtual HRESULT Abort() = 0;   // one that runs completes before this returns, and removes nothing
    virtual HRESULT get_DeviceCount(LONG* count) = 0;           // E_NOTIMPL
    virtual HRESULT GetDevice(LONG key, IUnknown** device) = 0; // has IKvDeviceInfo or IKvServerInfo
    virtual HRESULT put_Adapter(BSTR mac) = 0;                  // of the only adapter to ask on; null: all
};

struct _IKvRefreshEvents {
    static constexpr GUID iid{"{954C4341-FD5B-4C32-BA64-0395B4F22C3A}"};
    static constexpr DISPID OnRefreshProgress = 215; // percentage
    static constexpr DISPID OnRefreshComplete = 216; // error, details
    static constexpr DISPID OnDeviceRemoved = 218;   // key
    static constexpr DISPID OnDeviceFound = 219;     // key; in every refresh, once for each adapter that reaches it
};

enum KAVOR_ADAPTER_TYPE : LONG { KADAPTER_OTHER = 0, KADAPTER_ETHERNET = 1, KADAPTER_WIFI = 2 };

// One of the computer's network adapters.
struct IKvAdapterInfo : Interface<IUnknown, "{B02AE7B9-049E-4E57-BD3A-68B8542B8985}"> {
    virtual HRESULT get_Type(LONG* type) = 0; // a KAVOR_ADAPTER_TYPE
    virtual HRESULT get_Name(BSTR* name) = 0; // "eth0"
    virtual HRESULT get_IpAddress(BSTR* ip) = 0;
};

// The latest answer of a programmable device.
struct IKvDeviceInfo : Interface<IUnknown, "{73D695B4-4838-4655-9D3D-8F5D539FF7A6}"> {
    virtual HRESULT get_Adapter(IKvAdapterInfo** adapter) = 0; // through which it came
    virtual HRESULT get_MacAddress(BSTR* mac) = 0;
    virtual HRESULT get_IpAddress(BSTR* ip) = 0;
    virtual HRESULT get_Latency(LONG* milliseconds) = 0;
    virtual HRESULT get_Version(BSTR* version) = 0;
    virtual HRESULT get_ApplicationName(BSTR* name) = 0;
    virtual HRESULT get_BuildId(BSTR* identifier) = 0; // E_NOTIMPL
    // KPCM_MODE_RUNNING, KPCM_MODE_STOPPED_IDLE, KPCM_MODE_STOPPED_BUSY, or 0 without an application
    virtual HRESULT get_State(LONG* state) = 0;
};

// The latest answer of a device server, whose firmware is fixed.
struct IKvServerInfo : Interface<IUnknown, "{82CE6173-DC04-42C7-A31C-581297AD99A6}"> {
    virtual HRESULT get_MacAddress(BSTR* mac) = 0;
    virtual HRESULT get_IpAddress(BSTR* ip) = 0;
    virtual HRESULT get_Latency(LONG* milliseconds) = 0;
    virtual HRESULT get_Version(BSTR* version) = 0;
    virtual HRESULT get_IsReachable(VARIANT_BOOL* reachable) = 0; // by its IP address
    virtual HRESULT get_Port(LONG* port) = 0;                     // E_NOTIMPL
    virtual HRESULT get_Status(BSTR* status) = 0;                 // E_NOTIMPL
    virtual HRESULT get_OwnerName(BSTR* name) = 0;                // the two texts by which it identifies itself
    virtual HRESULT get_DeviceName(BSTR* name) = 0;
};

// Programmable devices. The address of a serial one is its port's path, with or without a password and "@".
constexpr CLSID CLSID_NorikUdpDevice{"{DAA96705-AD9B-4CF0-BBF9-D28C5FFB6C14}"};    // ProgID "Norik.UdpDevice"
constexpr CLSID CLSID_NorikUdpRefresh{"{75E47C1E-9189-4D19-826B-984987161E17}"};   // "Norik.UdpRefresh"
constexpr CLSID CLSID_NorikSerialDevice{"{A03DFD81-B34B-40EE-AC08-03680322DFF8}"}; // "Norik.SerialDevice"

// Device servers: by IP address, by broadcast and MAC address, and by XModem (only a connection and a loader).
constexpr CLSID CLSID_FxdUdpDevice{"{57176305-E889-4F1D-BC32-0F86155D01A7}"};      // "Fxd.UdpDevice"
constexpr CLSID CLSID_FxdUdpBcastDevice{"{D7A515DA-42B6-4999-A895-CCC14B1AAC83}"}; // "Fxd.UdpBcastDevice"
constexpr CLSID CLSID_FxdUdpRefresh{"{FA63D70C-8F3F-491B-8F59-C192F584EAA8}"};     // "Fxd.UdpRefresh"
constexpr CLSID CLSID_FxdSerialLoader{"{83D6C381-7CCB-4C10-BAFB-974C3EB5F94B}"};   // "Fxd.SerialLoader"
