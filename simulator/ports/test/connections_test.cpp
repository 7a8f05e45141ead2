#include "simulator/ports/connections.h"
#include "system/bytes.h"
#include "testing/devices/test_device.h"

#include <deque>
#include <gtest/gtest.h>

namespace {

struct FakeModule : ConnectionModule {
    std::deque<Arrival> callers, arriving;
    bool answers = false;
    std::string sent;

    bool connect(const Connection&) override { return answers; }
    std::optional<Arrival> accept(uint8_t, uint16_t localPort) override {
        return localPort == 80 ? next(callers) : std::nullopt;
    }
    std::optional<Arrival> receive(const Connection&) override { return next(arriving); }
    size_t send(const Connection&, std::span<const uint8_t> bytes) override {
        sent += textOf(bytes);
        return bytes.size();
    }
    static std::optional<Arrival> next(std::deque<Arrival>& arrivals) {
        if (arrivals.empty()) return std::nullopt;
        Arrival arrival = arrivals.front();
        arrivals.pop_front();
        return arrival;
    }
};

struct ConnectionRecords : testing::Test {
    TestDevice device;
    FakeModule module;
    enum : uint32_t { open = 675, close = 676, state = 649 };

    ConnectionRecords() {
        device.startWith(TestImage{.code = {pcode::RET}});
        device.settle();
        device.events.clear();
    }
    void useModule() {
        device.part<Connections>().connect(module);
        for (uint32_t request : {690, 691})
            device.result<uint16_t>(request, uint16_t(1));
        device.call(82);
    }
    void set(uint32_t number, uint8_t value) { device.call(number, value); }
    void setText(uint32_t number, std::string_view text) { device.call(number, device.stringVariable(text)); }
    uint8_t get(uint32_t number) { return device.result<uint8_t>(number); }
    uint16_t word(uint32_t number) { return device.result<uint16_t>(number); }
    std::string read() { return device.text(677, uint16_t(300)); }

    // "26:3" is the state event with state 3.
    std::string events(int ticks = 0) {
        for (int i = 0; i < ticks; ++i)
            device.tick();
        device.pass();
        std::string text;
        while (auto event = device.events.take())
            if (event->code >= eventConnectionData && event->code <= eventConnectionRoom)
                text += " " + std::to_string(event->code) + ":" + std::to_string(event->parameters[event->count - 1]);
        return text;
    }
    void begin(EventCode code) { device.eventRules[code].begin({.code = code, .count = 1}); }
    void end(EventCode code) { device.eventRules[code].end({.code = code, .count = 1}); }
};

TEST_F(ConnectionRecords, SettingsBelongToTheSelectedRecord) {
    device.call(659, uint16_t(300));
    EXPECT_EQ(get(658), 254);
    setText(657, "80, 8080,443 ");
    EXPECT_EQ(device.text(656), "80,8080,443");
    setText(671, "192.168.1.2");
    EXPECT_EQ(device.text(670), "192.168.1.2");
    set(655, 9);
    EXPECT_EQ(get(654), 3);
    device.call(659, uint16_t(0));
    EXPECT_EQ(device.text(656), "");
    EXPECT_EQ(device.text(670), "0.0.0.0");
}

TEST_F(ConnectionRecords, WithoutModuleNobodyAnswers) {
    device.call(open);
    EXPECT_EQ(events(100), "");
    EXPECT_EQ(get(state), 2);
    EXPECT_EQ(word(674), 1); // no more than the timeout, and 0 counts as 1
    set(662, 1);
    EXPECT_EQ(get(661), 0); // only while closed
    device.call(close);
    EXPECT_EQ(events(), " 26:0");

    set(662, 1);
    device.call(651, uint16_t(10));
    device.call(open);
    EXPECT_EQ(events(9), " 26:2");
    EXPECT_EQ(word(674), 9);
    EXPECT_EQ(events(1), " 26:0");
}

TEST_F(ConnectionRecords, StreamConnectsSendsAndCloses) {
    useModule();
    set(662, 1);
    module.answers = true;
    device.call(open);
    EXPECT_EQ(events(), " 26:2 26:3");
    setText(678, "hello");
    EXPECT_EQ(device.result<uint32_t>(680), 5);
    device.call(679);
    device.call(686, uint16_t(1));
    EXPECT_EQ(events(), " 27:0");
    EXPECT_EQ(module.sent, "hello");
    EXPECT_EQ(events(), "");
    device.call(close);
    EXPECT_EQ(events(), " 26:5 26:0");
}

TEST_F(ConnectionRecords, OnlyWelcomePeersAreAccepted) {
    useModule();
    set(662, 1);
    setText(657, "81,80");
    setText(671, "0.0.0.7");
    device.call(673, uint16_t(9));
    struct {
        uint8_t mode;
        uint32_t address;
        uint16_t port;
        bool isWelcome;
    } cases[] = {{0, 1, 1, true}, {1, 7, 9, true},  {1, 7, 8, false}, {1, 6, 9, false},
                 {2, 7, 8, true}, {2, 6, 9, false}, {3, 1, 1, true}};
    for (auto& test : cases) {
        set(655, test.mode);
        module.callers = {{test.address, test.port, ""}};
        EXPECT_EQ(events(), test.isWelcome ? " 26:1 26:3" : "") << int(test.mode) << " " << test.address;
        device.call(close);
        events();
    }
    EXPECT_EQ(device.text(663) + ":" + std::to_string(word(688)), "0.0.0.1:1");
}

TEST_F(ConnectionRecords, DatagramsComeOneByOne) {
    useModule();
    setText(657, "80");
    module.callers = {{1, 1001, "first"}};
    module.arriving = {{2, 1002, "second"}};
    EXPECT_EQ(events(), " 26:3 25:0");
    begin(eventConnectionData);
    EXPECT_EQ(device.result<uint32_t>(687), 5);
    EXPECT_EQ(word(664), 1001);
    EXPECT_EQ(device.text(677, uint16_t(2)), "fi");
    end(eventConnectionData);
    EXPECT_EQ(events(), " 25:0");
    begin(eventConnectionData);
    EXPECT_EQ(word(664), 1002);
    EXPECT_EQ(read(), "second");
    end(eventConnectionData);
    EXPECT_EQ(events(), "");
}

}
