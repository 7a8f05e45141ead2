#pragma once
// Any number of devices or device servers behind one UDP port, on a thread of their own. They need a network of the
// test's own (own_network.h).
//
//     ScriptedDevices devices(protocol::devicePort, {{.mac = {0, 1, 2, 3, 4, 5}}, {.mac = {0, 1, 2, 3, 4, 6}}});
//     ScriptedDevices servers(protocol::serverPort, {{.mac = {2, 0, 0, 0, 0, 1}, .ip = "127.0.0.11"},
//                                                    {.mac = {2, 0, 0, 0, 0, 2}, .ip = "192.168.7.7"}}); // unreachable
//     EXPECT_THAT(devices[0].commands, ElementsAre("B"));
//
// What is sent to 127.0.0.1 reaches all of them, as a broadcast does.

#include "common/protocol/messages.h"
#include "system/bytes.h"
#include "system/text.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

#include <netinet/in.h>
#include <sys/socket.h>

struct ScriptedDevice {
    network::MacAddress mac{};
    std::string ip = "127.0.0.1";                      // from which it answers
    std::string identity = "<TEST-1.00.00>/build/app"; // its answer to "X"
    std::optional<protocol::MachineState> state{};     // without one it refuses "PC"
    std::string password{};
    bool isOn = true;
    // Hears each command first, on the devices' thread. It gives the reply, "" for silence, or none for the usual one.
    std::function<std::optional<std::string>(const std::string& command)> script{};

    std::vector<std::string> commands{}; // that it has heard, but for "?", "X", "PC", the login and blocks
    std::string upload{};                // the blocks since the last "Q"
};

class ScriptedDevices {
public:
    ScriptedDevices(uint16_t port, const std::vector<ScriptedDevice>& devices)
        : socket_({network::anyAddress, port}), areServers_(port == protocol::serverPort) {
        const int yes = 1;
        setsockopt(socket_.descriptor(), IPPROTO_IP, IP_PKTINFO, &yes, sizeof yes);
        setsockopt(socket_.descriptor(), IPPROTO_IP, IP_TRANSPARENT, &yes, sizeof yes); // to answer from any address
        socket_.makeRoom(4 << 20);
        for (const ScriptedDevice& device : devices)
            devices_.push_back({device, device.password.empty() ? "" : digestOf(device.password)});
        thread_ = std::jthread([this](std::stop_token stop) {
            while (!stop.stop_requested())
                if (socket_.wait(10)) serve();
        });
    }

    ScriptedDevice operator[](size_t index) const { // as it is now
        std::lock_guard guard(mutex_);
        return devices_.at(index);
    }
    void change(size_t index, const std::function<void(ScriptedDevice&)>& change) {
        std::lock_guard guard(mutex_);
        change(devices_.at(index));
    }
    size_t datagrams() const { return datagrams_; } // that have come to the port

private:
    struct Running : ScriptedDevice {
        std::string digest; // of the password
        uint16_t loggedInPort = 0;
        std::optional<network::MacAddress> nextMac{}; // after a restart
    };

    // A datagram with the address at this end of its way.
    struct Packet {
        explicit Packet(std::span<char> bytes) : data{bytes.data(), bytes.size()} {
            *CMSG_FIRSTHDR(&message) = {CMSG_LEN(sizeof(in_pktinfo)), IPPROTO_IP, IP_PKTINFO};
        }
        in_pktinfo& here() { return *reinterpret_cast<in_pktinfo*>(CMSG_DATA(CMSG_FIRSTHDR(&message))); }

        sockaddr_in peer{};
        iovec data;
        alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))]{};
        msghdr message{&peer, sizeof peer, &data, 1, control, sizeof control, 0};
    };

    static std::string digestOf(std::string_view password) {
        return protocol::hexText(protocol::passwordDigest(password));
    }

    void serve() {
        char bytes[protocol::longestMessage];
        Packet packet(bytes);
        ssize_t size = recvmsg(socket_.descriptor(), &packet.message, 0);
        if (size < 0) return;
        ++datagrams_;
        auto request = protocol::parseRequest({bytes, size_t(size)});
        if (!request) return;
        uint32_t to = ntohl(packet.here().ipi_addr.s_addr);
        std::lock_guard guard(mutex_);
        for (Running& device : devices_) {
            if (!device.isOn || !isMeant(device, *request, to)) continue;
            network::MacAddress mac = device.mac;
            uint32_t ip = *network::parseIp(device.ip);
            std::string reply = answer(device, request->command, packet.peer.sin_port);
            if (!reply.empty()) send(protocol::formatReply(mac, reply, request->tag), ip, packet.peer);
        }
    }

    bool isMeant(const Running& device, const protocol::Request& request, uint32_t to) const {
        if (request.address) return request.address == device.mac;
        if (request.command == "?") return true;
        if (request.command.starts_with('A'))
            return request.command.starts_with("A" + protocol::macText(device.mac) + "/");
        return areServers_ && to == network::parseIp(device.ip);
    }

    void send(std::string datagram, uint32_t from, const sockaddr_in& to) {
        Packet packet(datagram);
        packet.peer = to;
        packet.here().ipi_spec_dst.s_addr = htonl(from);
        sendmsg(socket_.descriptor(), &packet.message, 0);
    }

    std::string answer(Running& device, const std::string& command, uint16_t port) {
        if (command.empty()) return "C";
        if (std::string_view("?XPYLD").find(command[0]) == command.npos) device.commands.push_back(command);
        if (auto reply = device.script ? device.script(command) : std::nullopt) return *reply;
        switch (command[0]) {
        case '?':
        case 'B': return "A";
        case 'X': return "A" + device.identity;
        case 'P': return device.state ? protocol::formatState(protocol::accepted, *device.state) : "R";
        case 'Y': return "A" + std::string(challenge);
        case 'L': return logIn(device, command.substr(1), port);
        case 'A': return changeIp(device, text::split(command, '/'));
        default: return device.digest.empty() || device.loggedInPort == port ? administer(device, command) : "D";
        }
    }

    static std::string logIn(Running& device, const std::string& proof, uint16_t port) {
        std::vector<uint8_t> digest;
        for (size_t i = 0; i + 1 < device.digest.size(); i += 2)
            digest.push_back(uint8_t(std::stoi(device.digest.substr(i, 2), nullptr, 16)));
        if (!digest.empty() && proof != protocol::loginText(digest, challenge)) return "D";
        device.loggedInPort = port;
        return "A";
    }

    // "A2.0.0.0.0.1/password/10.0.0.9"
    static std::string changeIp(Running& device, const std::vector<std::string>& fields) {
        if (fields.size() != 3 || !network::parseIp(fields[2])) return "C";
        if (!device.digest.empty() && digestOf(fields[1]) != device.digest) return "D";
        device.ip = fields[2];
        return "A";
    }

    std::string administer(Running& device, const std::string& command) const {
        switch (command[0]) {
        case 'K': device.digest = command.substr(1); return "A";
        case 'H': device.nextMac = protocol::parseMacAddress(command.substr(1)); return device.nextMac ? "A" : "C";
        case 'E':
            device.mac = device.nextMac.value_or(device.mac);
            device.loggedInPort = 0;
            return "A";
        case 'Q': device.upload.clear(); return "A";
        case 'D': return takeBlock(device, command);
        case 'N':
        case 'T': return "A";
        default: return "C";
        }
    }

    std::string takeBlock(Running& device, const std::string& command) const {
        if (command.size() != 3 + protocol::blockSize) return "C";
        size_t block = size_t(uint8_t(command[1]) << 8 | uint8_t(command[2]));
        size_t expected = device.upload.size() / protocol::blockSize;
        if (block == expected) device.upload += command.substr(3);
        size_t number = block + areServers_; // a server names the next one
        return {block > expected ? 'S' : 'A', char(number >> 8), char(number)};
    }

    static constexpr std::string_view challenge = "0123456789ABCDEF";

    network::UdpSocket socket_;
    const bool areServers_;
    mutable std::mutex mutex_;
    std::vector<Running> devices_;
    std::atomic<size_t> datagrams_ = 0;
    std::jthread thread_;
};
