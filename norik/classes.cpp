#include "common/device/device_object.h"
#include "norik/udp_port.h"

namespace {

class CNorikUdpDevice : public CNorikDevice {
public:
    CNorikUdpDevice() : CNorikDevice(udpTransport()) {}
};

constexpr com::ComponentClass classes[] = {
    {CLSID_NorikUdpDevice, "Norik.UdpDevice", 1, "NorikUdpDevice Class", com::createObject<CNorikUdpDevice>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
