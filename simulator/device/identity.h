#pragma once
// What hosts have given the device to keep: its MAC address, and the password that they have to know. Both lie at the
// beginning of the EEPROM.

#include "system/network.h"

#include <optional>
#include <string>
#include <string_view>

class Storage;

// None when the EEPROM holds no sound one.
std::optional<network::MacAddress> storedMacAddress(Storage& storage);
bool storeMacAddress(Storage& storage, const network::MacAddress& mac); // false: the EEPROM can't be written

constexpr size_t longestPassword = 16;
std::string storedPassword(Storage& storage); // empty: none
bool storePassword(Storage& storage, std::string_view password);
