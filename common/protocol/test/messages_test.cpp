#include "common/protocol/messages.h"

#include <gtest/gtest.h>

namespace protocol {
namespace {

constexpr MacAddress device{0, 1, 2, 3, 4, 200};

TEST(Request, SplitsAddressCommandAndTag) {
    struct {
        std::string_view datagram;
        bool addressed;
        std::string_view command;
        std::optional<std::string> tag;
    } cases[] = {
        {"_?", false, "?", {}},
        {"_[0.1.2.3.4.200]PC|0000002a", true, "PC", "0000002a"},
        {"_[000.001.002.003.004.200]X", true, "X", {}},
        {"_[0.1.2.3.4]?", false, "?", {}},
        {"_[0.1.2.3.4.256]X", false, "X", {}},
        {"_[0.1.2.3.4.200", false, "[0.1.2.3.4.200", {}},
        {"_PC|", false, "PC", ""},
        {"_D||", false, "D||", {}},
        {"_M|\x01", false, "M|\x01", {}},
    };
    for (auto& [datagram, addressed, command, tag] : cases) {
        auto request = parseRequest(datagram);
        ASSERT_TRUE(request) << datagram;
        EXPECT_EQ(request->address, addressed ? std::optional(device) : std::nullopt) << datagram;
        EXPECT_EQ(request->command, command);
        EXPECT_EQ(request->tag, tag) << datagram;
    }
    EXPECT_FALSE(parseRequest("PC"));
    EXPECT_FALSE(parseRequest(""));
}

TEST(Reply, CarriesThePaddedAddressAndTheTag) {
    std::string datagram = formatReply(device, "A", "0000002a");
    EXPECT_EQ(datagram, "[000.001.002.003.004.200]A|0000002a");
    auto reply = parseReply(datagram);
    ASSERT_TRUE(reply);
    EXPECT_EQ(reply->address, device);
    for (std::string_view bad : {"A", "[1.2.3]A", "[1.2.3.4.5.6", "x[0.1.2.3.4.200]A"})
        EXPECT_FALSE(parseReply(bad));
}

TEST(Reply, HasItsTagAtTheEnd) {
    struct {
        std::string_view reply, text;
        uint32_t tag;
    } cases[] = {
        {"A|0000002a", "A", 0x2a},
        {"A<X-1.2.3>/1/gate|door|0000002a", "A<X-1.2.3>/1/gate|door", 0x2a},
        {"A/1/gate|door", "A/1/gate|door", 0},
        {"A/1/a|0000002x", "A/1/a|0000002x", 0},
        {"A|2a", "A|2a", 0},
        {"|0000002A", "", 0x2a},
        {"", "", 0},
    };
    for (auto& [reply, text, tag] : cases) {
        EXPECT_EQ(splitTag(reply).text, text);
        EXPECT_EQ(splitTag(reply).tag, tag) << reply;
    }
    EXPECT_EQ(tagged("PC", 0x2a), "PC|0000002a");
}

TEST(MachineState, IsReadAsItWasWritten) {
    MachineState state{
        .stopped = 'B', .error = 4, .a = 1, .b = 0xFFFFFFFF, .pc = 0x12345, .callDepth = 2, .flags = 5, .ticks = 250};
    std::string text = formatState(accepted, state);
    EXPECT_EQ(text, "A**B/04/&h A:00000001,B:FFFFFFFF,PC:00012345,SP:02,FL:Z*O/00250");
    EXPECT_EQ(parseState(text), state);
    for (std::string_view missing : {"A:", "B:", "PC:", "SP:", "FL:"}) {
        std::string broken = text;
        broken[broken.find(missing)] = '?';
        EXPECT_FALSE(parseState(broken)) << missing;
    }
    EXPECT_FALSE(parseState("A**B/0"));
    EXPECT_EQ(parseState(text.substr(0, text.size() - 6))->ticks, 0);
}

TEST(MachineState, LettersGiveTheModeInTheirOrder) {
    struct {
        bool missing;
        char run, stopped;
        MachineMode mode;
    } cases[] = {
        {true, 'R', '*', MachineMode::fileError},    {false, 'P', 'B', MachineMode::runningTrace},
        {false, 'R', '*', MachineMode::running},     {false, '*', 'P', MachineMode::stoppedBusyTrace},
        {false, '*', 'B', MachineMode::stoppedBusy}, {false, '*', '*', MachineMode::stoppedIdle},
    };
    for (auto& [missing, run, stopped, mode] : cases)
        EXPECT_EQ((MachineState{.applicationMissing = missing, .run = run, .stopped = stopped}.mode()), mode);
}

TEST(Memory, IsReadOnlyFromTheAddressThatWasAsked) {
    std::vector<uint8_t> bytes{0x4F, 0x1C};
    std::string text = formatMemory({.stopped = 'B'}, 0x100, bytes);
    EXPECT_EQ(text, "A**B/00/&h00000100: 4F,1C");
    EXPECT_EQ(parseMemory(text + "|0000002a", 0x100), bytes);
    EXPECT_FALSE(parseMemory(text, 0x101));
    std::string running = formatMemory({.run = 'R'}, 0x100, {});
    EXPECT_EQ(running, "A*R*/00");
    EXPECT_FALSE(parseMemory(running, 0x100));
}

TEST(Login, DigestCoversPasswordAndChallenge) {
    // printf secret | md5sum; then: (printf secret | openssl md5 -binary; printf 0123456789ABCDEF) | md5sum
    EXPECT_EQ(hexText(passwordDigest("secret")), "5ebe2294ecd0e0f08eab7690d2a6ee69");
    EXPECT_EQ(loginText(passwordDigest("secret"), "0123456789ABCDEF"), "b8bcbc58373f983eec5c1a3b3adadbc8");
}

}
}
