#include "simulator/device/services.h"

void registerServices(Device& device) {
    registerTextServices(device);
    registerDateServices(device);
    registerArithmeticServices(device);
    registerStructureServices(device);
    registerCipherServices(device);
    registerResourceServices(device);
    registerConstantServices(device);
    registerFlashDiskServices(device);
    registerDisplayServices(device);
    registerTickServices(device);
    registerKeypadServices(device);
    registerLineServices(device);
    registerChannelServices(device);
    registerEepromServices(device);
    registerSerialServices(device);
    registerConnectionServices(device);
    registerBufferServices(device);
    registerNetworkServices(device);
    registerSocketServices(device);
    registerWebServices(device);
    registerWirelessServices(device);
    registerSystemServices(device);
    registerSmallServices(device);
}
