#include "simulator/services.h"

void registerDisplayServices(Device&) {}
