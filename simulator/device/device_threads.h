#pragma once

#include "simulator/device/device.h"

#include <thread>

// A device that is switched on: its main loop, tick and machine, each on a thread of its own, as long as this object
// lives.
class DeviceThreads {
public:
    explicit DeviceThreads(Device& device);
    ~DeviceThreads();
    DeviceThreads(const DeviceThreads&) = delete;

private:
    void runMainLoop();
    void runTicks();
    void runMachine();

    Device& device_;
    std::thread mainLoop_, ticks_, machine_;
};
