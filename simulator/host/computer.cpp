#include "simulator/host/computer.h"

#include "simulator/device/storage.h"
#include "system/bytes.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/host.h"
#include "system/path.h"

#include <algorithm>
#include <utility>

Computer::Computer()
    : folder_(files::knownFolder(files::KnownFolder::documents) + "KvOS Simulator/",
              [this](std::string_view message) { logFailure(message); }) {}

// The log. Lines are appended, so that it tells of earlier sessions too; of a very long one only the end stays.

void Computer::openLog() {
    constexpr uint64_t longest = 1 << 20;
    files::makeFolders(path::folderOf(logFile()));
    files::append(logFile(), "");
    const uint64_t size = files::size(logFile());
    if (size <= longest) return;
    std::vector<uint8_t> end(longest / 2);
    end.resize(files::Input(logFile()).read(size - end.size(), end));
    const std::string_view lines = textOf(end);
    files::replace(logFile(), lines.substr(lines.find('\n') + 1));
}

// Once: an application that tries again and again would fill the disk.
void Computer::logFailure(std::string_view message) {
    {
        std::lock_guard lock(logMutex_);
        if (!failures_.emplace(message).second) return;
    }
    LogMessage(message);
}

void Computer::LogMessage(std::string_view message) {
    Host& host = Host::current();
    std::tm now = host.localTime(host.time());
    char time[32];
    strftime(time, sizeof time, "%m-%d-%Y %I:%M:%S", &now);
    const char* half = now.tm_hour < 12 ? "AM" : "PM"; // which many languages lack
    std::lock_guard lock(logMutex_);
    try {
        files::append(logFile(), text::format("[%s %s] %s\n", time, half, message));
    } catch (const errors::SystemError&) {
        // There is no other place to tell it.
    }
}

void Computer::clearLog() {
    std::lock_guard lock(logMutex_);
    files::replace(logFile(), "");
}

// The storage chips.

void Computer::prepareEeprom() {
    std::vector<uint8_t> erased(Storage::eepromSize, 0xFF);
    std::ranges::copy(simulator::deviceAddress(), erased.begin() + 1);
    folder_.prepare("eeprom", erased);
    folder_.protect("eeprom"); // it holds the key to log in with
}

void Computer::prepareFlashDisk() {
    folder_.prepare("fd", std::vector<uint8_t>(Storage::sectorCount * SectorBuffer::size, 0xFF));
}

void Computer::prepareFlash() { folder_.prepare("flash", std::vector<uint8_t>(Storage::flashSize, 0xFF)); }

size_t Computer::ReadBackingFile(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) {
    return folder_.read(name, offset, bytes);
}

size_t Computer::WriteBackingFile(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) {
    return folder_.write(name, offset, bytes);
}

void Computer::resetBackingFile(std::string_view name) {
    resetAtEnd_.emplace_back(name);
    restart(RestartCause::user);
}

Computer::~Computer() {
    for (const std::string& name : resetAtEnd_) {
        try {
            files::remove(folder_.backingFile(name));
        } catch (const errors::SystemError& error) {
            LogMessage(error.what());
        }
    }
}

// Without the right to capture packets the device is still there for uploads and debugging.
void Computer::chooseTransport(int keptSocket) {
    const std::string adapter = settings.text("WinPcapDevice").value_or("");
    if (settings.number("UseWinPcap").value_or(0)) {
        raw_ = std::make_unique<RawTransport>(*this, adapter);
        networkObstacle_ = raw_->obstacle();
        if (!networkObstacle_.empty()) raw_.reset();
    }
    // A firewall drops what a device on the cable answers to a broadcast, but lets through what stays on this computer.
    const bool isOnCable = raw_ && adapter == simulator::deviceEnd;
    port_ = std::make_unique<UdpTransport>(*this, protocol::devicePort,
                                           isOnCable ? network::loopbackAddress : network::anyAddress);
    if (keptSocket >= 0) port_->takeOver(keptSocket);
    if (raw_ && !isOnCable) return port_.reset();
    const bool isOpen = port_->open();
    isOutOfReach_ = !raw_ && !isOpen;
    if (isOnCable && isOpen) raw_->addPort(*port_);
}

Transport& Computer::transport() { return raw_ ? static_cast<Transport&>(*raw_) : *port_; }

int Computer::keepSocket() const { return port_ ? port_->keepSocket() : -1; }

std::string Computer::serialNumber() {
    std::string number = settings.text("SerialNumber").value_or("");
    if (!number.empty()) return number;
    GUID id = Host::current().newGuid();
    number = text::format("%08X%04X%04X", id.Data1, id.Data2, id.Data3);
    for (uint8_t byte : id.Data4)
        number += text::format("%02X", byte);
    try {
        settings.set("SerialNumber", number);
    } catch (const errors::SystemError& error) {
        LogMessage(error.what()); // the device has another number next time
    }
    return number;
}

void Computer::sound(bool on) {
    std::lock_guard lock(soundMutex_);
    if (std::exchange(sounding_, on) == on) return;
    if (on)
        beeper_.start();
    else
        beeper_.stop();
}

void Computer::restart(RestartCause cause) {
    if (restarting_.exchange(true)) return;
    LogMessage("Restarting...");
    endPowerCycle(cause);
}
