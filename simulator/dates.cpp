#include "simulator/services.h"

void registerDateServices(Device&) {}
