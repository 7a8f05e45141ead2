#pragma once

namespace vexa {

// Known only under X11.
struct LockKeys {
    bool caps = false, num = false;
};
LockKeys lockKeys();

}
