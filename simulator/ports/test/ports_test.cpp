#include "simulator/ports/ports.h"
#include "system/bytes.h"

#include <gtest/gtest.h>

namespace {

PortObject makePort() {
    PortObject port;
    port.receivePages = port.transmitPages = 1;
    port.PortRecreateBuffers();
    return port;
}

TEST(PortObject, StreamTakesWhatFits) {
    PortObject port = makePort();
    EXPECT_TRUE(port.PortDeliver(bytesOf(std::string(250, 'a'))));
    EXPECT_TRUE(port.PortDeliver(bytesOf("0123456789")));
    EXPECT_FALSE(port.PortDeliver(bytesOf("x")));
    EXPECT_EQ(port.PortRead(252), std::string(250, 'a') + "01");
    EXPECT_EQ(port.PortPeek(99), "2345");
    port.PortSetBlocked(1);
    EXPECT_FALSE(port.PortDeliver(bytesOf("x")));
}

TEST(PortObject, DatagramsKeepTheirEndsAndSenders) {
    PortObject port = makePort();
    port.PortDeliver(bytesOf("stream"));
    port.PortSetDatagramMode(true);
    EXPECT_EQ(port.receiveCount(), 0);
    port.PortDeliver(bytesOf("first"));
    port.PortAttachInfo({.port = 1});
    port.PortDeliver(bytesOf("second!"));
    port.PortAttachInfo({.port = 2});

    EXPECT_EQ(port.PortRead(99), "");
    ASSERT_TRUE(port.PortNextDatagram());
    EXPECT_EQ(port.PortRead(3), "fir");
    EXPECT_EQ(port.currentLength(), 2);
    EXPECT_EQ(port.PortCurrentInfo()->port, 1);
    ASSERT_TRUE(port.PortNextDatagram());
    EXPECT_EQ(port.PortRead(99), "second!");
    EXPECT_EQ(port.PortCurrentInfo()->port, 2);
    EXPECT_FALSE(port.PortNextDatagram());
}

TEST(PortObject, SendsOnlyWhatIsCommitted) {
    PortObject port = makePort();
    port.PortSetDatagramMode(true);
    for (std::string_view part : {"01234", "567"}) {
        port.PortAppend(part);
        port.PortCommit();
    }
    port.PortAppend("not yet");
    port.PortReleaseSent(9);
    EXPECT_EQ(textOf(port.nextToSend()), "01234");
    port.PortSetThreshold(4);
    EXPECT_FALSE(port.PortThresholdReached());
    port.PortReleaseSent(5);
    EXPECT_EQ(textOf(port.nextToSend()), "567");
    EXPECT_TRUE(port.PortThresholdReached());
    port.PortSetThreshold(0);
    EXPECT_FALSE(port.PortThresholdReached());
    port.PortReleaseSent(3);
    EXPECT_EQ(port.PortNextSendLength(), 0);
    EXPECT_EQ(port.written(), 7);
}

TEST(PortObject, RedirectedDataIsSentByTheTarget) {
    PortObject port = makePort(), target = makePort();
    port.PortRedirect(&target);
    EXPECT_TRUE(port.PortDeliver(bytesOf("data")));
    EXPECT_EQ(port.receiveCount(), 4);
    EXPECT_EQ(textOf(target.nextToSend()), "data");
    EXPECT_TRUE(port.PortDeliver(std::vector<uint8_t>(1000)));
    EXPECT_FALSE(port.PortDeliver(bytesOf("too much")));
    port.PortClearReceive();
    EXPECT_EQ(target.written(), 0);
}

}
