#pragma once
// A device object's way to its device through a network that loses, repeats and delays datagrams in both directions.

#include "common/device/port.h"
#include "system/message_loop.h"

#include <gtest/gtest.h>
#include <list>
#include <random>

struct BadNetwork {
    unsigned every; // so many datagrams have one that is lost, one that comes twice and one that comes late; 0: none

    // --gtest_shuffle --gtest_repeat=20 tries other mishaps.
    std::mt19937 random{unsigned(testing::UnitTest::GetInstance()->random_seed())};
};

class BadWay : public DevicePort {
public:
    BadWay(BadNetwork* network, const DeviceAdapter& adapter, DatagramHandler arrived)
        : network_(*network), port_(adapter([this, arrived](std::string_view datagram) { pass(datagram, arrived); })) {}
    void send(std::string_view request, const network::MacAddress& device) override {
        pass(request, [this, device](std::string_view datagram) { port_->send(datagram, device); });
    }

private:
    void pass(std::string_view datagram, const DatagramHandler& deliver) {
        switch (network_.every ? network_.random() % network_.every : 3) {
        case 0: return;
        case 1: later(datagram, deliver); break;
        case 2: return later(datagram, deliver);
        }
        deliver(datagram);
    }
    void later(std::string_view datagram, const DatagramHandler& deliver) {
        loop::Milliseconds delay(network_.random() % 20);
        delayed_.emplace_back().startOnce(delay, [=, text = std::string(datagram)] { deliver(text); });
    }

    BadNetwork& network_;
    std::unique_ptr<DevicePort> port_;
    std::list<loop::Timer> delayed_;
};
