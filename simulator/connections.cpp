#include "simulator/services.h"

void registerConnectionServices(Device&) {}
