#pragma once
// The device's side of the device protocol: identification, login, configuration, uploads and the debugger's commands.
// All of it runs in the main loop.

#include "common/protocol/messages.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>

class Device;

class Monitor {
public:
    explicit Monitor(Device& device) : device_(device) {}

    // Who asks. Frames tell the MAC address, which all hosts behind a router share; datagrams of the computer's own
    // socket don't.
    struct Sender {
        network::MacAddress mac{};
        network::Address address;
        bool isSameHost(const Sender& other) const { return mac == other.mac && address.ip == other.address.ip; }
        bool operator==(const Sender&) const = default;
    };

    void start(); // at switching on
    void halfSecond();

    static constexpr size_t longestCommand = 255; // the rest of a longer one is ignored
    // The reply to a command; empty for none.
    std::string ProcessCommand(std::string_view datagram, const Sender& sender);
    // The device restarts as soon as the reply has been sent.
    bool restartWanted() const { return restartWanted_; }
    // Names the request that has led to the last restart; 0: none. Set it before start(), for a line may bring the
    // request twice, and it has had its effect.
    std::atomic<uint64_t> restartRequest = 0;

    // The machine's state for the debugger that let it run, after a stop; empty while there is no such host.
    std::string machineReport() const;
    const std::optional<Sender>& controller() const { return controller_; }

private:
    struct Answer {
        std::string text;
        bool isState = false; // the machine's state at the time of sending
    };
    struct Answered {
        std::string datagram;
        Sender sender;
        Answer answer;
        uint32_t time;
    };

    // What a host can answer "Y" with. Several may log in at once.
    struct Challenge {
        Sender sender;
        std::string text;
        uint16_t timeLeft; // half-seconds
    };

    void noteDebugger(std::string_view command, const Sender& sender);
    const Answer& answerOnce(const std::string& datagram, const std::string& command, const Sender& sender);
    Answer answer(std::string_view command, const Sender& sender);
    Answer debugCommand(std::string_view command);
    Answer runCommand(std::string_view arguments, bool step);
    Answer administrativeCommand(std::string_view command, const Sender& sender);
    Answer administer(std::string_view command, const Sender& sender);
    Answer property(std::string_view number, bool get);
    Answer readMemory(std::string_view arguments) const;
    Answer setState(std::string_view command);
    Answer version() const;
    Answer login(std::string_view digest, const Sender& sender);
    Answer challenge(const Sender& sender);
    Answer setMacAddress(std::string_view text);
    Answer setPassword(std::string_view digits, const Sender& sender);
    Answer writeBlock(std::string_view data);
    Answer skipBlocks(std::string_view data);
    Answer finishUpload();
    protocol::MachineState machineState() const;

    Device& device_;
    std::deque<Answered> answered_;
    bool addressedBefore_ = false;
    std::optional<Sender> controller_; // the debugger that has given the last order
    uint16_t controllerTime_ = 0;      // half-seconds in which it has to be heard again
    bool restartWanted_ = false;

    bool passwordSet_ = false;
    std::optional<Sender> loggedIn_;
    uint16_t loginTime_ = 0; // half-seconds left
    std::deque<Challenge> challenges_;

    std::optional<Sender> uploader_; // whoever has sent the last "Q" since the start
    uint32_t nextBlock_ = 0;
    bool firmwareUpload_ = false;
};
