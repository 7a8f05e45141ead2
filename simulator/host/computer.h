#pragma once
// The computer as the simulated device sees it: settings, files, log, network and sound of the user who runs it.

#include "common/protocol/simulator.h"
#include "simulator/device/host.h"
#include "simulator/host/beeper.h"
#include "simulator/host/raw_transport.h"
#include "simulator/host/storage_folder.h"
#include "system/settings.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <set>

class Computer : public DeviceHost {
public:
    Computer();
    ~Computer();

    settings::Key settings{simulator::settingsKey};
    std::string logFile() const { return folder_.logFile(); }
    void clearLog();

    // Before the device is switched on; each throws a SystemError when it fails.
    void openLog();
    void prepareEeprom();
    void prepareFlashDisk();
    void prepareFlash();
    // `keptSocket`: from the power cycle before. Requests have waited there, for one that is lost costs half a second.
    void chooseTransport(int keptSocket = -1);
    int keepSocket() const; // -1: there is none
    // Why the device is without the network that the settings ask for; else nothing.
    const std::string& networkObstacle() const { return networkObstacle_; }
    bool isOutOfReach() const { return isOutOfReach_; } // another program has had its port since the start

    // Called once, on any thread, when the device is to be switched off and on again.
    std::function<void(RestartCause)> endPowerCycle;
    // The device finds the chip erased after the restart. Its file goes when nobody writes it any more.
    void resetBackingFile(std::string_view name);

    size_t ReadBackingFile(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) override;
    size_t WriteBackingFile(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) override;
    void LogMessage(std::string_view message) override;
    Transport& transport() override;
    std::string serialNumber() override;
    void sound(bool on) override;
    void restart(RestartCause cause) override;

private:
    void logFailure(std::string_view message);

    StorageFolder folder_;
    std::mutex logMutex_;
    std::set<std::string, std::less<>> failures_; // that were logged
    std::unique_ptr<UdpTransport> port_;          // none when the device is on an adapter that leads elsewhere
    std::unique_ptr<RawTransport> raw_;
    std::string networkObstacle_;
    bool isOutOfReach_ = false;
    std::mutex soundMutex_;
    Beeper beeper_{[this] { logFailure("Sound thread stopped"); }};
    bool sounding_ = false;
    std::atomic<bool> restarting_ = false;
    std::vector<std::string> resetAtEnd_;
};
