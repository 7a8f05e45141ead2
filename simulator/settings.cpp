#include "simulator/services.h"

void registerSettingServices(Device&) {}
