#include "simulator/services.h"

void registerBufferServices(Device&) {}
