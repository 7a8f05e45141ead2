#pragma once

#include "common/orx/sl/string.h"
#include "system/com.h"

namespace orx::sl {

struct Guid : GUID {
    enum StringFlag : unsigned { UpperCase = 1, Braces = 2 };

    constexpr Guid(const GUID& guid = {}) : GUID(guid) {}
    String GetString(unsigned flags = 0) const; // "54e100e8-2137-40b8-bcd8-00ac1d0baa16"
};

}
