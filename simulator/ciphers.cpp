#include "simulator/services.h"

void registerCipherServices(Device&) {}
