#pragma once

#include "testing/devices/application.h"

// A started application of one source in BASIC.
inline Application applicationOf(const std::string& source) {
    ProjectCopy project("platforms/simulator/templates/Empty application/src");
    files::replace(project / "main.kbs", source);
    return Application(project);
}
