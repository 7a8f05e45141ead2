#include "simulator/services.h"

void registerSocketServices(Device&) {}
