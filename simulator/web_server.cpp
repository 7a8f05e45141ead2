#include "simulator/services.h"

void registerWebServices(Device&) {}
