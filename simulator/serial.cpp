#include "simulator/services.h"

void registerSerialServices(Device&) {}
