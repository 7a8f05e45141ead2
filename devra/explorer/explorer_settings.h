#pragma once
// What the explorer remembers from one time to the next.

#include "system/network.h"

#include <chrono>
#include <string>

struct ExplorerSettings {
    bool uploadsByCapture = true; // else by UDP
    bool showsServers = false;
    network::MacAddress adapter{}; // on which devices are looked for; zeros: all
    std::string applicationPath;
    std::string firmwarePath;
    std::string lastPort; // is not stored

    void load(bool canCapture);
    void save() const; // a failure is ignored

    // How long a device needs to restart. Only the user writes it.
    static std::chrono::milliseconds refreshDelay();
};
