#include "common/protocol/messages.h"

#include "system/text.h"

#include <openssl/evp.h>

namespace protocol {

namespace {

// The number at the start of the text, which loses it; none without digits. Numbers that are too large wrap.
std::optional<uint32_t> takeNumber(std::string_view& text, unsigned base) {
    uint32_t value = 0;
    size_t length = 0;
    for (; length < text.size(); ++length) {
        char c = text::lowerLetter(text[length]);
        unsigned digit = c >= '0' && c <= '9' ? unsigned(c - '0') : c >= 'a' && c <= 'f' ? unsigned(c - 'a' + 10) : 16;
        if (digit >= base) break;
        value = value * base + digit;
    }
    text.remove_prefix(length);
    return length ? std::optional(value) : std::nullopt;
}

std::optional<uint32_t> hexAfter(std::string_view text, std::string_view name) {
    size_t place = text.find(name);
    if (place == text.npos) return std::nullopt;
    text.remove_prefix(place + name.size());
    return takeNumber(text, 16);
}

// Splits "[0.1.2.3.4.200]rest"; the text between the brackets may be anything.
std::optional<std::pair<std::string_view, std::string_view>> splitAddress(std::string_view text) {
    size_t end = text.find(']');
    if (!text.starts_with('[') || end == text.npos) return std::nullopt;
    return std::pair(text.substr(1, end - 1), text.substr(end + 1));
}

// The data of these commands may hold any byte, also "|".
bool isBlockCommand(std::string_view command) { return command.starts_with('D') || command.starts_with('M'); }

std::string stateLetters(char letter, const MachineState& state) {
    return text::format("%c%c%c%c/%02X", letter, state.applicationMissing ? 'C' : '*', state.run, state.stopped,
                        state.error);
}

}

std::optional<MacAddress> parseMacAddress(std::string_view text) {
    MacAddress address{};
    for (size_t i = 0; i < address.size(); ++i) {
        if (i && !text.starts_with('.')) return std::nullopt;
        text.remove_prefix(i ? 1 : 0);
        auto number = takeNumber(text, 10);
        if (!number || *number > 255) return std::nullopt;
        address[i] = uint8_t(*number);
    }
    return text.empty() ? std::optional(address) : std::nullopt;
}

std::string macText(const MacAddress& mac) {
    return text::format("%d.%d.%d.%d.%d.%d", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
}

std::string addressText(const MacAddress& mac) { return "[" + macText(mac) + "]"; }

std::optional<Request> parseRequest(std::string_view datagram) {
    if (!datagram.starts_with('_')) return std::nullopt;
    datagram.remove_prefix(1);
    Request request;
    if (auto parts = splitAddress(datagram)) {
        request.address = parseMacAddress(parts->first);
        datagram = parts->second;
    }
    size_t bar = isBlockCommand(datagram) ? datagram.npos : datagram.find('|');
    request.command = datagram.substr(0, bar);
    if (bar != datagram.npos) request.tag = datagram.substr(bar + 1);
    return request;
}

std::string formatReply(const MacAddress& mac, std::string_view text, const std::optional<std::string>& tag) {
    std::string reply = text::format("[%03d.%03d.%03d.%03d.%03d.%03d]", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
    reply += text;
    return tag ? reply + "|" + *tag : reply;
}

std::optional<Reply> parseReply(std::string_view datagram) {
    auto parts = splitAddress(datagram);
    if (!parts) return std::nullopt;
    auto address = parseMacAddress(parts->first);
    if (!address) return std::nullopt;
    return Reply{*address, std::string(parts->second)};
}

std::string tagged(std::string_view command, uint32_t tag) { return text::format("%s|%08x", command, tag); }

TaggedText splitTag(std::string_view reply) {
    constexpr size_t digits = 8;
    if (reply.size() <= digits || reply[reply.size() - digits - 1] != '|') return {reply};
    std::string_view number = reply.substr(reply.size() - digits);
    auto tag = takeNumber(number, 16);
    if (!tag || !number.empty()) return {reply};
    return {reply.substr(0, reply.size() - digits - 1), *tag};
}

MachineMode MachineState::mode() const {
    if (applicationMissing) return MachineMode::fileError;
    if (run == 'P') return MachineMode::runningTrace;
    if (run != '*') return MachineMode::running;
    if (stopped == 'P') return MachineMode::stoppedBusyTrace;
    return stopped != '*' ? MachineMode::stoppedBusy : MachineMode::stoppedIdle;
}

std::string formatState(Status letter, const MachineState& state) {
    return stateLetters(letter, state) + text::format("/&h A:%08X,B:%08X,PC:%08X,SP:%02X,FL:%c%c%c/%05d", state.a,
                                                      state.b, state.pc, state.callDepth, state.flags & 1 ? 'Z' : '*',
                                                      state.flags & 2 ? 'C' : '*', state.flags & 4 ? 'O' : '*',
                                                      state.ticks);
}

std::optional<MachineState> parseState(std::string_view text) {
    constexpr size_t shortest = 7;
    if (text.size() < shortest) return std::nullopt;
    std::string_view errorText = text.substr(5);
    auto error = takeNumber(errorText, 16);
    auto a = hexAfter(text, "A:"), b = hexAfter(text, "B:"), pc = hexAfter(text, "PC:"), depth = hexAfter(text, "SP:");
    size_t flags = text.find("FL:");
    if (!error || !a || !b || !pc || !depth || flags == text.npos || text.size() < flags + 6) return std::nullopt;

    MachineState state{.applicationMissing = text[1] != '*',
                       .run = text[2],
                       .stopped = text[3],
                       .error = uint8_t(*error),
                       .a = *a,
                       .b = *b,
                       .pc = *pc,
                       .callDepth = uint8_t(*depth)};
    for (unsigned bit = 0; bit < 3; ++bit)
        if (text[flags + 3 + bit] != '*') state.flags |= uint8_t(1 << bit);
    if (size_t slash = text.find('/', flags); slash != text.npos) {
        std::string_view ticks = text.substr(slash + 1);
        state.ticks = takeNumber(ticks, 10).value_or(0);
    }
    return state;
}

std::string formatMemory(const MachineState& state, uint32_t address, std::span<const uint8_t> bytes) {
    std::string reply = stateLetters(accepted, state);
    if (bytes.empty()) return reply;
    reply += text::format("/&h%08X: ", address);
    for (size_t i = 0; i < bytes.size(); ++i)
        reply += text::format(i ? ",%02X" : "%02X", bytes[i]);
    return reply;
}

std::optional<std::vector<uint8_t>> parseMemory(std::string_view text, uint32_t address) {
    constexpr size_t addressPlace = 10; // behind "A**B/00/&h"
    if (!text.starts_with('A') || text.size() < addressPlace) return std::nullopt;
    text.remove_prefix(addressPlace);
    if (takeNumber(text, 16) != address || !text.starts_with(':')) return std::nullopt;
    text.remove_prefix(1);
    text = text::trim(splitTag(text).text);
    std::vector<uint8_t> bytes;
    while (auto byte = takeNumber(text, 16)) {
        bytes.push_back(uint8_t(*byte));
        if (text.starts_with(',')) text.remove_prefix(1);
    }
    return bytes.empty() ? std::nullopt : std::optional(bytes);
}

std::string hexText(std::span<const uint8_t> bytes) {
    std::string text;
    for (uint8_t byte : bytes)
        text += text::format("%02x", byte);
    return text;
}

PasswordDigest passwordDigest(std::string_view password) {
    PasswordDigest digest;
    EVP_Digest(password.data(), password.size(), digest.data(), nullptr, EVP_md5(), nullptr);
    return digest;
}

std::string loginText(std::span<const uint8_t> passwordDigest, std::string_view challenge) {
    std::string bytes(passwordDigest.begin(), passwordDigest.end());
    return hexText(protocol::passwordDigest(bytes += challenge));
}

}
