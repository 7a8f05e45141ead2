#include "common/device/device_object.h"
#include "norik/refresh.h"
#include "norik/serial_loader.h"

namespace {

struct CNorikUdpDevice : CNorikDevice {
    CNorikUdpDevice() : CNorikDevice(udpTransport()) {}
};
struct CNorikSerialDevice : CNorikDevice {
    CNorikSerialDevice() : CNorikDevice(serialLine()) {}
};
struct CNorikUdpRefresh : CKvRefresh {
    CNorikUdpRefresh() : CKvRefresh(DeviceKind::programmable) {}
};

struct CFxdUdpDevice : CNorikDevice {
    CFxdUdpDevice() : CNorikDevice(serverLine()) {}
};
struct CFxdUdpBcastDevice : CNorikDevice {
    CFxdUdpBcastDevice() : CNorikDevice(udpTransport(protocol::serverPort)) {}
};
struct CFxdUdpRefresh : CKvRefresh {
    CFxdUdpRefresh() : CKvRefresh(DeviceKind::server) {}
};

using com::createObject;
constexpr com::ComponentClass classes[] = {
    {CLSID_NorikUdpDevice, "Norik.UdpDevice", 1, "NorikUdpDevice Class", createObject<CNorikUdpDevice>},
    {CLSID_NorikSerialDevice, "Norik.SerialDevice", 1, "NorikSerialDevice Class", createObject<CNorikSerialDevice>},
    {CLSID_NorikUdpRefresh, "Norik.UdpRefresh", 1, "NorikUdpRefresh Class", createObject<CNorikUdpRefresh>},
    {CLSID_FxdUdpDevice, "Fxd.UdpDevice", 1, "FxdUdpDevice Class", createObject<CFxdUdpDevice>},
    {CLSID_FxdUdpBcastDevice, "Fxd.UdpBcastDevice", 1, "FxdUdpBcastDevice Class", createObject<CFxdUdpBcastDevice>},
    {CLSID_FxdUdpRefresh, "Fxd.UdpRefresh", 1, "FxdUdpRefresh Class", createObject<CFxdUdpRefresh>},
    {CLSID_FxdSerialLoader, "Fxd.SerialLoader", 1, "FxdSerialLoader Class", createObject<CFxdSerialLoader>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
