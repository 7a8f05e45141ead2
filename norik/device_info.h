#pragma once
// The information objects, through which a client reads what a device has told.

#include "norik/search.h"
#include "system/com.h"

// An IKvDeviceInfo or an IKvServerInfo. It shows the sighting as it is when it is asked.
Ref<IUnknown> makeDeviceInfo(DeviceKind kind, std::shared_ptr<const Sighting> latest);
