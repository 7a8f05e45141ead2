#include "common/protocol/serial_frames.h"

#include <gmock/gmock.h>

namespace {

using namespace protocol;
using testing::ElementsAre;

TEST(SerialFrames, HaveTheirBytes) {
    EXPECT_EQ(xmodemCrc("123456789"), 0x31C3);
    EXPECT_EQ(serialFrame("123456789"), "\xC0"
                                        "123456789\x31\xC3\xC0");
    EXPECT_EQ(serialFrame("D\xC0\xDB").substr(0, 6), "\xC0"
                                                     "D\xDB\xDC\xDB\xDD");
}

TEST(SerialFrames, CarryEveryByteInAnyPortions) {
    FrameReader reader;
    for (int value = 0; value < 256; ++value) { // some of these CRCs need an escape, too
        std::string message{'D', char(value)};
        std::vector<std::string> messages;
        for (char byte : serialFrame(message))
            messages = reader.read({&byte, 1});
        EXPECT_THAT(messages, ElementsAre(message));
    }
}

TEST(SerialFrames, ThatAreWrongCostNoOther) {
    std::string changed = serialFrame("changed"), wrongEscape = serialFrame("\xDB"), openEscape = serialFrame("open");
    changed[3] ^= 1;
    wrongEscape[2] = 'x';
    openEscape.back() = '\xDB';
    for (const std::string& wrong : {changed, wrongEscape, openEscape, serialFrame(""), serialFrame("cut").substr(0, 4),
                                     serialFrame(std::string(4096, 'x')), std::string("noise")})
        EXPECT_THAT(FrameReader().read(serialFrame("one") + wrong + serialFrame("two")), ElementsAre("one", "two"));
}

}
