#include "common/device/device_object.h"
#include "norpak/raw_ethernet_port.h"

namespace {

class CNorikWinPCapDevice : public CNorikDevice {
public:
    CNorikWinPCapDevice() : CNorikDevice(rawEthernetTransport()) {}
};

constexpr com::ComponentClass classes[] = {
    {CLSID_NorikWinPCapDevice, "Norik.WinPCapDevice", 1, "NorikWinPCapDevice Class",
     com::createObject<CNorikWinPCapDevice>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
