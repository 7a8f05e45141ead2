#include "simulator/services.h"

void registerTextServices(Device&) {}
