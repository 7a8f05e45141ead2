#pragma once

#include <malloc.h>

inline double megabytesInUse() { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; }
