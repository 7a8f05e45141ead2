#pragma once
// Secrets as the settings hold them: readable only with the user's key, a file beside the settings that nobody else may
// read. The first secret makes the key.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace secrets {

std::vector<uint8_t> encrypt(std::string_view secret); // other bytes each time; throws a SystemError
// None for bytes that were changed, or made with another key.
std::optional<std::string> decrypt(std::span<const uint8_t> encrypted);

}
