#include "simulator/device/device_threads.h"

#include <algorithm>
#include <chrono>

DeviceThreads::DeviceThreads(Device& device) : device_(device) {
    device_.start();
    device_.hasMachineThread = true;
    machine_ = std::thread([this] { runMachine(); });
    mainLoop_ = std::thread([this] { runMainLoop(); });
    ticks_ = std::thread([this] { runTicks(); });
}

DeviceThreads::~DeviceThreads() {
    device_.switchedOff = true;
    device_.wakeMainLoop();
    ticks_.join();
    mainLoop_.join();
    device_.machine.hold(); // an application may be in an endless loop, and a last command have let it go on
    machine_.join();
    device_.hasMachineThread = false;
}

void DeviceThreads::runMainLoop() {
    constexpr int longestWait = 100; // ms; whatever needs the main loop wakes it
    while (!device_.switchedOff)
        if (!device_.pass()) device_.host.transport().wait(longestWait);
}

void DeviceThreads::runMachine() {
    constexpr int longestWait = 100;
    while (!device_.switchedOff)
        if (!device_.machine.cycle()) device_.machineWork.wait(longestWait);
}

// Ticks that come late are made up for, so that the device's clock keeps time; but not those of a computer that slept.
void DeviceThreads::runTicks() {
    constexpr std::chrono::milliseconds period(10), mostDelay(250);
    auto next = std::chrono::steady_clock::now();
    while (!device_.switchedOff) {
        device_.tick();
        next = std::max(next + period, std::chrono::steady_clock::now() - mostDelay);
        std::this_thread::sleep_until(next);
    }
}
