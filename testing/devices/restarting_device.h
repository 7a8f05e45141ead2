#pragma once
// A simulated device that runs as in the program, restarts as often as it likes and keeps its storage. Its MAC address
// is 0.1.2.3.4.5.

#include "simulator/device/device_threads.h"
#include "simulator/device/identity.h"
#include "simulator/network/network.h"
#include "testing/devices/test_device.h"

class RestartingDevice {
public:
    explicit RestartingDevice(Transport& network) {
        Storage storage(host_);
        storeMacAddress(storage, {0, 1, 2, 3, 4, 5});
        host_.otherNetwork = &network;
        network.open();
        power_ = std::thread([this] { run(); });
    }
    ~RestartingDevice() {
        isPowered_ = false;
        host_.restarted.notify();
        power_.join();
    }

    uint32_t mailbox() const { return mailbox_; } // for the values of properties
    // As an application that sets net.ip: it is gone with the next restart.
    void setIp(uint32_t ip) {
        while (!host_.device)
            usleep(1000);
        Device& device = *host_.device;
        device.holdMainLoop([&] { device.part<Network>().links.ip = ip; });
    }

private:
    struct Host : TestHost {
        std::atomic<Device*> device = nullptr;
        Signal restarted;

        void LogMessage(std::string_view) override {}
        void restart(RestartCause) override { // the device calls it
            device.load()->switchedOff = true;
            restarted.notify();
        }
    };

    static uint32_t mailboxOf(Device& device) {
        const std::lock_guard lock(device.mutex);
        return device.image.mailbox;
    }

    // One power cycle after the other.
    void run() {
        uint64_t request = 0;
        while (isPowered_) {
            auto device = std::make_unique<Device>(host_);
            device->monitor.restartRequest = request;
            host_.device = device.get();
            DeviceThreads threads(*device);
            mailbox_ = mailboxOf(*device);
            while (isPowered_ && !device->switchedOff)
                host_.restarted.wait(100);
            request = device->monitor.restartRequest;
        }
    }

    Host host_;
    std::atomic<bool> isPowered_ = true;
    std::atomic<uint32_t> mailbox_ = 0;
    std::thread power_;
};
