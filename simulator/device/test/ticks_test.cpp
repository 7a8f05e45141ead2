#include "simulator/panel/keypad.h"
#include "simulator/panel/lamps.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

using pcode::RET;

class Ticks : public testing::Test {
protected:
    TestDevice device;
    Panel& panel = device.panel;

    // What is left behind in the ring after so many ticks: "8/0" is event 8 with the parameter 0.
    std::string eventsAfter(int ticks) {
        for (int i = 0; i < ticks; ++i) {
            device.tick();
            device.pass();
        }
        std::string events;
        while (auto event = device.events.take()) {
            if (event->code == eventTimer || event->code == eventButtonReleased || event->code == eventLinkChange)
                continue;
            events += (events.empty() ? "" : " ") + std::to_string(event->code);
            for (uint8_t i = 0; i < event->count; ++i)
                events += "/" + std::to_string(event->parameters[i]);
        }
        return events;
    }
    void run() {
        device.startWith(TestImage{.code = {RET}});
        device.settle();
    }
    void play(uint32_t number, std::string_view text, bool replace = false) {
        device.call(number, device.stringVariable(text), uint8_t(replace));
    }
    // One character for every `every` ticks: '-', 'G', 'R' or 'B'.
    std::string lamps(int ticks, int every) {
        std::string seen;
        for (int i = 0; i < ticks; ++i) {
            device.tick();
            if (i % every == 0) seen += "-GRB"[panel.greenLamp + 2 * panel.redLamp];
        }
        return seen;
    }
};

TEST_F(Ticks, StatusLampsPlayAPattern) {
    run();
    play(184, "g?-");
    EXPECT_EQ(lamps(20, 1), std::string(20, 'G'));
    EXPECT_EQ(lamps(20, 1), std::string(20, '-'));
    EXPECT_EQ(eventsAfter(0), "");
    EXPECT_EQ(eventsAfter(1), "8/0");

    play(184, "*RB-~*");
    EXPECT_EQ(lamps(40, 5), "RB-RB-RB");
    play(184, "G"); // is ignored: the other one still plays
    EXPECT_EQ(lamps(10, 5), "-R");
    play(184, "**GGGGGGGGGGGGGGGGRR", true);
    EXPECT_EQ(lamps(80, 5), std::string(16, 'G'));
    EXPECT_EQ(eventsAfter(1), "8/0");
    play(184, "~");
    EXPECT_EQ(lamps(100, 50), "--");
}

TEST_F(Ticks, StatusLampsTellWhyNoApplicationRuns) {
    EXPECT_EQ(lamps(20, 5), "R-R-");
    device.applicationMissing = false;
    EXPECT_EQ(lamps(20, 5), "G-G-");
    device.memoryOverflow = true;
    EXPECT_EQ(lamps(20, 5), "B-B-");
    device.dark = 100;
    EXPECT_EQ(lamps(100, 1), std::string(100, '-'));
    EXPECT_EQ(lamps(10, 5), "B-");
}

TEST_F(Ticks, LampChannelsPlayAtTheSameTime) {
    run();
    device.selected.lampChannel = 2;
    play(184, "**B");
    device.selected.lampChannel = 4;
    play(184, "*B");
    EXPECT_EQ(eventsAfter(11), "8/2 8/4");
}

TEST_F(Ticks, BuzzerBeepsOnlyWhileTheApplicationRuns) {
    run();
    play(178, "B*RG*-B");
    std::string heard;
    for (int i = 0; i < 20; ++i) {
        device.tick();
        heard += device.testHost().sounding ? 'B' : '-';
    }
    EXPECT_EQ(heard, "BBBBB-----BBBBB-----");
    EXPECT_EQ(eventsAfter(0), "17");

    play(178, "B~");
    device.tick();
    EXPECT_TRUE(device.testHost().sounding);
    device.machine.hold();
    device.tick();
    EXPECT_FALSE(device.testHost().sounding);
    device.machine.release();
    device.tick();
    EXPECT_TRUE(device.testHost().sounding);
}

TEST_F(Ticks, PatternIsLoggedAsAWhole) {
    run();
    play(178, "B-~");
    for (int i = 0; i < 200; ++i)
        device.tick();
    EXPECT_EQ(device.testHost().messages, std::vector<std::string>{"Sound ON"});
    device.call(178, device.stringVariable("-"), uint8_t(1)); // in its place
    eventsAfter(50);
    EXPECT_EQ(device.testHost().messages, (std::vector<std::string>{"Sound ON", "Sound OFF"}));
}

TEST_F(Ticks, TimerWaitsForItsHandler) {
    auto timerEvents = [&](int ticks) {
        int count = 0;
        for (int i = 0; i < ticks; ++i)
            device.tick();
        while (auto event = device.events.take())
            count += event->code == eventTimer;
        return count;
    };
    EXPECT_EQ(timerEvents(49), 0);
    EXPECT_EQ(timerEvents(1), 1);
    EXPECT_EQ(timerEvents(500), 0);
    device.call(293, uint8_t(0));
    device.eventRules[eventTimer].end({});
    EXPECT_EQ(timerEvents(50), 1); // had begun before
    device.eventRules[eventTimer].end({});
    EXPECT_EQ(timerEvents(255), 0);
    EXPECT_EQ(timerEvents(1), 1);
}

class KeypadTest : public Ticks {
protected:
    void SetUp() override { run(); }
    void enable(bool on = true) { device.call(430, uint8_t(on)); }
    void usePanel() {
        device.call(546, uint8_t(1));
        device.call(548, Panel::noKey);
        enable();
    }
    std::string press(uint8_t key, int ticks) {
        panel.key = key;
        std::string events;
        for (int i = 0; i < ticks; ++i) {
            std::string event = eventsAfter(1);
            if (event.empty()) continue;
            events += (events.empty() ? "" : " ") + std::to_string(i + 1) + ":" + event;
            device.eventRules[eventKeypad].end({});
        }
        return events;
    }
    std::string release(int ticks) { return press(Panel::noKey, ticks); }
};

TEST_F(KeypadTest, ShortAndLongPressesOfAPanelKey) {
    usePanel();
    EXPECT_EQ(press(7, 203), "3:20/2/7 103:20/3/7 153:20/4/7 203:20/4/7");
    EXPECT_EQ(press(8, 2), ""); // another key only lets go of this one
    EXPECT_EQ(press(8, 4), "1:20/1/7 4:20/2/8");
    EXPECT_EQ(release(110), "3:20/1/8 103:20/0/8");
    EXPECT_EQ(press(9, 2), "");
    EXPECT_EQ(release(200), "");
}

TEST_F(KeypadTest, HeldKeyRaisesTheAlarm) {
    device.call(589, uint16_t(40));
    usePanel();
    EXPECT_EQ(press(7, 90), "3:20/2/7 40:20/5/7 80:20/5/7");
    EXPECT_EQ(release(5), "3:20/1/7");
    EXPECT_EQ(press(7, 39), "3:20/2/7");
}

TEST_F(KeypadTest, SwitchesBetweenLinesHaveTheirOwnCodes) {
    device.call(442, device.stringVariable("1,2"));
    device.call(444, device.stringVariable("10, 11, 12"));
    device.lines.connected[10] = true; // high: not pressed
    device.lines.connected[11] = false;
    enable();
    EXPECT_EQ(press(0, 4), "3:20/2/1 4:20/2/17");
}

TEST_F(KeypadTest, EventsWaitForTheApplicationToAsk) {
    device.call(426, uint8_t(0));
    device.call(436, uint8_t(0)); // repeats at each tick
    usePanel();
    device.call(426, uint8_t(1)); // too late
    uint32_t event = device.valueVariable(uint8_t(0)), key = device.valueVariable(uint8_t(0));
    uint32_t none = device.valueVariable(uint8_t(9));
    auto next = [&] {
        device.call(417, event, key, none);
        auto value = [&](uint32_t place) { return std::to_string(device.memory.read<uint8_t>(place)); };
        return value(event) + "/" + value(key) + "/" + value(none);
    };
    EXPECT_EQ(next(), "255/255/1");
    EXPECT_EQ(press(3, 103 + 14), "");
    EXPECT_EQ(device.result<uint8_t>(429), 1);
    EXPECT_EQ(press(3, 1), "1:21"); // the 17th event
    EXPECT_EQ(device.result<uint8_t>(429), 0);
    EXPECT_EQ(next(), "2/3/0");
    EXPECT_EQ(next(), "3/3/0");
    device.call(450);
    EXPECT_EQ(next(), "255/255/1");
}

TEST_F(KeypadTest, LockOutDisables) {
    device.call(446, device.stringVariable("2,5,3"));
    EXPECT_EQ(device.text(445), "2,5,3,0");
    usePanel();
    device.call(446, device.stringVariable("1,1")); // too late
    EXPECT_EQ(press(4, 10), "3:20/2/4");
    EXPECT_EQ(device.result<uint8_t>(429), 1);
    EXPECT_EQ(release(5), "3:20/1/4");
    EXPECT_EQ(press(5, 110), "3:20/2/5");
    EXPECT_EQ(device.result<uint8_t>(429), 0);
}

TEST_F(KeypadTest, ListsAreCutToTheirVariable) {
    struct {
        std::string_view given, kept;
    } cases[] = {{"0,100", "0,56"}, {"  7, 8 ,9", "7,8"}, {"1,2,3,4,5,6,7,8,9", "1,2,3,4,5,6,7,8"}, {"1,x", "1"},
                 {"", ""},          {"99999999999", "56"}};
    for (auto& [given, kept] : cases) {
        device.call(442, device.stringVariable(given));
        EXPECT_EQ(device.text(441), kept) << given;
    }
    device.call(446, device.stringVariable("0,100"));
    for (auto& [capacity, text] : {std::pair(4, "0,10"), {2, "0"}, {1, "0"}, {0, ""}}) {
        uint32_t variable = device.stringVariable("", uint8_t(capacity));
        device.call(445, variable);
        EXPECT_EQ(device.memory.string(variable), text);
    }
}

}
