#pragma once
// Whether handlers may run their scripts and pages. Those that the user has configured may. Those that came with a
// project, in its own folder "Platforms", would act with the user's rights unasked.

#include "vexa/core/notification.h"

#include <string>

namespace vexa {

class HandlerTrust {
public:
    HandlerTrust();

    bool mayRun(); // asks about a folder that is new to the user

private:
    std::string refused_; // until the project is closed
    Listening listening_;
};

}
