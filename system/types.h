#pragma once
// The integer names of interfaces and records. LONG has 32 bits everywhere; the _PTR types are as wide as a pointer.

#include <cstddef>
#include <cstdint>

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using BOOL = int32_t;
using UINT = uint32_t;
using LONG_PTR = intptr_t;
using ULONG_PTR = uintptr_t;
using HRESULT = int32_t;
