#include "system/message_loop.h"
#include "system/network.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include <poll.h>

using loop::MessageLoop;
using std::chrono::milliseconds;
using testing::ElementsAre;

namespace {

bool readable(int descriptor, int limit = 0) {
    pollfd entry{descriptor, POLLIN, 0};
    return poll(&entry, 1, limit) > 0;
}

}

// A device waits for its answer inside a call from the outer loop, as when a command is sent and must be answered.
TEST(MessageLoop, ANestedWaitLetsOthersComeLater) {
    MessageLoop& loop = MessageLoop::current();
    std::vector<std::string> order;
    const int device = 0, window = 0;
    loop::Timer deviceTimer(&device), windowTimer(&window);
    loop::SocketWatch windowSocket(&window);
    network::UdpSocket socket({network::loopbackAddress, 0});
    windowSocket.start(socket.descriptor(), [&] {
        uint8_t byte;
        network::Address from;
        while (socket.receive({&byte, 1}, from))
            order.push_back("window's socket");
    });

    loop.post(&window, [&] {
        const uint8_t byte = 1;
        ASSERT_TRUE(socket.send({&byte, 1}, socket.local()));
        windowTimer.startOnce(milliseconds(1), [&] { order.push_back("window's timer"); });
        loop.post(&window, [&] { order.push_back("window's call"); });
        loop.post(&device, [&] { order.push_back("device's call"); });
        bool answered = false;
        deviceTimer.startOnce(milliseconds(20), [&] {
            order.push_back("device's timer");
            answered = true;
        });
        EXPECT_TRUE(loop.waitFor(&device, [&] { return answered; }));
        order.push_back("answered");
        EXPECT_FALSE(loop.waitFor(&device, [] { return false; }, milliseconds(5)));
    });

    EXPECT_TRUE(order.empty());
    while (order.size() < 6) {
        ASSERT_TRUE(readable(loop.descriptor(), 5000)); // what another loop sees
        loop.dispatchWaiting();
    }
    EXPECT_THAT(order, ElementsAre("device's call", "device's timer", "answered", "window's call", "window's timer",
                                   "window's socket"));
    EXPECT_FALSE(readable(loop.descriptor()));
}

TEST(MessageLoop, RunsWhatOtherThreadsPostUntilQuit) {
    MessageLoop& loop = MessageLoop::current();
    std::atomic<int> calls = 0;
    int ticks = 0;
    loop::Timer repeating;
    repeating.startRepeating(milliseconds(1), [&] {
        if (++ticks == 3) repeating.stop();
        ++calls;
    });
    std::thread other([&] {
        for (int count = 0; count < 1000; ++count)
            loop.post(nullptr, [&] { ++calls; });
        while (calls < 1003) // else the next test would meet the last of them
            std::this_thread::sleep_for(milliseconds(1));
        loop.quit();
    });
    loop.run();
    other.join();
    EXPECT_GE(calls, 1001);
}

TEST(MessageLoop, WhatWasStoppedNeverFires) {
    MessageLoop& loop = MessageLoop::current();
    std::vector<std::string> fired;
    const int gone = 0;
    auto first = std::make_unique<loop::Timer>();
    loop::Timer second, third(&gone);
    first->startOnce(milliseconds(0), [&] {
        fired.push_back("first");
        second.stop();
        first.reset(); // from its own callback
    });
    second.startOnce(milliseconds(0), [&] { fired.push_back("second"); });
    third.startOnce(milliseconds(0), [&] { fired.push_back("third"); });
    loop.post(&gone, [&] { fired.push_back("gone"); });
    loop.forget(&gone);
    EXPECT_FALSE(third.active());
    std::this_thread::sleep_for(milliseconds(2));
    while (loop.dispatchWaiting()) {
    }
    EXPECT_THAT(fired, ElementsAre("first"));
}
