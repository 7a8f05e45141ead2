#include "simulator/device/identity.h"

#include "common/protocol/messages.h"
#include "simulator/device/storage.h"
#include "system/bytes.h"

#include <algorithm>
#include <array>

using network::MacAddress;

namespace {

// The length of the MAC address (6), the address and a check byte; then the password's length and characters, and 3
// bytes of the MD5 digest of both.
constexpr uint32_t macPlace = 0, passwordPlace = 8;
constexpr size_t passwordCheckSize = 3;

uint8_t macCheck(const MacAddress& mac) {
    auto sum = uint8_t(mac.size());
    for (uint8_t byte : mac)
        sum = uint8_t(sum + byte);
    return uint8_t(~sum);
}

std::string passwordCheck(std::string_view lengthAndCharacters) {
    auto digest = protocol::passwordDigest(lengthAndCharacters);
    return std::string(digest.begin(), digest.begin() + passwordCheckSize);
}

}

std::optional<MacAddress> storedMacAddress(Storage& storage) {
    std::array<uint8_t, 8> bytes{};
    if (!storage.EepromRead(macPlace, bytes)) return std::nullopt;
    MacAddress mac;
    std::copy_n(bytes.begin() + 1, mac.size(), mac.begin());
    return bytes[0] == mac.size() && bytes[7] == macCheck(mac) ? std::optional(mac) : std::nullopt;
}

bool storeMacAddress(Storage& storage, const MacAddress& mac) {
    std::array<uint8_t, 8> bytes{uint8_t(mac.size())};
    std::ranges::copy(mac, bytes.begin() + 1);
    bytes[7] = macCheck(mac);
    return storage.EepromWrite(macPlace, bytes);
}

std::string storedPassword(Storage& storage) {
    std::array<uint8_t, 1 + longestPassword + passwordCheckSize> bytes{};
    if (!storage.EepromRead(passwordPlace, bytes)) return {};
    size_t length = bytes[0];
    if (length > longestPassword) return {};
    std::string stored(bytes.begin(), bytes.end());
    bool whole = stored.substr(1 + length, passwordCheckSize) == passwordCheck(stored.substr(0, 1 + length));
    return whole ? stored.substr(1, length) : std::string();
}

bool storePassword(Storage& storage, std::string_view password) {
    std::string stored = char(password.size()) + std::string(password);
    stored += passwordCheck(stored);
    return storage.EepromWrite(passwordPlace, bytesOf(stored));
}
