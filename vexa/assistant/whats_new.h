#pragma once
// The release notes: "whatsnew.html" above the programs' folder.

#include "vexa/core/notification.h"

namespace vexa {

// Handles the command, and posts it at the first start of a version.
class WhatsNew {
public:
    WhatsNew();

private:
    Listening listening_;
};

}
