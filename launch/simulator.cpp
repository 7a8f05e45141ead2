#include "launch/simulator.h"

#include "common/protocol/messages.h"
#include "common/protocol/simulator.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/process.h"
#include "system/rights.h"
#include "system/settings.h"
#include "system/text.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <optional>
#include <stdexcept>
#include <thread>

namespace {

using simulator::deviceEnd, simulator::hostEnd;

settings::Key simulatorSettings() { return settings::Key(simulator::settingsKey); }

std::optional<network::Adapter> adapter(std::string_view name) {
    auto all = network::adapters();
    auto found = std::ranges::find(all, name, &network::Adapter::name);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

void refuseAnotherUsers() {
    if (simulator::isAnotherUsers())
        throw std::runtime_error("Another user of this computer runs a simulator, and only one can be reached. "
                                 "Theirs must be closed first.");
}

// Asks whoever is there; several times, because a device that restarts hears nothing for a moment.
std::optional<network::MacAddress> ask(uint32_t from, uint32_t to) {
    refuseAnotherUsers();
    network::UdpSocket socket({from, 0});
    constexpr int attempts = 4, patience = 100; // milliseconds
    bool isAnswered = false;
    for (int attempt = 0; attempt < attempts && !isAnswered; ++attempt) {
        socket.send(bytesOf("_?"), {to, protocol::devicePort});
        isAnswered = socket.wait(patience);
    }
    if (!isAnswered) return std::nullopt;
    std::array<uint8_t, 256> buffer;
    network::Address sender;
    auto size = socket.receive(buffer, sender);
    auto reply = size ? protocol::parseReply(textOf(std::span(buffer).first(*size))) : std::nullopt;
    return reply ? std::optional(reply->address) : std::nullopt;
}

// Its address; none when it doesn't answer at once.
std::optional<network::MacAddress> findSimulator() {
    if (auto device = ask(network::loopbackAddress, network::loopbackAddress)) return device;
    auto cable = adapter(hostEnd);
    return cable && cable->ip ? ask(cable->ip, cable->broadcast) : std::nullopt;
}

std::optional<network::MacAddress> waitForSimulator(std::chrono::seconds patience) {
    const auto end = std::chrono::steady_clock::now() + patience;
    std::optional<network::MacAddress> device;
    while (!device && std::chrono::steady_clock::now() < end)
        device = findSimulator();
    return device;
}

// The user's own simulator; 0 when none runs.
int runningSimulator() {
    const int process = process::NamedLock(simulator::instanceLock).holder();
    const std::string name = "/proc/" + std::to_string(process) + "/comm";
    return process && files::exists(name) && files::readText(name) == "simulator\n" ? process : 0;
}

// It could not get the right to capture packets while it runs.
void endSimulator() {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    if (const int process = runningSimulator()) kill(process, SIGTERM);
    while (runningSimulator() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    if (findSimulator()) throw std::runtime_error("Close the simulator that runs, and try again.");
}

// "00:01:02:03:04:c8"
std::string colonText(const network::MacAddress& address) {
    std::string text;
    for (uint8_t byte : address)
        text += text::format(text.empty() ? "%02x" : ":%02x", byte);
    return text;
}

void runIp(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"/usr/bin/env", "ip"});
    const process::Result result = process::run(arguments);
    if (result.exitCode) throw std::runtime_error("The device's cable can't be made. " + result.output);
}

}

network::MacAddress startSimulator(std::chrono::seconds patience) {
    if (auto device = findSimulator()) return *device;
    process::NamedLock("launch").acquire(); // where nothing can be kept, this says so: the simulator could tell nobody
    const std::string program = files::programFolder() + "simulator";
    const bool isRunning = runningSimulator();
    if (!isRunning) {
        // It would only complain of the cable that an earlier application needed.
        bool hasCable = adapter(deviceEnd) && rights::mayCapture();
        if (!hasCable && simulatorSettings().text("WinPcapDevice") == deviceEnd)
            simulatorSettings().set("UseWinPcap", 0);
        process::startApart({program});
    }
    if (auto device = waitForSimulator(patience)) return *device;
    throw std::runtime_error(isRunning ? "The simulator that runs does not answer. Close it, and try again."
                                       : "The simulator does not answer. Start " + program + " to see why.");
}

bool isOnCable() {
    refuseAnotherUsers(); // before anybody is asked for a password
    auto cable = adapter(hostEnd);
    // One without the cable has the port of all the computer's addresses.
    return runningSimulator() && cable && cable->ip && findSimulator() && !ask(cable->ip, cable->ip);
}

void prepareCable() {
    if (!adapter(hostEnd)) runIp({"link", "add", deviceEnd, "type", "veth", "peer", "name", hostEnd});
    runIp({"address", "replace", "10.9.8.1/24", "broadcast", "10.9.8.255", "dev", hostEnd});
    runIp({"link", "set", hostEnd, "up"});
    // The device takes its adapter's address.
    runIp({"link", "set", deviceEnd, "address", colonText(simulator::deviceAddress()), "up"});

    rights::becomeCaller();
    endSimulator();
    settings::together([] {
        simulatorSettings().set("UseWinPcap", 1);
        simulatorSettings().set("WinPcapDevice", deviceEnd);
    });
}
