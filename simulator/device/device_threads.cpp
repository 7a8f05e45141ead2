#include "simulator/device/device_threads.h"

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
    device_.machine.hold(); // an application may be in an endless loop
    device_.wakeMainLoop();
    for (std::thread* thread : {&ticks_, &mainLoop_, &machine_})
        thread->join();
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

// A tick that comes late does not make the next one come sooner.
void DeviceThreads::runTicks() {
    constexpr std::chrono::milliseconds period(10);
    while (!device_.switchedOff) {
        auto next = std::chrono::steady_clock::now() + period;
        device_.tick();
        std::this_thread::sleep_until(next);
    }
}
