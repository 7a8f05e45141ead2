#pragma once
// The whole simulator as a process of its own, without a screen and in a home folder of its own.

#include "common/protocol/simulator.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/network.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/network/own_network.h"

#include <chrono>
#include <csignal>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

// Leaves the computer's network for an empty one, where no other simulator is in the way.
inline bool hasOwnNetwork() {
    static const bool has = enterOwnNetwork();
    return has;
}

class SimulatorProcess {
public:
    SimulatorProcess() {
        if (!ask("_?", 200).empty()) throw std::runtime_error("Close the simulator that runs, and test again.");
        std::filesystem::remove_all(home);
        std::filesystem::create_directories(home);
        start();
    }
    ~SimulatorProcess() {
        kill();
        std::filesystem::remove_all(home);
    }

    const std::string home =
        files::knownFolder(files::KnownFolder::temporary) + "simulator-home-" + std::to_string(getpid()) + "/";
    std::string storage(const std::string& name) const { return home + "Documents/KvOS Simulator/kvos/" + name; }
    std::string program = programPath("simulator");
    std::string address; // "_[2.66.172.17.0.2]", to begin commands with
    std::string mac() const { return address.substr(2, address.size() - 3); }

    std::string runningProgram() const {
        return std::filesystem::read_symlink("/proc/" + std::to_string(process_->id()) + "/exe");
    }

    std::vector<std::string> commandLine() const {
        return {"/usr/bin/env", "-u",   "XDG_CONFIG_HOME", "-u", "XDG_DOCUMENTS_DIR", "-u",
                "DISPLAY",      "-u",   "WAYLAND_DISPLAY", "-u", "QT_QPA_PLATFORM",   "TSAN_OPTIONS=report_bugs=0",
                "HOME=" + home, program};
    }
    // Returns when the device answers. Nobody reads its output: the thread sanitizer's reports about Qt would fill the
    // pipe, and then it stands still.
    void start() {
        process_ = std::make_unique<process::Child>(commandLine());
        waitForDevice();
    }
    void waitForDevice() {
        std::string found;
        for (int attempt = 0; attempt < 100 && found.empty(); ++attempt)
            found = ask("_?", 200);
        // Nothing reaches this one that a slow device still answers to the earlier questions.
        socket_ = network::UdpSocket({network::loopbackAddress, 0});
        address = found.empty() ? "" : "_" + found.substr(0, found.find(']') + 1);
    }
    void kill() {
        process_->stop();
        process_->wait();
        const process::NamedLock instance(home + ".config/kavor/" + simulator::instanceLock + ".lock");
        while (const int successor = instance.holder()) // `launch` has started one with another right
            ::kill(successor, SIGKILL);
    }

    // Runs `launch` as this simulator's user; a failure is thrown.
    void launch(std::vector<std::string> arguments) const {
        arguments.insert(arguments.begin(), {"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "-u", "SUDO_UID", "HOME=" + home,
                                             programPath("launch")});
        if (const process::Result result = process::run(arguments); result.exitCode)
            throw std::runtime_error(result.output);
    }

    // The exit code after a SIGTERM.
    int terminate() {
        ::kill(process_->id(), SIGTERM);
        return process_->wait();
    }

    // The next datagram from the device; "" after the time.
    std::string receive(int milliseconds = 5000) {
        if (!socket_.wait(milliseconds)) return {};
        std::array<uint8_t, 1024> buffer;
        network::Address from;
        auto size = socket_.receive(buffer, from);
        return size ? std::string(textOf(std::span(buffer).first(*size))) : "";
    }
    std::string ask(std::string_view datagram, int milliseconds = 5000) {
        socket_.send(bytesOf(datagram), {network::loopbackAddress, 65535});
        return receive(milliseconds);
    }
    // A command to this device; the reply without its address.
    std::string command(std::string_view text) {
        std::string reply = ask(address + std::string(text));
        return reply.substr(std::min(reply.size(), reply.find(']') + 1));
    }

private:
    // All simulators of a network use the same port, so one test at a time.
    struct Turn {
        Turn() {
            if (!hasOwnNetwork()) lock.acquire();
        }
        process::NamedLock lock{files::knownFolder(files::KnownFolder::temporary) + "simulator-port.lock"};
    } turn_;
    std::unique_ptr<process::Child> process_;
    network::UdpSocket socket_{{network::loopbackAddress, 0}};
};
