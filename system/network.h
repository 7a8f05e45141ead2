#pragma once
// Network adapters and UDP sockets.

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace network {

using MacAddress = std::array<uint8_t, 6>;

struct Address {
    uint32_t ip = 0; // 127.0.0.1 is 0x7F000001
    uint16_t port = 0;
    bool operator==(const Address&) const = default;
};
constexpr uint32_t anyAddress = 0;
constexpr uint32_t loopbackAddress = 0x7F000001;
constexpr uint32_t broadcastAddress = 0xFFFFFFFF;
std::string ipText(uint32_t ip);
std::optional<uint32_t> parseIp(std::string_view text); // "10.0.0.2", and nothing else

struct Adapter {
    std::string name;        // "eth0"
    std::string description; // for people
    MacAddress mac{};
    MacAddress permanentMac{}; // the same, but for a wireless one, which has others while it looks for networks
    uint32_t ip = 0;           // the first IPv4 address, or 0
    uint32_t netmask = 0;
    uint32_t broadcast = 0;
    bool loopback = false;
    bool up = false;
    bool ethernet = false; // wireless ones too
    bool wireless = false;
    bool builtIn = false; // neither on a dock nor made by software
};
std::vector<Adapter> adapters(); // in the system's order

// A datagram socket that doesn't block and may send to broadcast addresses.
class UdpSocket {
public:
    explicit UdpSocket(Address local);      // port 0: any; throws a SystemError
    explicit UdpSocket(int keptDescriptor); // see keep()
    ~UdpSocket();
    UdpSocket(UdpSocket&& other) noexcept;
    UdpSocket& operator=(UdpSocket&& other) noexcept;

    int descriptor() const { return descriptor_; } // for a SocketWatch
    Address local() const;
    int keep() const;         // a descriptor that stays open for the program which takes this one's place
    void makeRoom(int bytes); // for datagrams that wait, as far as the system allows
    bool send(std::span<const uint8_t> datagram, Address to);
    bool wait(int milliseconds) const; // until a datagram has come
    // The datagram's size (the part beyond the buffer is lost), or none when nothing waits.
    std::optional<size_t> receive(std::span<uint8_t> buffer, Address& from);

private:
    int descriptor_ = -1;
};

}
