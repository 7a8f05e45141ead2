#include "common/protocol/messages.h"
#include "interfaces/norik.h"
#include "system/bytes.h"
#include "system/events.h"
#include "system/message_loop.h"
#include "system/network.h"
#include "testing/network/cable.h"

#include <gtest/gtest.h>

namespace {

// A device that answers "A" to everything.
class Socket {
public:
    std::string answerNext() {
        if (!socket_.wait(100)) return "";
        std::array<uint8_t, 256> buffer;
        network::Address from;
        size_t size = socket_.receive(buffer, from).value_or(0);
        auto request = protocol::parseRequest(textOf(std::span(buffer).first(size)));
        socket_.send(bytesOf(protocol::formatReply({0, 1, 2, 3, 4, 5}, "A", request->tag)), from);
        return request->command;
    }

private:
    network::UdpSocket socket_{{network::anyAddress, protocol::devicePort}};
};

void findDevice() {
    Socket device;
    TestHost log;
    RawTransport wire(log, "right");
    ASSERT_TRUE(wire.open());
    auto connection = com::create<IKvConnection>(u"norik.udpdevice");
    std::string outcome;
    com::Subscription events(connection.get(), _IKvConnectionEvents::iid,
                             [&](DISPID, const com::Arguments& arguments) { outcome = bstrUtf8(arguments.text(1)); });
    com::check(connection->put_Address(Bstr("0.1.2.3.4.5")));
    com::check(connection->Connect());
    EXPECT_EQ(device.answerNext(), "X"); // from this computer
    EXPECT_EQ(device.answerNext(), "X"); // from its network
    EXPECT_FALSE(nextFrame(wire).empty());
    EXPECT_EQ(device.answerNext(), "");
    for (int i = 0; i < 1000 && outcome.empty(); ++i)
        if (!loop::MessageLoop::current().dispatchWaiting()) usleep(1000);
    EXPECT_EQ(outcome, "UDP connection established");

    com::check(connection.as<IKvCmdTarget>()->Command(Bstr("B"), 0));
    EXPECT_EQ(device.answerNext(), "B");
    EXPECT_EQ(device.answerNext(), "");
}

TEST(UdpDevice, AsksEverywhereButTalksOnOneWay) { withCable(findDevice); }

}
