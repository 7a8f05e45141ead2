// Four synchronous serial channels. On each the device drives a clock line, and with every pulse a bit goes out on one
// line while another comes in on a second one.

#include "simulator/device/device.h"
#include "simulator/device/services.h"

#include <array>

namespace {

struct Channel {
    uint8_t enabled = 0;
    uint8_t mode = 0; // bit 0: clock phase, bit 1: polarity
    uint8_t drivesOutput = 0;
    uint8_t clockRate = 0;
    uint8_t clockLine = 0, outputLine = 0, inputLine = 0;
    uint8_t highestBitFirst = 0;
};

class Channels {
public:
    explicit Channels(Device& device) : lines_(device.lines) {}

    uint8_t selected = 0;
    Channel& current() { return channels_[selected]; }
    static constexpr uint8_t count = 4;

    void enable(bool on) {
        current().enabled = on;
        lines_.setLevel(current().clockLine, current().mode >= 2);
    }
    uint16_t transfer(uint16_t value, uint8_t bits) {
        return current().enabled ? lines_.transfer(value, bits, current().inputLine) : uint16_t(0);
    }
    enum Framing : uint8_t { noNinthBit, ninthBitSet, ninthBitClear, ninthBitAtEnd };
    std::string transfer(std::string_view data, uint8_t framing);

private:
    IoLines& lines_;
    std::array<Channel, count> channels_;
};

// With a ninth bit the device tells its peer which bytes are special: all, none or the last. A peer that sets it
// answers early, and the rest is not sent.
std::string Channels::transfer(std::string_view data, uint8_t framing) {
    std::string received;
    for (size_t i = 0; i < data.size(); ++i) {
        auto byte = uint8_t(data[i]);
        if (framing == noNinthBit) {
            received += char(transfer(byte, 8));
            continue;
        }
        bool ninth = framing == ninthBitSet || (framing >= ninthBitAtEnd && i + 1 == data.size());
        bool isLowest = current().highestBitFirst;
        uint16_t answer = transfer(uint16_t(isLowest ? byte << 1 | ninth : ninth << 8 | byte), 9);
        received += char(isLowest ? answer >> 1 : answer);
        bool answersNinth = isLowest ? answer & 1 : answer >> 8;
        if (framing == ninthBitSet && answersNinth) break;
    }
    return received;
}

}

void registerChannelServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    Channels& channels = device.part<Channels>();
    syscalls.getter(558, [&] { return channels.selected; });
    syscalls.setter<uint8_t>(559, Channels::count - 1, [&](uint8_t channel) { channels.selected = channel; });

    constexpr uint8_t lastLine = IoLines::count - 1;
    constexpr struct {
        uint32_t getter, setter;
        uint8_t Channel::* setting;
        uint8_t maximum;
    } settings[] = {
        {560, 561, &Channel::mode, 3},
        {562, 563, &Channel::drivesOutput, 1},
        {564, 565, &Channel::clockRate, 255},
        {566, 567, &Channel::clockLine, lastLine},
        {568, 569, &Channel::outputLine, lastLine},
        {570, 571, &Channel::inputLine, lastLine},
        {574, 575, &Channel::highestBitFirst, 1},
    };
    for (auto& [getter, setter, setting, maximum] : settings) {
        syscalls.getter(getter, [&channels, setting] { return channels.current().*setting; });
        syscalls.setter<uint8_t>(setter, maximum, [&channels, setting](uint8_t value) {
            if (!channels.current().enabled) channels.current().*setting = value;
        });
    }

    syscalls.getter(572, [&] { return channels.current().enabled; });
    syscalls.setter<uint8_t>(573, 1, [&](uint8_t on) { channels.enable(on); });
    syscalls.add(73,
                 [&](Syscall& call) { call.SetResultWord(3, channels.transfer(call.ArgWord(0), call.ArgByte(2))); });
    syscalls.add(
        234, [&](Syscall& call) { call.SetResultString(5, channels.transfer(call.ArgString(0), call.ArgByte(4))); });
}
