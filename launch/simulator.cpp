#include "launch/simulator.h"

#include "common/protocol/messages.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/process.h"
#include "system/settings.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <stdexcept>

namespace {

constexpr const char *hostEnd = "kavor0", *deviceEnd = "kavor1";

settings::Key simulatorSettings() { return settings::Key("Kavor/KvOS Simulator/Settings"); }
bool isOnCable() {
    return simulatorSettings().number("UseWinPcap").value_or(0) &&
           simulatorSettings().text("WinPcapDevice") == deviceEnd;
}

std::optional<network::Adapter> adapter(std::string_view name) {
    auto all = network::adapters();
    auto found = std::ranges::find(all, name, &network::Adapter::name);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

// Asks whoever is there; several times, because a device that restarts hears nothing for a moment.
std::optional<network::MacAddress> ask(uint32_t from, uint32_t to) {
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

std::optional<network::MacAddress> waitForSimulator() {
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    std::optional<network::MacAddress> device;
    while (!device && std::chrono::steady_clock::now() < end)
        device = findSimulator();
    return device;
}

// It reads its settings when it starts again. One of another user has other settings and comes back as it was.
void restart(const network::MacAddress& device) {
    using network::loopbackAddress;
    std::string request = "_" + protocol::addressText(device) + "E";
    network::UdpSocket({loopbackAddress, 0}).send(bytesOf(request), {loopbackAddress, protocol::devicePort});
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (ask(loopbackAddress, loopbackAddress) && std::chrono::steady_clock::now() < end) {
    }
    if (!waitForSimulator() || ask(loopbackAddress, loopbackAddress))
        throw std::runtime_error("Close the simulator that runs, and try again.");
}

void runIp(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"/usr/bin/env", "ip"});
    if (process::run(arguments).exitCode)
        throw std::runtime_error("This needs the right to make network adapters: try it with sudo.");
}

}

network::MacAddress startSimulator() {
    if (auto device = findSimulator()) return *device;
    if (isOnCable() && !adapter(deviceEnd)) simulatorSettings().set("UseWinPcap", 0);
    std::string program = files::programFolder() + "simulator";
    process::startApart({program});
    if (auto device = waitForSimulator()) return *device;
    throw std::runtime_error("The simulator does not answer. Start " + program + " to see why.");
}

void connectSimulator() {
    // The device takes its adapter's address. With the one that it has without a cable, projects keep their target.
    if (!adapter(hostEnd))
        runIp({"link", "add", deviceEnd, "address", "00:01:02:03:04:c8", "type", "veth", "peer", "name", hostEnd});
    runIp({"address", "replace", "10.9.8.1/24", "broadcast", "10.9.8.255", "dev", hostEnd});
    runIp({"link", "set", hostEnd, "up"});
    runIp({"link", "set", deviceEnd, "up"});
    network::finishPackets(hostEnd); // the device drops those with a wrong checksum
    if (isOnCable()) return;
    auto running = findSimulator();
    settings::together([] {
        simulatorSettings().set("UseWinPcap", 1);
        simulatorSettings().set("WinPcapDevice", deviceEnd);
    });
    if (running) restart(*running);
}
