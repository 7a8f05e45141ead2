#include "simulator/services.h"

void registerNetworkServices(Device&) {}
