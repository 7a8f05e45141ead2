#include "common/protocol/messages.h"
#include "norpak/frame.h"
#include "system/bytes.h"

#include <gtest/gtest.h>

namespace {

TEST(Frame, IsRightToTheByte) {
    const network::Address sender{0x0A090801, 50000};
    auto frame = buildFrame({{0x02, 0x11, 0x22, 0x33, 0x44, 0x55}, sender, {0, 1, 2, 3, 4, 5}}, "_[0.1.2.3.4.5]X");
    EXPECT_EQ(protocol::hexText(frame), "000102030405"
                                        "021122334455"
                                        "0800"
                                        "4500002b00000000801128b90a090801ffffffff"
                                        "c350ffff001742c6"
                                        "5f5b302e312e322e332e342e355d58");
}

TEST(Frame, GivesItsPayloadWhenItIsWhole) {
    auto frame = buildFrame({{}, {1, 2}, {}}, "abc");
    std::vector<uint8_t> withPadding = frame, cut(frame.begin(), frame.end() - 1), withOptions = frame;
    withPadding.resize(60);
    withOptions[14] = 0x46;
    withOptions.insert(withOptions.begin() + 34, 4, 0);
    for (auto& [bytes, payload] :
         {std::pair(frame, "abc"), {withPadding, "abc"}, {withOptions, "abc"}, {cut, ""}, {{}, ""}})
        EXPECT_EQ(payloadOf(bytes), payload);
    for (size_t place : {14, 39}) { // lengths that are too small
        auto broken = frame;
        broken[place] = 0;
        EXPECT_EQ(payloadOf(broken), "") << place;
    }
}

}
