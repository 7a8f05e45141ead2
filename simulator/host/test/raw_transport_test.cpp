// Two devices on the ends of a virtual cable, in a network of their own.

#include "simulator/host/raw_transport.h"
#include "testing/cable.h"
#include "testing/test_device.h"

namespace {

void exchangeFrames() {
    TestHost host;
    RawTransport left(host, "left"), right(host, "right");
    ASSERT_TRUE(left.mayCapture() && left.open() && right.open());
    EXPECT_TRUE(left.isUp());
    EXPECT_NE(left.macAddress(), right.macAddress());

    std::vector<uint8_t> frame(60, 0xFF);
    frame[12] = 0x88, frame[13] = 0xB5; // an EtherType for experiments
    ASSERT_TRUE(left.send(frame, {}));
    EXPECT_EQ(nextFrame(right), frame);
    std::vector<uint8_t> buffer(2000);
    network::Address from;
    EXPECT_FALSE(left.receive(buffer, from)); // the own frames don't come back

    process::run({"/usr/bin/env", "ip", "link", "delete", "left"});
    for (int i = 0; i < 10; ++i)
        right.receive(buffer, from);
    EXPECT_FALSE(right.isUp());
    EXPECT_FALSE(right.send(frame, {}));
    RawTransport missing(host, "right");
    missing.open();
    size_t logged = host.messages.size();
    missing.open();
    EXPECT_EQ(host.messages.size(), logged); // a failure is logged once
}

TEST(RawTransport, CarriesFramesAndSurvivesItsAdapter) { withCable(exchangeFrames); }

}
