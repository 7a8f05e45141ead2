#include "simulator/services.h"

void registerSystemServices(Device&) {}
