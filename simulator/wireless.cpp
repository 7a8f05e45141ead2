#include "simulator/services.h"

void registerWirelessServices(Device&) {}
