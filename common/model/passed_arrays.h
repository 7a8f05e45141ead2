#pragma once
// BASIC lets an array be passed on as another type: neither the numbers of elements nor the capacities of strings have
// to agree. So an array tells the device by its first two bytes what it is. They are the place of a record in the
// program's read-only data, which the program database has too.

#include "interfaces/modra.h"

// Null where those bytes lead to no record that fits the parameter's type: nothing has been passed yet.
Ref<IKvType> TypeOfPassedArray(IKvModule& database, const Ref<IKvType>& parameterType, uint16_t record);
