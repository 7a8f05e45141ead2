#include "simulator/services.h"

void registerTickServices(Device&) {}
