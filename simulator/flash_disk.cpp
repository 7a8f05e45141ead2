#include "simulator/services.h"

void registerFlashDiskServices(Device&) {}
