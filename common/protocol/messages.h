#pragma once
// What host and device say to each other, one UDP datagram to port 65535 for a request and one back for its reply:
//
//   _[0.1.2.3.4.200]GM0100,02|0000002a                                   two bytes of memory, please
//   [000.001.002.003.004.200]A**B/00/&h00000100: 4F,1C|0000002a          here they are
//
// A request without address reaches every device, but only "?" is answered then. The tag after "|" comes back as it is;
// block commands have none, because their data may hold any byte.

#include "system/network.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace protocol {

using network::MacAddress;

constexpr uint16_t devicePort = 65535;
constexpr uint16_t serverPort = 65534; // device servers, whose firmware is fixed, speak the same there
constexpr size_t longestMessage = 4095;
constexpr uint32_t blockSize = 128;           // of an upload
constexpr uint32_t longestMemoryRequest = 16; // bytes read or written at once

// The first letter of a reply.
enum Status : char {
    accepted = 'A',
    busy = 'B', // another host is logged in
    commandError = 'C',
    denied = 'D',        // login needed, or failed
    failed = 'F',        // writing, or the check of an upload
    machineReport = 'J', // a machine state that nobody asked for
    noRoom = 'O',
    notDebugging = 'R',
    sequenceError = 'S', // a block came too early
};

std::string macText(const MacAddress& address);     // "0.1.2.3.4.200"
std::string addressText(const MacAddress& address); // "[0.1.2.3.4.200]", to begin a request with
// Six decimal numbers with dots between them, and nothing else.
std::optional<MacAddress> parseMacAddress(std::string_view text);

struct Request {
    std::optional<MacAddress> address;
    std::string command; // "GM0100,02"
    std::optional<std::string> tag;
};
// None when it does not begin with "_". An address that can't be read is no address.
std::optional<Request> parseRequest(std::string_view datagram);

struct Reply {
    MacAddress address{};
    std::string text; // from the status letter on, with the tag
};
std::string formatReply(const MacAddress& address, std::string_view text, const std::optional<std::string>& tag = {});
std::optional<Reply> parseReply(std::string_view datagram);

// A host's request ends with "|" and eight hexadecimal digits, and so does its reply. What stands before them may hold
// a
// "|" too: an application's name does.
std::string tagged(std::string_view command, uint32_t tag);
struct TaggedText {
    std::string_view text;
    uint32_t tag = 0; // 0: none
};
TaggedText splitTag(std::string_view reply);

enum class MachineMode {
    unknown,
    fileError, // no valid application
    running,
    runningTrace, // a line of debug text waits to be read
    stoppedIdle,  // between two events
    stoppedBusy,  // in the application's code
    stoppedBusyTrace,
};

// "A**B/00/&h A:00000001,B:00000000,PC:00000102,SP:00,FL:Z**/00025"
struct MachineState {
    bool applicationMissing = false;
    char run = '*';     // 'R' running, 'P' with debug text
    char stopped = '*'; // 'B' in the application's code, 'P' with debug text
    uint8_t error = 0;
    uint32_t a = 0, b = 0, pc = 0;
    uint8_t callDepth = 0;
    uint8_t flags = 0;  // 1 Z, 2 C, 4 O
    uint32_t ticks = 0; // of 10 ms since the last run command

    MachineMode mode() const;
    bool operator==(const MachineState&) const = default;
};
std::string formatState(Status letter, const MachineState& state);
std::optional<MachineState> parseState(std::string_view text);

// "A**B/00/&h00000100: 4F,1C"; without bytes, as while the machine runs, it ends behind the error.
std::string formatMemory(const MachineState& state, uint32_t address, std::span<const uint8_t> bytes);
std::optional<std::vector<uint8_t>> parseMemory(std::string_view text, uint32_t address);

// What a host sends to log in: the MD5 digest, as 32 lower-case digits, of the password's own MD5 digest and the
// device's challenge.
using PasswordDigest = std::array<uint8_t, 16>;
PasswordDigest passwordDigest(std::string_view password);
std::string loginText(std::span<const uint8_t> passwordDigest, std::string_view challenge);
std::string hexText(std::span<const uint8_t> bytes); // lower-case

}
