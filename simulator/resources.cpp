#include "simulator/services.h"

void registerResourceServices(Device&) {}
