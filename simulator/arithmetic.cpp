#include "simulator/services.h"

void registerArithmeticServices(Device&) {}
