#include "system/network.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>

#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netinet/in.h>
#include <netpacket/packet.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace network {
namespace {

uint32_t ipOf(const sockaddr* address) {
    return address ? ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr) : 0;
}

sockaddr_in toSystem(Address address) {
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_addr.s_addr = htonl(address.ip);
    result.sin_port = htons(address.port);
    return result;
}

Address fromSystem(const sockaddr_in& address) { return {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)}; }

bool isBuiltIn(const std::string& name) {
    std::error_code none;
    const std::string device = "/sys/class/net/" + name + "/device";
    const auto bus = std::filesystem::read_symlink(device + "/subsystem", none).filename();
    return !bus.empty() && bus != "usb" && !files::exists(device + "/removable"); // behind a Thunderbolt port
}

std::string describe(const Adapter& adapter) {
    const char* kind = adapter.loopback   ? "Loopback"
                       : adapter.wireless ? "Wireless"
                       : adapter.ethernet ? "Ethernet"
                                          : "Network";
    return text::format("%s (%s)", kind, adapter.name);
}

// With which the adapter was made; none when it doesn't know.
std::optional<MacAddress> askForPermanentMac(const std::string& name) {
    struct {
        uint32_t command = ETHTOOL_GPERMADDR, size = sizeof(MacAddress);
        MacAddress mac{};
    } question;
    ifreq request{};
    name.copy(request.ifr_name, sizeof request.ifr_name - 1);
    request.ifr_data = reinterpret_cast<char*>(&question);
    const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool isAnswered = ioctl(descriptor, SIOCETHTOOL, &request) == 0;
    close(descriptor);
    return isAnswered && question.mac != MacAddress{} ? std::optional(question.mac) : std::nullopt;
}

}

std::string ipText(uint32_t ip) {
    return text::format("%u.%u.%u.%u", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255);
}

std::optional<uint32_t> parseIp(std::string_view text) {
    in_addr address;
    if (inet_pton(AF_INET, std::string(text).c_str(), &address) != 1) return {};
    return ntohl(address.s_addr);
}

std::vector<Adapter> adapters() {
    ifaddrs* entries;
    if (getifaddrs(&entries) != 0) throw errors::SystemError(errors::last(), "network adapters");
    std::vector<Adapter> result;
    // Each adapter has one entry for its hardware and one for each address.
    for (const ifaddrs* entry = entries; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) continue;
        const auto* hardware = reinterpret_cast<const sockaddr_ll*>(entry->ifa_addr);
        Adapter adapter;
        adapter.name = entry->ifa_name;
        adapter.loopback = entry->ifa_flags & IFF_LOOPBACK;
        adapter.up = entry->ifa_flags & IFF_UP;
        adapter.ethernet = hardware->sll_hatype == ARPHRD_ETHER;
        adapter.wireless = files::exists("/sys/class/net/" + adapter.name + "/wireless");
        adapter.builtIn = isBuiltIn(adapter.name);
        if (hardware->sll_halen == adapter.mac.size())
            std::memcpy(adapter.mac.data(), hardware->sll_addr, adapter.mac.size());
        adapter.permanentMac = adapter.mac;
        if (adapter.wireless) adapter.permanentMac = askForPermanentMac(adapter.name).value_or(adapter.mac);
        adapter.description = describe(adapter);
        result.push_back(adapter);
    }
    for (const ifaddrs* entry = entries; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        const auto adapter = std::find_if(result.begin(), result.end(),
                                          [&](const Adapter& known) { return known.name == entry->ifa_name; });
        if (adapter == result.end() || adapter->ip) continue;
        adapter->ip = ipOf(entry->ifa_addr);
        adapter->netmask = ipOf(entry->ifa_netmask);
        if (!(entry->ifa_flags & IFF_BROADCAST)) continue;
        const uint32_t broadcast = ipOf(entry->ifa_broadaddr);
        // The adapter's own address stands for one that nobody has set.
        adapter->broadcast = broadcast == adapter->ip ? broadcastAddress : broadcast;
    }
    freeifaddrs(entries);
    return result;
}

UdpSocket::UdpSocket(Address local) : descriptor_(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    const int yes = 1;
    const sockaddr_in address = toSystem(local);
    if (descriptor_ >= 0 && setsockopt(descriptor_, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes) == 0 &&
        bind(descriptor_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
        return;
    const errors::Code error = errors::last();
    if (descriptor_ >= 0) close(descriptor_);
    throw errors::SystemError(error, text::format("UDP port %u", local.port));
}

UdpSocket::UdpSocket(int keptDescriptor) : descriptor_(keptDescriptor) { fcntl(descriptor_, F_SETFD, FD_CLOEXEC); }

int UdpSocket::keep() const { return dup(descriptor_); }

UdpSocket::~UdpSocket() {
    if (descriptor_ >= 0) close(descriptor_);
}

UdpSocket::UdpSocket(UdpSocket&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

UdpSocket& UdpSocket::operator=(UdpSocket&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    return *this;
}

Address UdpSocket::local() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(descriptor_, reinterpret_cast<sockaddr*>(&address), &size);
    return fromSystem(address);
}

void UdpSocket::makeRoom(int bytes) { setsockopt(descriptor_, SOL_SOCKET, SO_RCVBUF, &bytes, sizeof bytes); }

bool UdpSocket::send(std::span<const uint8_t> datagram, Address to) {
    const sockaddr_in address = toSystem(to);
    return sendto(descriptor_, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&address),
                  sizeof address) == ssize_t(datagram.size());
}

bool UdpSocket::wait(int milliseconds) const {
    pollfd waiting{descriptor_, POLLIN, 0};
    return poll(&waiting, 1, milliseconds) > 0;
}

std::optional<size_t> UdpSocket::receive(std::span<uint8_t> buffer, Address& from) {
    sockaddr_in address{};
    socklen_t addressSize = sizeof address;
    const ssize_t size = recvfrom(descriptor_, buffer.data(), buffer.size(), MSG_TRUNC,
                                  reinterpret_cast<sockaddr*>(&address), &addressSize);
    if (size < 0) return {};
    from = fromSystem(address);
    return std::min(size_t(size), buffer.size());
}

}
